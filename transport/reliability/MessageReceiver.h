#pragma once

#include "transport/reliability/DuplicateFilter.h"
#include "transport/reliability/SplitPacketChannel.h"

namespace vexil::net {

struct IncomingMessage {
    Payload data;
    bool isLocal = false;  ///< A receipt or a progress message of our own making.
};

/// The way of a message from its datagram to the peer: drop duplicates and stale sequenced messages, put split ones
/// together, and hold ordered ones back until their turn.
class MessageReceiver {
public:
    /// What became of one message or part.
    struct Outcome {
        size_t processedBytes = 0;  ///< A split message counts when it is whole.
        size_t ignoredBytes = 0;
        bool isTooFarAhead = false;
    };

    explicit MessageReceiver(Uint24 firstNumber);

    /// A progress message after every `parts` parts of a split message; 0 for none.
    void SetSplitMessageProgressInterval(uint32_t parts) { m_ProgressInterval = parts; }

    Outcome Accept(const InternalPacket& packet);
    void PostLocal(Payload message);
    std::optional<IncomingMessage> Pop();

    bool IsMissingMessages() const { return m_Duplicates.HasGaps(); }
    Uint24 GetFirstMissing() const { return m_Duplicates.GetFirstMissing(); }
    /// The memory of incomplete and early messages, and of the record of which have come.
    size_t GetHeldBytes() const { return m_HeldBytes + m_Duplicates.GetHeldBytes(); }

private:
    struct Channel {
        Uint24 nextOrdered;
        Uint24 oldestSequenced;  ///< The lowest index that is still accepted.
        Map<uint32_t, Payload> early;
    };
    using SplitChannels = Map<uint16_t, SplitPacketChannel>;

    bool IsStale(const InternalPacket& packet) const;
    Outcome AcceptPart(const InternalPacket& part);
    void AbandonSplitMessage(const InternalPacket& part);
    SplitPacketChannel TakeSplitChannel(SplitChannels::iterator channel);
    Outcome Deliver(const InternalPacket& header, Payload data);
    Outcome DeliverInOrder(Channel& channel, Uint24 index, Payload data);

    DuplicateFilter m_Duplicates;
    std::array<Channel, NUMBER_OF_ORDERED_STREAMS> m_Channels;
    SplitChannels m_SplitChannels;
    uint32_t m_ProgressInterval = 0;
    size_t m_HeldBytes = 0;
    Deque<IncomingMessage> m_Output;
};

}  // namespace vexil::net
