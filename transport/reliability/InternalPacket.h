#pragma once

#include <optional>

#include "transport/reliability/Delivery.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// A message, or one part of a split message, as a datagram carries it:
///
///     kind (3 bits), split flag | bit length (2) | [message number (3)] | [ordering index (3), channel (1)] |
///     [part count (4), split id (2), part index (4)] | payload
///
/// It only points to its payload.
struct InternalPacket {
    static constexpr size_t kMaxHeaderBytes = 20;

    bool IsSplit() const { return splitPacketCount != 0; }
    bool HasOrdering() const { return IsOrdered(reliability) || IsSequenced(reliability); }

    size_t GetMessageHeaderLengthBits() const {
        return 24 + (IsReliable(reliability) ? 24 : 0) + (HasOrdering() ? 32 : 0) + (IsSplit() ? 80 : 0);
    }
    size_t GetPayloadBytes() const { return BitsToBytes(data.bits); }
    size_t GetWireBytes() const { return GetMessageHeaderLengthBits() / 8 + GetPayloadBytes(); }

    ReliabilityKind reliability = ReliabilityKind::Unreliable;
    uint8_t orderingChannel = 0;
    uint16_t splitPacketId = 0;  ///< The same in all parts of a message.
    uint32_t splitPacketIndex = 0;
    uint32_t splitPacketCount = 0;
    Uint24 messageNumber = Uint24::kMax;  ///< Only reliable messages have one.
    Uint24 orderingIndex;
    BitSpan data;
};

void WriteInternalPacket(BitStream& datagram, const InternalPacket& packet);

/// The next message of a datagram, pointing into it. Nothing at the end, or for a message that makes no sense.
std::optional<InternalPacket> CreateInternalPacketFromBitStream(BitStream& datagram);

}  // namespace vexil::net
