#pragma once

#include <cstdint>

#include "engine/object/Object.h"

namespace vexil {

/// The garbage-collector handles through which engine objects hold their managed wrappers. The script runtime
/// implements it.
class ScriptWrapperHandles {
public:
    virtual uint32_t NewPinnedHandle(ManagedObject* wrapper) = 0;
    /// A weak handle that tracks resurrection.
    virtual uint32_t NewWeakHandle(ManagedObject* wrapper) = 0;
    /// Null once the target of a weak handle is collected.
    virtual ManagedObject* GetTarget(uint32_t handle) = 0;
    virtual void FreeHandle(uint32_t handle) = 0;
    /// Stores the wrapper's pointer to its engine object; null unbinds it.
    virtual void SetNativePointer(ManagedObject* wrapper, Object* object) = 0;

protected:
    ~ScriptWrapperHandles() = default;
};

/// Must be set for as long as any object has a wrapper.
void SetScriptWrapperHandles(ScriptWrapperHandles* handles);

}  // namespace vexil
