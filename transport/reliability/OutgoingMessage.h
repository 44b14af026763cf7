#pragma once

#include "transport/reliability/InternalPacket.h"
#include "transport/system/Containers.h"
#include "transport/system/NetTime.h"

namespace vexil::net {

/// A message or part on its way out: first in the SendQueue and then, if it is reliable, in the ResendBuffer.
struct OutgoingMessage : InternalPacket, BlockAllocated {
    bool IsLastPart() const { return !IsSplit() || splitPacketIndex + 1 == splitPacketCount; }

    Payload ownData;                        ///< What `data` points to,
    NetSharedPtr<const Payload> wholeData;  ///< or, for a part, what it points into.
    SendPriority priority = SendPriority::High;
    uint32_t sendReceipt = 0;
    TimeUS creationTime = 0;
    TimeUS nextActionTime = 0;  ///< After this it is sent again.
};

using OutgoingMessagePtr = std::unique_ptr<OutgoingMessage>;

}  // namespace vexil::net
