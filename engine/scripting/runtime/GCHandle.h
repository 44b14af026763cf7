#pragma once

#include <cstdint>
#include <utility>

#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// Keeps a managed object alive from native memory, and follows it when the collector moves it.
class GCHandle {
public:
    GCHandle() = default;
    explicit GCHandle(MonoObject* object) : m_Handle(object ? mono_gchandle_new(object, false) : 0) {}
    GCHandle(GCHandle&& other) noexcept : m_Handle(std::exchange(other.m_Handle, 0)) {}
    GCHandle& operator=(GCHandle other) noexcept {
        std::swap(m_Handle, other.m_Handle);
        return *this;
    }
    ~GCHandle() {
        if (m_Handle != 0) mono_gchandle_free(m_Handle);
    }

    /// Watches the object without keeping it alive.
    static GCHandle Weak(MonoObject* object) {
        GCHandle handle;
        handle.m_Handle = mono_gchandle_new_weakref(object, true);
        return handle;
    }

    /// Also keeps the object where it is.
    static GCHandle Pinned(MonoObject* object) {
        GCHandle handle;
        handle.m_Handle = mono_gchandle_new(object, true);
        return handle;
    }

    /// Null for an empty handle, and once a watched object is collected.
    MonoObject* Get() const { return m_Handle != 0 ? mono_gchandle_get_target(m_Handle) : nullptr; }

private:
    uint32_t m_Handle = 0;
};

}  // namespace vexil
