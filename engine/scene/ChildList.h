#pragma once

#include <algorithm>
#include <vector>

#include "engine/object/LazyPPtr.h"

namespace vexil {

class Transform;

/// The children of a transform, in order. One that leaves moves only those between it and the nearer end, so whole
/// lists can be taken apart from either side.
class ChildList {
public:
    using Link = LazyPPtr<Transform>;

    size_t size() const { return m_Links.size() - m_Unused; }
    const Link& operator[](size_t index) const { return m_Links[m_Unused + index]; }
    auto begin() const { return m_Links.begin() + m_Unused; }
    auto end() const { return m_Links.end(); }

    void Append(Transform& child) {
        if (m_Links.size() == m_Links.capacity() && m_Unused > size()) GetStored();
        m_Links.emplace_back(&child);
    }

    void Remove(const Transform& child) {
        const size_t count = size();
        for (size_t i = 0; i < (count + 1) / 2; ++i) {
            // The child added last is the likeliest to go.
            if ((*this)[count - 1 - i].RefersTo(child)) {
                m_Links.erase(m_Links.end() - 1 - i);
                return;
            }
            if ((*this)[i].RefersTo(child)) {
                const auto first = m_Links.begin() + m_Unused;
                std::move_backward(first, first + i, first + i + 1);
                ++m_Unused;
                return;
            }
        }
    }

    /// The plain list, for reading and writing it as a whole.
    std::vector<Link>& GetStored() {
        m_Links.erase(m_Links.begin(), m_Links.begin() + m_Unused);
        m_Unused = 0;
        return m_Links;
    }

private:
    std::vector<Link> m_Links;
    size_t m_Unused = 0;  ///< Entries in front that have been removed.
};

}  // namespace vexil
