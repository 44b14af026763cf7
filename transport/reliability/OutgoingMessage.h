#pragma once

#include "transport/reliability/InternalPacket.h"
#include "transport/system/Containers.h"
#include "transport/system/NetTime.h"

namespace vexil::net {

/// A message or part on its way out: first in the SendQueue and then, if it is reliable, in the ResendBuffer.
struct OutgoingMessage : InternalPacket, BlockAllocated {
    /// A message that travels in parts.
    struct Whole {
        Payload data;
        uint32_t unacknowledgedParts;
    };

    /// Whether the whole message has now arrived.
    bool AcknowledgePart() const { return !whole || --whole->unacknowledgedParts == 0; }

    Payload ownData;            ///< What `data` points to,
    NetSharedPtr<Whole> whole;  ///< or, for a part, what it points into.
    SendPriority priority = SendPriority::High;
    uint32_t sendReceipt = 0;
    TimeUS creationTime = 0;
};

/// The memory that so many messages take up, with their places in a queue.
inline size_t CountOutgoingBytes(size_t messages, size_t payloadBytes) {
    constexpr size_t kPlaceBytes = 16;
    return messages * (CountBlockBytes(sizeof(OutgoingMessage)) + CountBlockBytes(1) + kPlaceBytes) + payloadBytes;
}

using OutgoingMessagePtr = std::unique_ptr<OutgoingMessage>;

}  // namespace vexil::net
