#pragma once

#include <limits>

#include "transport/system/Containers.h"
#include "transport/system/NetThread.h"

namespace vexil::net {

/// A queue that any thread may post to and that one thread empties at a stroke. The two sides trade buffers, so a
/// steady flow allocates nothing.
template <class T>
class Mailbox {
public:
    explicit Mailbox(size_t capacity = std::numeric_limits<size_t>::max()) : m_Capacity(capacity) {}

    /// A full mailbox drops the item.
    template <class Item = T>
    void Post(Item&& item) {
        const std::lock_guard lock(m_Mutex);
        if (m_Posted.size() < m_Capacity) m_Posted.push_back(std::forward<Item>(item));
    }

    /// Hands `handle` the items posted so far, in order. Those that it posts itself wait for the next call. False when
    /// there was nothing.
    template <class Handler>
    bool Drain(Handler handle) {
        {
            const std::lock_guard lock(m_Mutex);
            m_Taken.swap(m_Posted);
        }
        for (T& item : m_Taken) handle(item);
        const bool wasEmpty = m_Taken.empty();
        m_Taken.clear();
        return !wasEmpty;
    }

    /// Drops the items and their storage. For the draining side.
    void Clear() {
        const std::lock_guard lock(m_Mutex);
        m_Posted = Vector<T>();
        m_Taken = Vector<T>();
    }

private:
    const size_t m_Capacity;
    LazyMutex m_Mutex;
    Vector<T> m_Posted;
    Vector<T> m_Taken;
};

}  // namespace vexil::net
