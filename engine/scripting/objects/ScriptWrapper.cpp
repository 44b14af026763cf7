/*
 * Pairs engine objects with the managed objects that stand for them. SetUpScriptWrappers fills a
 * table from class ID to managed class and must run before wrappers can be created from it.
 * BindScriptWrapper writes the instance ID into the managed object and has the engine object
 * remember it, and DisownScriptWrapper parts the two. Both change the pairing under the object map
 * lock, since a loading thread may ask for wrappers as well as the main thread.
 */
#include "engine/scripting/objects/ScriptWrapper.h"

#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {
namespace {

std::vector<MonoClass*> gWrapperClasses;  ///< By class ID.

MonoClass* FindWrapperClass(MonoImage* engineImage, ClassID id) {
    // Climbs to the nearest base class that has a managed twin. An engine class unknown to scripts
    // but derived from Renderer is thus shown to them as a Renderer.
    for (const ClassInfo* info = Object::GetClassInfo(id); info; info = info->base) {
        MonoClass* twin = mono_class_from_name(engineImage, kEngineNamespace, info->name.c_str());
        if (IsSubclassOf(twin, GetCommonClasses().object)) return twin;
    }
    return nullptr;
}

}  // namespace

void SetUpScriptWrappers(MonoImage* engineImage) {
    gWrapperClasses.clear();
    MonoClass* root = GetCommonClasses().object;
    // The table is empty by now, so without an engine image GetWrapperClass gives null for every
    // ID.
    if (!engineImage || !root) return;

    gWrapperLayout = {GetMonoFieldOffset(root, "m_InstanceID"), GetMonoFieldOffset(root, "m_NativePtr")};
    for (const ClassID id : Object::FindDerivedClasses(ClassID::kObject, false)) {
        // Relies on ascending IDs, as a smaller one would cut off entries already made. After the
        // IDs 1 and 4 the table has five entries, with null at 0, 2 and 3.
        gWrapperClasses.resize(static_cast<size_t>(id) + 1);
        gWrapperClasses.back() = FindWrapperClass(engineImage, id);
    }
}

MonoClass* GetWrapperClass(ClassID id) {
    const auto index = static_cast<size_t>(id);
    return index < gWrapperClasses.size() ? gWrapperClasses[index] : nullptr;
}

ClassID GetNativeClassIDOfScriptClass(MonoClass* klass) {
    for (; klass; klass = mono_class_get_parent(klass)) {
        // Classes outside the engine namespace are passed over until an ancestor is known. For a
        // game's Player that extends MonoBehaviour, the second step finds the ID by name; classes
        // based on ScriptableObject get the same ID from this test.
        if (klass == GetCommonClasses().scriptableObject) return ClassID::kMonoBehaviour;
        if (std::string_view(mono_class_get_namespace(klass)) != kEngineNamespace) continue;
        const ClassID id = Object::ClassNameToID(mono_class_get_name(klass));
        if (id != ClassID::kUndefined) return id;
    }
    return ClassID::kUndefined;
}

MonoObject* CreateScriptWrapper(Object& object) {
    const ClassID id = object.GetClassID();
    // Scripts get no wrapper from here, so the result for them is null.
    MonoClass* klass = id == ClassID::kMonoBehaviour ? nullptr : GetWrapperClass(id);
    return klass ? BindScriptWrapper(AllocateObject(klass), object) : nullptr;
}

MonoObject* BindScriptWrapper(MonoObject* wrapper, Object& object) {
    const ObjectMapLock lock;
    // Tested under the lock, so the first wrapper to be bound wins. A caller that comes second
    // gets that one back, and its own is left unbound.
    if (!object.GetScriptWrapper()) {
        FieldAt<InstanceID>(wrapper, gWrapperLayout.instanceID) = object.GetInstanceID();
        object.SetScriptWrapper(wrapper);
    }
    return object.GetScriptWrapper();
}

void DisownScriptWrapper(Object& object) {
    // This asks for the handle, not the wrapper: the collector may have taken the wrapper, and the
    // handle must be given up even then.
    if (!object.HasScriptWrapperHandle()) return;
    const ObjectMapLock lock;
    if (MonoObject* wrapper = object.GetScriptWrapper()) {
        // The bit marks the ID as void but leaves its other bits readable in the managed object.
        FieldAt<InstanceID>(wrapper, gWrapperLayout.instanceID) |= kVoidIDBit;
    }
    object.SetScriptWrapper(nullptr);
}

MonoObject* InstanceIDToScriptWrapper(InstanceID id) {
    if (id == 0) return nullptr;
    {
        // The lock keeps the main thread from deleting the object under the loading thread's hands.
        const ObjectMapLock lock;
        if (Object* loaded = Object::FindLoadedObject(id)) return GetOrCreateScriptWrapper(loaded);
    }
    // Reached only for an ID that isn't loaded, and after the lock above has been released.
    return GetOrCreateScriptWrapper(Object::ResolveInstanceID(id));
}

MonoArray* CreateWrapperArray(std::span<Object* const> objects, MonoClass* elementClass) {
    MonoArray* array = AllocateArray(elementClass, objects.size());
    for (size_t i = 0; i < objects.size(); ++i) {
        StoreReference(GetArrayElements<MonoObject*>(array)[i], GetOrCreateScriptWrapper(objects[i]));
    }
    return array;
}

}  // namespace vexil
