#pragma once

#include <atomic>

#include "transport/system/MemoryHooks.h"
#include "transport/system/NetThread.h"

namespace vexil::net {

/// A base for a class of which the process has one object for as long as anyone holds a reference.
template <class T>
class SharedInstance : public HookAllocated {
public:
    /// Holds a reference for its lifetime.
    class Reference {
    public:
        Reference() { Acquire(); }
        ~Reference() { Release(); }
        Reference(const Reference&) = delete;
        Reference& operator=(const Reference&) = delete;

        const T* operator->() const { return Instance(); }
    };

    static void Acquire() {
        const std::lock_guard lock(s_Mutex);
        if (s_ReferenceCount++ == 0) s_Instance = new T;
    }

    /// Without a reference, does nothing.
    static void Release() {
        const std::lock_guard lock(s_Mutex);
        if (s_ReferenceCount > 0 && --s_ReferenceCount == 0) delete s_Instance.exchange(nullptr);
    }

    /// Null while nobody holds a reference. Every peer holds one.
    static T* Instance() { return s_Instance; }

private:
    static inline LazyMutex s_Mutex;
    static inline size_t s_ReferenceCount = 0;
    static inline std::atomic<T*> s_Instance = nullptr;
};

}  // namespace vexil::net
