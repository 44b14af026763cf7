#pragma once

#include <compare>

#include "engine/object/Object.h"

namespace vexil {

/// A reference to an engine object that never dangles: it holds an instance ID. Following it loads the object from
/// its file if need be, and gives null if the object is gone or is no `T`. Main thread only.
template <class T>
class PPtr {
public:
    PPtr() = default;
    PPtr(std::nullptr_t) {}
    PPtr(const T* object) : m_InstanceID(object ? object->GetInstanceID() : 0) {}
    explicit PPtr(InstanceID id) : m_InstanceID(id) {}

    InstanceID GetInstanceID() const { return m_InstanceID; }
    void SetInstanceID(InstanceID id) { m_InstanceID = id; }

    T* Dereference() const { return ObjectCast<T>(Object::FindOrLoadObject(m_InstanceID)); }
    /// Never loads.
    T* GetIfLoaded() const { return ObjectCast<T>(Object::FindLoadedObject(m_InstanceID)); }
    T* operator->() const { return Dereference(); }

    auto operator<=>(const PPtr&) const = default;

    static const char* GetTypeString() {
        static const std::string kName = std::string("PPtr<") + T::kClassName + ">";
        return kName.c_str();
    }

    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.TransferInstanceID(m_InstanceID);
    }

private:
    InstanceID m_InstanceID = 0;
};

}  // namespace vexil
