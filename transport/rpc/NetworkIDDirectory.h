#pragma once

#include <tuple>

#include "transport/address/NetworkID.h"
#include "transport/system/Containers.h"

namespace vexil::net {

/// An object that remote calls can address.
class NetworkIDObject {
public:
    virtual ~NetworkIDObject() = default;

    /// The object that takes calls in this one's place, or null.
    virtual NetworkIDObject* GetParent() { return nullptr; }
};

/// Finds the object of a member call. It does not own its objects, and belongs to the thread that receives.
class NetworkIDDirectory {
public:
    void SetOwnerGuid(const NetGUID& guid) { m_OwnerGuid = guid; }
    const NetGUID& GetOwnerGuid() const { return m_OwnerGuid; }

    /// False for an ID that is unassigned or taken.
    bool Add(const NetworkID& id, NetworkIDObject& object) {
        return id.IsAssigned() && m_Objects.try_emplace(KeyOf(id), &object).second;
    }
    void Remove(const NetworkID& id) { m_Objects.erase(KeyOf(id)); }

    NetworkIDObject* FindBase(const NetworkID& id) const {
        const auto found = m_Objects.find(KeyOf(id));
        return found != m_Objects.end() ? found->second : nullptr;
    }
    /// The object's parent, if it has one.
    NetworkIDObject* Find(const NetworkID& id) const {
        NetworkIDObject* object = FindBase(id);
        NetworkIDObject* parent = object ? object->GetParent() : nullptr;
        return parent ? parent : object;
    }

private:
    using Key = std::tuple<uint64_t, SystemAddress, uint16_t>;

    /// NetworkID's own comparison is no order once IDs with and without a GUID are mixed.
    static Key KeyOf(const NetworkID& id) {
        return {id.guid.value, id.guid.IsAssigned() ? UNASSIGNED_SYSTEM_ADDRESS : id.address, id.localId};
    }

    NetGUID m_OwnerGuid;
    Map<Key, NetworkIDObject*> m_Objects;
};

}  // namespace vexil::net
