#pragma once

#include <algorithm>
#include <vector>

#include "engine/graphics/shader/properties/FastPropertyName.h"

namespace vexil::ShaderLang {

/// A few values by name, side by side in memory and in the order of the names. Adding one moves the others.
template <class T>
class PropertyMap {
public:
    using Entry = std::pair<FastPropertyName, T>;

    const T* Find(FastPropertyName name) const {
        const auto entry = std::ranges::lower_bound(m_Entries, name, {}, &Entry::first);
        return entry != m_Entries.end() && entry->first == name ? &entry->second : nullptr;
    }

    T& operator[](FastPropertyName name) {
        const auto entry = std::ranges::lower_bound(m_Entries, name, {}, &Entry::first);
        return (entry != m_Entries.end() && entry->first == name ? entry : m_Entries.insert(entry, {name, T()}))
            ->second;
    }

    auto begin() const { return m_Entries.begin(); }
    auto end() const { return m_Entries.end(); }

private:
    std::vector<Entry> m_Entries;
};

}  // namespace vexil::ShaderLang
