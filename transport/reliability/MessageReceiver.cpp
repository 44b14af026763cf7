/*
 * Takes messages as they come from datagrams and queues those that are ready for the peer.
 * Accept() filters out duplicates and stale messages, sends parts by way of m_SplitChannels, and
 * passes whole messages to Deliver(), which keeps early ordered ones in their channel. m_HeldBytes
 * must follow each change to these two stores.
 */
#include "transport/reliability/MessageReceiver.h"

namespace vexil::net {

MessageReceiver::MessageReceiver(Uint24 firstNumber) : m_Duplicates(firstNumber) {
    for (Channel& channel : m_Channels) channel.nextOrdered = channel.oldestSequenced = firstNumber;
}

MessageReceiver::Outcome MessageReceiver::Accept(const InternalPacket& packet) {
    using enum DuplicateFilter::Verdict;
    // The number is recorded before the test for staleness, so a reliable message that is dropped
    // as stale does not remain a gap. Unreliable messages have no number and count as new.
    const DuplicateFilter::Verdict verdict =
        IsReliable(packet.reliability) ? m_Duplicates.Admit(packet.messageNumber) : New;
    if (verdict != New) return {.ignoredBytes = packet.GetPayloadBytes(), .isTooFarAhead = verdict == TooFarAhead};

    if (IsStale(packet)) {
        if (packet.IsSplit()) AbandonSplitMessage(packet);
        return {.ignoredBytes = packet.GetPayloadBytes()};
    }
    return packet.IsSplit() ? AcceptPart(packet) : Deliver(packet, Payload(packet.data));
}

// Local messages share the queue with received ones, so the peer gets them in the order in which
// they arose.
void MessageReceiver::PostLocal(Payload message) {
    if (!message.empty()) m_Output.push_back({std::move(message), /*isLocal=*/true});
}

std::optional<IncomingMessage> MessageReceiver::Pop() {
    if (m_Output.empty()) return std::nullopt;
    std::optional message = std::move(m_Output.front());
    m_Output.pop_front();
    return message;
}

bool MessageReceiver::IsStale(const InternalPacket& packet) const {
    return IsSequenced(packet.reliability) &&
           m_Channels[packet.orderingChannel].oldestSequenced.IsNewerThan(packet.orderingIndex);
}

MessageReceiver::Outcome MessageReceiver::AcceptPart(const InternalPacket& part) {
    const auto [entry, isNew] = m_SplitChannels.try_emplace(part.splitPacketId, part);
    SplitPacketChannel& channel = entry->second;
    // A new channel counts from 0, so that whatever it holds from its construction is added too.
    const size_t heldBefore = isNew ? 0 : channel.GetHeldBytes();
    if (!channel.InsertSplitPart(part)) return {.ignoredBytes = part.GetPayloadBytes()};
    m_HeldBytes += channel.GetHeldBytes() - heldBefore;

    if (!channel.IsComplete()) {
        // With an interval of 2, a message of 4 parts reports after part 2 only, since the fourth
        // completes it.
        const bool isProgressDue = m_ProgressInterval != 0 && channel.CountParts() % m_ProgressInterval == 0;
        if (isProgressDue) PostLocal(channel.MakeProgressMessage());
        return {};
    }
    // The channel leaves the map before delivery, which frees its id and takes its bytes off the
    // tally.
    const SplitPacketChannel whole = TakeSplitChannel(entry);
    return Deliver(whole.GetHeader(), whole.AssembleSplitParts());
}

// The parts of an overtaken message would otherwise stay for ever, and mix with those of the next to get its id.
void MessageReceiver::AbandonSplitMessage(const InternalPacket& part) {
    const auto entry = m_SplitChannels.find(part.splitPacketId);
    // The id may already belong to a newer message, so the stored header must be stale as well,
    // not just this part.
    if (entry != m_SplitChannels.end() && IsStale(entry->second.GetHeader())) TakeSplitChannel(entry);
}

SplitPacketChannel MessageReceiver::TakeSplitChannel(SplitChannels::iterator channel) {
    m_HeldBytes -= channel->second.GetHeldBytes();
    return std::move(m_SplitChannels.extract(channel).mapped());
}

MessageReceiver::Outcome MessageReceiver::Deliver(const InternalPacket& header, Payload data) {
    const size_t bytes = data.size();
    if (bytes == 0) return {};

    Channel& channel = m_Channels[header.orderingChannel];
    if (IsOrdered(header.reliability)) return DeliverInOrder(channel, header.orderingIndex, std::move(data));
    // After index 7 the lowest accepted one is 8, so a late 5 or a second 7 is stale. For a split
    // message this moves only when it is whole.
    if (IsSequenced(header.reliability)) channel.oldestSequenced = header.orderingIndex + 1;
    m_Output.push_back({std::move(data)});
    return {.processedBytes = bytes};
}

MessageReceiver::Outcome MessageReceiver::DeliverInOrder(Channel& channel, Uint24 index, Payload data) {
    const size_t bytes = data.size();
    if (index != channel.nextOrdered) {
        // Of two early messages with the same index, the first is kept.
        if (!channel.early.try_emplace(index.Value(), std::move(data)).second) return {.ignoredBytes = bytes};
        m_HeldBytes += HeldBytes(bytes);
        return {.processedBytes = bytes};
    }

    m_Output.push_back({std::move(data)});
    channel.nextOrdered++;
    // If 4 is due and 5, 6 and 8 are waiting, the arrival of 4 releases 4, 5 and 6, and 8 waits
    // for 7. The released ones were counted as processed when they came, so the result covers only
    // the new message.
    while (auto next = channel.early.extract(channel.nextOrdered.Value())) {
        m_HeldBytes -= HeldBytes(next.mapped().size());
        m_Output.push_back({std::move(next.mapped())});
        channel.nextOrdered++;
    }
    return {.processedBytes = bytes};
}

}  // namespace vexil::net
