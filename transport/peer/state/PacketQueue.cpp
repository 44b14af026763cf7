#include "transport/peer/state/PacketQueue.h"

#include "transport/reliability/SplitPacketChannel.h"

namespace vexil::net {

void PacketQueue::Push(PacketPtr packet, bool atHead) {
    if (!packet || packet->data.empty()) return;
    const std::lock_guard lock(atHead ? m_HeadMutex : m_TailMutex);
    if (atHead) {
        m_Head.push_front(std::move(packet));
    } else {
        Sender& sender = m_Senders[packet->systemAddress];
        const bool exceedsShare = !sender.excess.empty() || sender.bytesInTail >= GetShare();
        (exceedsShare ? sender.excessBytes : sender.bytesInTail) += HeldBytes(packet->data.size());
        (exceedsShare ? sender.excess : m_Tail).push_back(std::move(packet));
    }
    ++m_Count;
}

void PacketQueue::PushUnlessFlooded(PacketPtr packet) {
    if (Count() < kFloodLevel) Push(std::move(packet));
}

void PacketQueue::PushLast(PacketPtr notice) {
    {
        const std::lock_guard lock(m_TailMutex);
        if (const auto sender = m_Senders.find(notice->systemAddress); sender != m_Senders.end()) {
            m_Count -= sender->second.excess.size();
            sender->second.excess.clear();
            sender->second.excessBytes = 0;
        }
    }
    Push(std::move(notice));
}

PacketPtr PacketQueue::Pop() {
    m_LastPop = GetTimeMS();
    if (m_Count == 0) return nullptr;
    const std::lock_guard lock(m_HeadMutex);
    if (m_Head.empty()) {
        const std::lock_guard tailLock(m_TailMutex);
        m_Head.swap(m_Tail);
        BeginNextRound();
    }
    if (m_Head.empty()) return nullptr;

    PacketPtr packet = std::move(m_Head.front());
    m_Head.pop_front();
    --m_Count;
    return packet;
}

TimeMS PacketQueue::GetPause() const {
    const TimeMS now = GetTimeMS(), lastPop = m_LastPop;
    return now > lastPop ? now - lastPop : 0;
}

size_t PacketQueue::GetShare() const {
    return std::min(kShare + GetPause() * kSharePerMS, kMaxShare);
}

void PacketQueue::BeginNextRound() {
    std::erase_if(m_Senders, [](const auto& entry) { return entry.second.excess.empty(); });
    for (auto& [address, sender] : m_Senders) sender.bytesInTail = 0;
    // One of each at a time, which is about the order in which they came.
    for (bool isDone = false; !std::exchange(isDone, true);) {
        for (auto& [address, sender] : m_Senders) {
            if (sender.excess.empty() || sender.bytesInTail >= kShare) continue;
            const size_t bytes = HeldBytes(sender.excess.front()->data.size());
            sender.excessBytes -= bytes;
            sender.bytesInTail += bytes;
            m_Tail.push_back(std::move(sender.excess.front()));
            sender.excess.pop_front();
            isDone = false;
        }
    }
}

bool PacketQueue::IsFullOf(const SystemAddress& sender) {
    const std::lock_guard lock(m_TailMutex);
    const auto found = m_Senders.find(sender);
    return found != m_Senders.end() && found->second.excessBytes > kMaxExcess;
}

void PacketQueue::Clear() {
    while (Pop()) continue;
}

}  // namespace vexil::net
