#pragma once

#include "engine/object/PPtr.h"

namespace vexil {

/// A reference that is an instance ID until it is first followed and a plain pointer from then on. It is stored like
/// a `PPtr` but costs no lookup, so it suits only links that their owners keep valid, such as those of a hierarchy.
template <class T>
class LazyPPtr {
public:
    LazyPPtr() = default;
    LazyPPtr(T* object) : m_Word(reinterpret_cast<intptr_t>(object)) {}

    /// The object, loaded if need be; null if it is missing or does not derive from `expected`.
    T* Resolve(ClassID expected = T::kClassID) const {
        if (!IsResolved()) [[unlikely]] {
            const InstanceID id = GetInstanceID();
            Object* object = Object::FindOrLoadObject(id);
            T* found = object && object->IsDerivedFrom(expected) ? ObjectCast<T>(object) : nullptr;
            m_Word = reinterpret_cast<intptr_t>(found);
        }
        return reinterpret_cast<T*>(m_Word);
    }

    /// Never loads, nor looks at the object.
    bool RefersTo(const T& object) const {
        return IsResolved() ? m_Word == reinterpret_cast<intptr_t>(&object) : GetInstanceID() == object.GetInstanceID();
    }

    /// Never loads.
    T* GetIfLoaded() const { return IsResolved() ? Resolve() : PPtr<T>(GetInstanceID()).GetIfLoaded(); }

    InstanceID GetInstanceID() const {
        if (!IsResolved()) return static_cast<InstanceID>(m_Word >> 1);
        return PPtr<T>(Resolve()).GetInstanceID();
    }

    void SetInstanceID(InstanceID id) { m_Word = id == 0 ? 0 : intptr_t{id} * 2 + kUnresolvedBit; }

    static const char* GetTypeString() { return PPtr<T>::GetTypeString(); }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        InstanceID id = TransferFunction::kIsReading ? 0 : GetInstanceID();
        transfer.TransferInstanceID(id);
        if (transfer.ChangesData()) SetInstanceID(id);
    }

private:
    static constexpr intptr_t kUnresolvedBit = 1;

    bool IsResolved() const { return (m_Word & kUnresolvedBit) == 0; }

    mutable intptr_t m_Word = 0;  ///< A pointer, or an instance ID shifted left with the lowest bit set.
};

}  // namespace vexil
