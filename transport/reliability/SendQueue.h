#pragma once

#include "transport/reliability/ConnectionStatistics.h"
#include "transport/reliability/OutgoingMessage.h"

namespace vexil::net {

/// The messages that wait for their first transmission, lowest weight first. Weights grow by 1, 5, 14 and 35 from one
/// message of a priority to the next, so the priorities share a busy link in the inverse ratio.
class SendQueue {
public:
    SendQueue() { ResetWeights(); }

    bool IsEmpty() const { return m_Next == nullptr; }
    void Push(OutgoingMessagePtr message);
    const OutgoingMessage& Top() const { return *m_Next->entries.front().message; }
    OutgoingMessagePtr Pop();
    /// The next message of the lowest priority will wait for all that is queued now.
    void LetAllGoFirst();

    /// Drops the unreliable messages that have waited longer than `maxAge`.
    void CullUnreliable(TimeUS now, TimeUS maxAge);

    size_t Count(SendPriority priority) const { return m_Lanes[static_cast<size_t>(priority)].entries.size(); }
    size_t GetHeldBytes() const;
    void Report(ConnectionStatistics& statistics) const;

private:
    struct Entry {
        uint64_t weight;
        OutgoingMessagePtr message;
    };

    /// Within a priority the weights only grow, so the lightest message is at the front of one of the lanes.
    struct Lane {
        Deque<Entry> entries;
        uint64_t nextWeight = 0;
        size_t bytes = 0;
    };

    uint64_t GetNextWeight(size_t priority);
    void ResetWeights();
    void ChooseNext();

    std::array<Lane, kPriorityCount> m_Lanes;
    Lane* m_Next = nullptr;
};

}  // namespace vexil::net
