/*
 * Feeds the class registry in two phases: `UseClass` stores callbacks for the named classes, and a
 * stored `Register` later enters its class in the registry. Both phases recurse through `T::Super`
 * up to `Object`, so a base is handled before its subclass.
 */
#pragma once

#include <new>
#include <type_traits>

#include "base/memory/Allocator.h"
#include "engine/object/Object.h"

namespace vexil {

/// The registry's view of class `T`.
template <class T>
class ClassRegistration {
public:
    static void Use() {
        // The stored callback doubles as the visited mark, which ends the walk early where classes
        // share a base.
        if (Object::GetRegisterCallback(T::kClassID) == &Register) return;
        if constexpr (kIsRoot) {
            Object::RegisterClassCallbacks(T::kClassID, &Register, nullptr, nullptr);
        } else {
            using Base = typename T::Super;
            ClassRegistration<Base>::Use();
            Object::RegisterClassCallbacks(T::kClassID, &Register,
                                           UnlessInherited(T::InitializeClass, Base::InitializeClass),
                                           UnlessInherited(T::CleanupClass, Base::CleanupClass));
        }
    }

    static void Register() {
        ClassID baseID = ClassID::kUndefined;
        if constexpr (!kIsRoot) {
            // Unlike `Use`, this has no early exit, so a shared base reaches `RegisterClass` again
            // with each subclass that is registered.
            ClassRegistration<typename T::Super>::Register();
            baseID = T::Super::kClassID;
        }
        ClassInfo::Factory factory = nullptr;
        if constexpr (!T::kIsAbstract) {
            factory = [](BaseAllocator& allocator) -> Object* { return new (allocator.Allocate(sizeof(T))) T(); };
        }
        Object::RegisterClass(T::kClassID, baseID, T::kClassName, sizeof(T), factory, T::kIsAbstract);
    }

private:
    static constexpr bool kIsRoot = std::is_same_v<T, Object>;

    // A class that does not hide `InitializeClass` names its base's function, so the pointers
    // match; null keeps that function from being stored a second time for the subclass.
    static Object::ClassCallback UnlessInherited(Object::ClassCallback own, Object::ClassCallback ofBase) {
        return own == ofBase ? nullptr : own;
    }
};

/// Puts classes and their bases on the class list, which `Object::RegisterAllClassesAndBuildMatrix` then registers.
/// Naming a class twice is harmless.
template <class... Classes>
void UseClass() {
    (ClassRegistration<Classes>::Use(), ...);
}

}  // namespace vexil
