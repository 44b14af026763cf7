#pragma once

#include "transport/address/NetGUID.h"

namespace vexil::net {

/// Names an object for a remote call: its owner, by GUID or else by address, and a number that the owner gave it.
struct NetworkID {
    NetGUID guid;
    SystemAddress address;
    uint16_t localId = 0xFFFF;

    bool IsAssigned() const { return *this != NetworkID(); }

    /// The left side decides whether GUIDs or addresses are compared.
    std::strong_ordering operator<=>(const NetworkID& other) const {
        const std::strong_ordering owner =
            guid.IsAssigned() ? guid.value <=> other.guid.value : address <=> other.address;
        return owner != 0 ? owner : localId <=> other.localId;
    }
    bool operator==(const NetworkID& other) const { return (*this <=> other) == 0; }
};

constexpr NetworkID UNASSIGNED_NETWORK_ID;

}  // namespace vexil::net
