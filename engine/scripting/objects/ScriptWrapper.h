#pragma once

#include <span>

#include "engine/object/Object.h"
#include "engine/scripting/runtime/Mono.h"
#include "engine/scripting/runtime/ScriptException.h"

// An engine object appears in scripts as its one wrapper, which holds its instance ID and, while bound, its address.
// The wrapper of a script component is the script instance.

namespace vexil {

/// Where a wrapper keeps its two fields.
struct WrapperLayout {
    uint32_t instanceID = 0;
    uint32_t nativePointer = 0;
};
inline WrapperLayout gWrapperLayout;

/// Pairs each engine class with the managed class of its name, or else of its nearest base's. Null forgets the pairs.
void SetUpScriptWrappers(MonoImage* engineImage);

/// Null while the scripting API is not loaded.
MonoClass* GetWrapperClass(ClassID id);

/// The engine class that the managed class, or its nearest base, is named after; `kUndefined` if there is none.
ClassID GetNativeClassIDOfScriptClass(MonoClass* klass);

/// Null if the object's class has no wrapper class, and for a script component.
MonoObject* CreateScriptWrapper(Object& object);

/// Null for null, and for a script component without an instance.
inline MonoObject* GetOrCreateScriptWrapper(Object* object) {
    if (!object) return nullptr;
    MonoObject* wrapper = object->GetScriptWrapper();
    return wrapper ? wrapper : CreateScriptWrapper(*object);
}

/// Answers the object's wrapper, which is another if some thread was quicker.
MonoObject* BindScriptWrapper(MonoObject* wrapper, Object& object);

/// Unbinds the wrapper and voids its instance ID, so that it can never find the object again.
void DisownScriptWrapper(Object& object);

/// Loads the object if need be. For the main and the loading thread.
MonoObject* InstanceIDToScriptWrapper(InstanceID id);

/// The wrappers of the objects, as a managed array.
MonoArray* CreateWrapperArray(std::span<Object* const> objects, MonoClass* elementClass);

/// Set in the instance ID of a disowned wrapper, which keeps the rest for its hash code. No object has an odd ID.
inline constexpr InstanceID kVoidIDBit = 1;

/// 0 for null and for a disowned wrapper.
inline InstanceID GetWrapperInstanceID(MonoObject* wrapper) {
    const InstanceID id = wrapper ? FieldAt<InstanceID>(wrapper, gWrapperLayout.instanceID) : 0;
    return id & kVoidIDBit ? 0 : id;
}

/// Null for null and for an unbound wrapper.
inline Object* GetCachedNativePointer(MonoObject* wrapper) {
    return wrapper ? FieldAt<Object*>(wrapper, gWrapperLayout.nativePointer) : nullptr;
}

/// The wrapper's object, loaded again if it was unloaded; null if it is gone. The wrapper's managed class must stand
/// for `T`, as the declaration of an internal call guarantees.
template <class T>
T* ManagedToNativeOrNull(MonoObject* wrapper) {
    if (Object* cached = GetCachedNativePointer(wrapper)) [[likely]] {
        return static_cast<T*>(cached);
    }
    const InstanceID id = GetWrapperInstanceID(wrapper);
    return id != 0 ? ObjectCast<T>(Object::FindOrLoadObject(id)) : nullptr;
}

/// The same, but a missing object raises a `NullReferenceException` in the calling script.
template <class T>
T& ManagedToNative(MonoObject* wrapper) {
    T* object = ManagedToNativeOrNull<T>(wrapper);
    if (!object) RaiseNullException();
    return *object;
}

}  // namespace vexil
