#pragma once

#include <memory>

#include "transport/address/NetGUID.h"
#include "transport/system/NetTime.h"
#include "transport/wire/MessageIdentifiers.h"
#include "transport/wire/Payload.h"

namespace vexil::net {

/// One message for the application: received, or made by the peer to tell it something.
struct Packet : BlockAllocated {
    explicit Packet(Payload data, const SystemAddress& sender = {}, const NetGUID& guid = {}, uint16_t localPort = 0)
        : data(std::move(data)), systemAddress(sender), guid(guid), localPort(localPort) {}

    /// Never empty. The first byte is a MessageID or one of the application's own.
    Payload data;
    SystemAddress systemAddress;
    NetGUID guid;
    uint16_t localPort;         ///< Of the socket that it came in on; 0 for a packet that came in on none.
    TimeMS connectionTime = 0;  ///< When the connection that it came over was begun; 0 if it came over none.

    /// A ping, a pong or an out-of-band message. Anyone can send one, with any first byte and any GUID, so test this
    /// before believing that a packet is what its identifier says.
    bool isUnconnected = false;
    /// Its time stamp is already in this peer's clock, and stays as it is if the packet is queued again.
    bool isTimeLocal = false;
};

using PacketPtr = std::unique_ptr<Packet>;

}  // namespace vexil::net
