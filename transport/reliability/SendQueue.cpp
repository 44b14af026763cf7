/*
 * Orders waiting messages across priorities by a weight that each gets on entry. Every priority
 * has its own lane, and m_Next points to the lane whose front is lightest, which is what Top and
 * Pop use. It is null when nothing waits, so both need a queue that is not empty. Whatever changes
 * the front of a lane has to call ChooseNext afterwards.
 */
#include "transport/reliability/SendQueue.h"

#include <algorithm>

namespace vexil::net {
namespace {

/// How far behind the queue's top a priority starts: 0, 3, 10, 27.
constexpr uint64_t Handicap(size_t priority) {
    return (priority << priority) + priority;
}

constexpr uint64_t Stride(size_t priority) {
    // This is the handicap plus 2^priority: for priority 2, 10 + 4 = 14.
    return ((priority + 1) << priority) + priority;
}

}  // namespace

void SendQueue::Push(OutgoingMessagePtr message) {
    const auto priority = static_cast<size_t>(message->priority);
    Lane& lane = m_Lanes[priority];
    lane.bytes += message->GetPayloadBytes();
    // The weight is worked out while m_Next still describes the queue without this message.
    lane.entries.push_back({GetNextWeight(priority), std::move(message)});
    // Behind other entries the message changes no front, so m_Next can stay as it is.
    if (lane.entries.size() == 1) ChooseNext();
}

OutgoingMessagePtr SendQueue::Pop() {
    OutgoingMessagePtr message = std::move(m_Next->entries.front().message);
    m_Next->entries.pop_front();
    m_Next->bytes -= message->GetPayloadBytes();
    ChooseNext();
    return message;
}

void SendQueue::LetAllGoFirst() {
    for (const Lane& lane : m_Lanes) {
        // A lane's next weight lies above all that it has queued. If the top lane's is 40, its
        // last message weighs 39, and raising the lowest priority to 40 puts its next message
        // behind that one.
        if (!lane.entries.empty()) m_Lanes.back().nextWeight = std::max(m_Lanes.back().nextWeight, lane.nextWeight);
    }
}

void SendQueue::CullUnreliable(TimeUS now, TimeUS maxAge) {
    for (Lane& lane : m_Lanes) {
        std::erase_if(lane.entries, [&](const Entry& entry) {
            const OutgoingMessage& message = *entry.message;
            const bool isStale = !IsReliable(message.reliability) && HasElapsed(maxAge, message.creationTime, now);
            // The predicate runs exactly once for each entry, so the bytes come off once.
            if (isStale) lane.bytes -= message.GetPayloadBytes();
            return isStale;
        });
    }
    // The lane that m_Next points to may have lost its front or become empty.
    ChooseNext();
}

size_t SendQueue::GetHeldBytes() const {
    size_t bytes = 0;
    for (const Lane& lane : m_Lanes) bytes += CountOutgoingBytes(lane.entries.size(), lane.bytes);
    return bytes;
}

void SendQueue::Report(ConnectionStatistics& statistics) const {
    for (size_t priority = 0; priority < kPriorityCount; ++priority) {
        statistics.messagesInSendBuffer[priority] = static_cast<uint32_t>(m_Lanes[priority].entries.size());
        statistics.bytesInSendBuffer[priority] = static_cast<double>(m_Lanes[priority].bytes);
    }
}

uint64_t SendQueue::GetNextWeight(size_t priority) {
    uint64_t weight = m_Lanes[priority].nextWeight;
    // This test has to come first, since m_Next is null in an empty queue and the other branch
    // reads through it.
    if (IsEmpty()) {
        ResetWeights();
    } else if (const uint64_t least = m_Next->entries.front().weight + Handicap(priority); least > weight) {
        // A priority that was idle has saved nothing up.
        weight = least + least % kPriorityCount;
    }
    m_Lanes[priority].nextWeight = weight + Stride(priority);
    return weight;
}

void SendQueue::ResetWeights() {
    for (size_t priority = 0; priority < kPriorityCount; ++priority) m_Lanes[priority].nextWeight = Handicap(priority);
}

void SendQueue::ChooseNext() {
    m_Next = nullptr;
    for (Lane& lane : m_Lanes) {
        if (lane.entries.empty()) continue;
        // On equal weights the earlier lane stays chosen, which is the more urgent priority.
        if (!m_Next || lane.entries.front().weight < m_Next->entries.front().weight) m_Next = &lane;
    }
}

}  // namespace vexil::net
