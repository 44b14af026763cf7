#pragma once

#include "engine/scripting/objects/FinalizerQueue.h"
#include "engine/scripting/runtime/Mono.h"
#include "engine/scripting/runtime/ScriptException.h"

namespace vexil {

/// A managed object whose field `m_NativePtr` points to a native `T` that is no engine object, such as a coroutine or
/// a curve. Like any managed pointer, it may live only on the stack.
template <class T>
class NativeRecord {
public:
    explicit NativeRecord(MonoObject* holder) : m_Holder(holder) {}

    /// A new holder; no constructor runs.
    static NativeRecord Create(MonoClass* klass, T* record) {
        const NativeRecord holder(AllocateObject(klass));
        holder.Set(record);
        return holder;
    }

    MonoObject* GetHolder() const { return m_Holder; }

    /// Null for a null holder, and for one that points nowhere.
    T* Find() const { return m_Holder ? Pointer() : nullptr; }

    /// Raises a `NullReferenceException` where `Find` gives null.
    T& Get() const {
        T* record = Find();
        if (!record) RaiseNullException();
        return *record;
    }

    void Set(T* record) const { Pointer() = record; }

    /// For the holder's finalizer: clears the pointer, and has the main thread call `release` with it.
    template <class Release>
    void ReleaseOnMainThread(Release) const {
        if (T* record = Find()) QueueFinalizedRecord(record, [](void* queued) { Release{}(static_cast<T*>(queued)); });
        Set(nullptr);
    }

private:
    T*& Pointer() const {
        // All holders of a `T` share the class that declares the field.
        static const uint32_t kOffset = GetMonoFieldOffset(mono_object_get_class(m_Holder), "m_NativePtr");
        return FieldAt<T*>(m_Holder, kOffset);
    }

    MonoObject* m_Holder;
};

}  // namespace vexil
