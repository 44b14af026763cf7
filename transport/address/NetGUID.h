#pragma once

#include "transport/address/SystemAddress.h"

namespace vexil::net {

/// The identity that a peer draws for itself. Unlike its address, it looks the same from everywhere.
struct NetGUID {
    uint64_t value = ~uint64_t{0};
    SystemIndex systemIndex = kUnassignedSystemIndex;

    /// Random, as players whose games start at the same moment must differ, too.
    static NetGUID Generate();

    std::string ToString() const;
    bool IsAssigned() const { return *this != NetGUID(); }

    bool operator==(const NetGUID& other) const { return value == other.value; }
};

constexpr NetGUID UNASSIGNED_NET_GUID;

/// Names a system by its GUID or, without one, by its address.
struct PeerTarget {
    PeerTarget() = default;
    PeerTarget(const NetGUID& guid) : guid(guid) {}
    PeerTarget(const SystemAddress& address) : address(address) {}

    bool IsUndefined() const { return !guid.IsAssigned() && !address.IsAssigned(); }

    NetGUID guid;
    SystemAddress address;
};

}  // namespace vexil::net
