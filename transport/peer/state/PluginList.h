#pragma once

#include <algorithm>
#include <atomic>

#include "transport/PluginInterface2.h"
#include "transport/system/Containers.h"
#include "transport/system/NetThread.h"

namespace vexil::net {

/// A peer's plug-ins, in the order in which they are told of things. Any thread may walk it.
class PluginList {
public:
    bool Contains(const PluginInterface2* plugin) const {
        const std::lock_guard lock(m_Mutex);
        return std::ranges::find(m_Plugins, plugin) != m_Plugins.end();
    }

    void Add(PluginInterface2* plugin) {
        const std::lock_guard lock(m_Mutex);
        m_Plugins.push_back(plugin);
        m_IsEmpty = false;
    }

    /// The last plug-in takes its place. False when it is not in the list.
    bool Remove(const PluginInterface2* plugin) {
        const std::lock_guard lock(m_Mutex);
        const auto found = std::ranges::find(m_Plugins, plugin);
        if (found == m_Plugins.end()) return false;
        *found = m_Plugins.back();
        m_Plugins.pop_back();
        m_IsEmpty = m_Plugins.empty();
        return true;
    }

    /// A plug-in may add or remove any other from inside `visit`, so this walks a copy and asks again for each.
    template <class Visitor>
    void ForEach(Visitor visit) const {
        if (m_IsEmpty) return;
        for (PluginInterface2* plugin : Copy()) {
            if (Contains(plugin)) visit(*plugin);
        }
    }

    template <class Hook, class... Arguments>
    void Notify(Hook hook, const Arguments&... arguments) const {
        ForEach([&](PluginInterface2& plugin) { (plugin.*hook)(arguments...); });
    }

private:
    Vector<PluginInterface2*> Copy() const {
        const std::lock_guard lock(m_Mutex);
        return m_Plugins;
    }

    mutable LazyMutex m_Mutex;
    Vector<PluginInterface2*> m_Plugins;
    std::atomic<bool> m_IsEmpty = true;
};

}  // namespace vexil::net
