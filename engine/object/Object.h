#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/ClassID.h"

struct _MonoObject;

namespace vexil {

class BaseAllocator;
class BinaryReadTransfer;
class BinaryWriteTransfer;
class Object;
class PPtrRemapTransfer;
class TypeTreeTransfer;

/// An object on the managed heap.
using ManagedObject = _MonoObject;

/// Why an object is being awakened.
enum class AwakeMode : uint32_t {
    kDefault = 0,
    kLoaded = 1,          ///< Read from a file on the main thread.
    kLoadedOnThread = 3,  ///< Read from a file on the loading thread.
    kCreated = 4,         ///< Made or cloned at run time.
    kActivated = 8,       ///< Its game object became active.
};

constexpr bool IsLoadedFromFile(AwakeMode mode) {
    return mode == AwakeMode::kLoaded || mode == AwakeMode::kLoadedOnThread;
}

/// How a new object enters the instance-ID map.
enum class CreationMode {
    kDefault = 0,
    kOtherThread = 1,  ///< An object with a given ID stays out of the map until the main thread registers it.
    kMapLocked = 2,    ///< The caller holds the object-map lock.
};

/// Bits of an object's hide flags.
enum HideFlags : uint32_t {
    kHideFlagsNone = 0,
    kHideFlagHidden = 1,
    kHideFlagHiddenFields = 2,
    kHideFlagNoSave = 4,  ///< Survives level loads and is never collected as unused.
    kHideFlagReadOnly = 8,
    kHideFlagsEngineOwned = kHideFlagHidden | kHideFlagNoSave | kHideFlagReadOnly,
    kHideFlagsAll = 15,
};

/// What the registry knows of one class.
struct ClassInfo {
    using Factory = Object* (*)(BaseAllocator&);

    const ClassInfo* base;  ///< Null for `Object`.
    Factory factory;        ///< Null for an abstract class.
    ClassID classID;
    std::string name;
    size_t size;  ///< Of one object, in bytes.
    bool isAbstract;
};

/// The root of every engine class, and the process-wide registry of classes and of live objects.
///
/// Objects are made with `CreateObject` and end with `DeleteObject`. Code that may outlive an object refers to it by
/// instance ID (see `PPtr`).
class Object {
public:
    static constexpr ClassID kClassID = ClassID::kObject;
    static constexpr const char* kClassName = "Object";
    static constexpr bool kIsAbstract = true;

    Object() = default;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object();

    // Life cycle.

    /// Sets the serialized fields to their defaults.
    virtual void Reset() {}
    /// Sets the defaults that depend on sibling components.
    virtual void ResetWithContext() {}
    /// The part of awakening that may run on the loading thread.
    virtual void AwakeAfterThreadedLoad() {}
    /// Lets go of an owner that a file names wrongly. Runs before `CheckConsistency`.
    virtual void CheckOwner() {}
    /// Clamps and repairs the values that were read from a file. Runs on the main thread, before `AwakeAfterLoad`.
    virtual void CheckConsistency() {}
    /// The fields were loaded or set, or the object was activated. May be called many times.
    virtual void AwakeAfterLoad(AwakeMode) {}
    /// Forgets what ties a copy to its source.
    virtual void ClearForReuse() { m_HideFlags = kHideFlagsNone; }

    // Identity.

    InstanceID GetInstanceID() const { return m_InstanceID; }
    virtual ClassID GetClassID() const { return kClassID; }
    const std::string& GetClassName() const { return ClassIDToName(GetClassID()); }
    bool IsDerivedFrom(ClassID base) const { return IsClassDerivedFrom(GetClassID(), base); }

    virtual const std::string& GetName() const;
    virtual void SetName(std::string_view) {}
    /// The class as scripts name it: "VexilEngine.Transform".
    virtual std::string GetScriptTypeName() const;
    /// "Box (VexilEngine.Transform)", or "null".
    static std::string ToDisplayString(const Object* object);

    // Ownership.

    /// Whether the object has an identity in a file, from which it can be loaded again.
    bool IsPersistent() const { return m_IsPersistent; }
    void SetPersistent(bool persistent) { m_IsPersistent = persistent; }

    uint32_t GetHideFlags() const { return m_HideFlags; }
    virtual void SetHideFlags(uint32_t flags) { m_HideFlags = flags & kHideFlagsAll; }
    bool IsNoSave() const { return (m_HideFlags & kHideFlagNoSave) != 0; }

    /// Scratch bits of the unused-asset collection.
    uint8_t GetCollectionMark() const { return m_CollectionMark; }
    void SetCollectionMark(uint8_t mark) { m_CollectionMark = mark; }
    /// True if the objects this one refers to need not stay loaded for its sake.
    virtual bool IgnoresReferenceTracking() const { return false; }
    /// In bytes, for tools that look for what fills the memory. 0 if the class does not tell.
    virtual size_t GetRuntimeMemorySize() const { return 0; }

    // Serialization. `VEXIL_DECLARE_TRANSFER` routes all four passes to one `Transfer` body.

    template <class TransferFunction>
    void Transfer(TransferFunction&) {}
    virtual void VirtualTransferTypeTree(TypeTreeTransfer& transfer);
    virtual void VirtualTransferWrite(BinaryWriteTransfer&) {}
    virtual void VirtualTransferRead(BinaryReadTransfer&) {}
    virtual void VirtualTransferRemap(PPtrRemapTransfer&) {}

    // The managed object that stands for this one in scripts.

    ManagedObject* GetScriptWrapper() const { return m_ScriptWrapper; }
    /// True while a wrapper is held, strongly or weakly.
    bool HasScriptWrapperHandle() const { return m_ScriptWrapperHandle != 0; }
    /// Pins and keeps `wrapper`; null unbinds the present one.
    void SetScriptWrapper(ManagedObject* wrapper);
    /// Unbinds the wrapper but watches it, so that the managed collector may take it.
    void MakeScriptWrapperWeak();
    /// Binds a watched wrapper again. False if it was collected meanwhile.
    bool MakeScriptWrapperStrong();

    // The class registry. Written during start-up only; see `UseClass`.

    using ClassCallback = void (*)();

    /// A class hides these to set up and release what its objects share, such as message handlers.
    static void InitializeClass() {}
    static void CleanupClass() {}

    static void SetMaxClassID(int count);
    static void RegisterClassCallbacks(ClassID id, ClassCallback doRegister, ClassCallback initialize,
                                       ClassCallback cleanup);
    /// The registration callback stored for a class, or null.
    static ClassCallback GetRegisterCallback(ClassID id);
    static void RegisterClass(ClassID id, ClassID base, std::string_view name, size_t size, ClassInfo::Factory factory,
                              bool isAbstract);
    static void RegisterAllClassesAndBuildMatrix();
    static void InitializeAllClasses();
    /// Runs the cleanup callbacks and empties the registry.
    static void CleanupAllClasses();

    static const ClassInfo* GetClassInfo(ClassID id);
    /// `kObject` for a class without a base.
    static ClassID GetBaseClassID(ClassID id);
    /// Empty for an unknown class.
    static const std::string& ClassIDToName(ClassID id);
    /// `kUndefined` for an unknown name.
    static ClassID ClassNameToID(std::string_view name);
    /// True if the classes are the same or `derived` derives from `base`. An unknown class derives from nothing.
    static bool IsClassDerivedFrom(ClassID derived, ClassID base);
    /// `base` and its subclasses, in ascending order.
    static std::vector<ClassID> FindDerivedClasses(ClassID base, bool onlyNonAbstract);

    // Live objects.

    /// Constructs an object, which the caller resets or reads and then awakens. Null if the class is unknown or
    /// abstract. Without an `instanceID` the object gets a new one.
    static Object* CreateObjectOfClass(ClassID id, InstanceID instanceID = 0, BaseAllocator* allocator = nullptr,
                                       CreationMode mode = CreationMode::kDefault);
    /// Deletes an object at once and takes its file identity away. Scene objects end through `DestroyObjectWithChecks`.
    static void DeleteObject(Object* object);
    /// Deletes an object but leaves it loadable from its file. No load may be running.
    static void DeleteWithAllocator(Object* object);

    static void AssignNewInstanceID(Object& object);
    static void AssignNewInstanceIDNoLock(Object& object);
    static void RegisterInstanceIDLocked(Object& object);
    static void RegisterInstanceIDNoLock(Object& object);
    /// Makes room for as many more objects at once.
    static void ReserveInstanceIDsNoLock(size_t count);
    /// Makes all later run-time IDs fall below -10000.
    static void ResetInstanceIDCounter();

    /// Looks without locking: for the main thread and for holders of the object-map lock.
    static Object* FindLoadedObject(InstanceID id);
    static Object* FindLoadedObjectLocked(InstanceID id);
    /// Loads and awakens an object from its file.
    static Object* LoadPersistentObject(InstanceID id);
    /// The loaded object, else the one loaded now. Main thread only.
    static Object* FindOrLoadObject(InstanceID id);
    /// As `FindOrLoadObject`, on any thread.
    static Object* ResolveInstanceID(InstanceID id);
    /// True if the object is loaded or can be.
    static bool IsInstanceIDAvailable(InstanceID id);
    /// Zeroes the IDs of objects that are loaded already.
    static void ClearLoadedInstanceIDs(InstanceID* ids, size_t count);

    static size_t GetLoadedObjectCount();
    /// All loaded objects of a class and its subclasses, in no particular order.
    static std::vector<Object*> FindObjectsOfClass(ClassID id);
    /// The same as IDs, in ascending order; safe to walk while objects are being destroyed.
    static std::vector<InstanceID> FindInstanceIDsOfClass(ClassID id);

    /// The lock is recursive. Prefer `ObjectMapLock`.
    static void LockObjectMap();
    static void UnlockObjectMap();

private:
    BaseAllocator* m_Allocator = nullptr;
    ManagedObject* m_ScriptWrapper = nullptr;
    InstanceID m_InstanceID = 0;
    uint32_t m_ScriptWrapperHandle = 0;  ///< Garbage-collector handle; 0 without a wrapper.
    uint8_t m_HideFlags = kHideFlagsNone;
    uint8_t m_CollectionMark = 0;
    bool m_IsPersistent = false;
};

/// Holds the object-map lock for a scope.
class ObjectMapLock {
public:
    ObjectMapLock() { Object::LockObjectMap(); }
    ~ObjectMapLock() { Object::UnlockObjectMap(); }
    ObjectMapLock(const ObjectMapLock&) = delete;
    ObjectMapLock& operator=(const ObjectMapLock&) = delete;
};

/// `object` as a `T`; null if it is null or of another class.
template <class T>
T* ObjectCast(Object* object) {
    return object && object->IsDerivedFrom(T::kClassID) ? static_cast<T*>(object) : nullptr;
}

template <class T>
const T* ObjectCast(const Object* object) {
    return ObjectCast<T>(const_cast<Object*>(object));
}

/// A new object with its defaults, not yet awakened. The class must be registered.
template <class T>
T& CreateObject() {
    auto& object = *static_cast<T*>(Object::CreateObjectOfClass(T::kClassID));
    object.Reset();
    return object;
}

/// While set, objects may not be destroyed at once; physics sets it around its contact reports.
void SetDisableImmediateDestruction(bool disable);
bool GetDisableImmediateDestruction();

}  // namespace vexil

/// Opens the body of an engine class whose ID is not `ClassID::k<Class>`.
#define VEXIL_CLASS_WITH_ID(Class, Base, id, isAbstract) \
public:                                                  \
    using Super = Base;                                  \
    static constexpr ::vexil::ClassID kClassID = id;     \
    static constexpr const char* kClassName = #Class;    \
    static constexpr bool kIsAbstract = isAbstract;      \
    ::vexil::ClassID GetClassID() const override {       \
        return kClassID;                                 \
    }

/// Opens the body of an engine class.
#define VEXIL_CLASS(Class, Base) VEXIL_CLASS_WITH_ID(Class, Base, ::vexil::ClassID::k##Class, false)
#define VEXIL_ABSTRACT_CLASS(Class, Base) VEXIL_CLASS_WITH_ID(Class, Base, ::vexil::ClassID::k##Class, true)

/// In a class with serialized fields of its own: declares `Transfer`, the one body that lists them for all four
/// passes. The source file defines it, starting with `Super::Transfer(transfer)`, and adds `VEXIL_DEFINE_TRANSFER`.
#define VEXIL_DECLARE_TRANSFER()                                                \
public:                                                                         \
    template <class TransferFunction>                                           \
    void Transfer(TransferFunction& transfer);                                  \
    void VirtualTransferTypeTree(::vexil::TypeTreeTransfer& transfer) override; \
    void VirtualTransferWrite(::vexil::BinaryWriteTransfer& transfer) override; \
    void VirtualTransferRead(::vexil::BinaryReadTransfer& transfer) override;   \
    void VirtualTransferRemap(::vexil::PPtrRemapTransfer& transfer) override;
