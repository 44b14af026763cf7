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

using OutgoingMessagePtr = std::unique_ptr<OutgoingMessage>;

}  // namespace vexil::net
