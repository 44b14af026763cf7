#include "transport/peer/state/PacketQueue.h"

#include "transport/reliability/SplitPacketChannel.h"

namespace vexil::net {

void PacketQueue::Push(PacketPtr packet, bool atHead) {
    if (!packet || packet->data.empty()) return;
    if (!atHead) return PushAll({&packet, 1});
    const std::lock_guard lock(m_HeadMutex);
    m_HeldBytes += HeldBytes(packet->data.size());
    m_Head.push_front(std::move(packet));
    ++m_Count;
}

void PacketQueue::PushAll(std::span<PacketPtr> packets) {
    if (packets.empty()) return;
    const std::lock_guard lock(m_TailMutex);
    Sender& sender = m_Senders[packets.front()->systemAddress];
    const size_t share = GetShare(), heldBefore = sender.bytesInLine + sender.excessBytes;
    for (PacketPtr& packet : packets) {
        const bool exceedsShare = !sender.excess.empty() || sender.bytesInLine >= share;
        (exceedsShare ? sender.excessBytes : sender.bytesInLine) += HeldBytes(packet->data.size());
        (exceedsShare ? sender.excess : m_Tail).push_back(std::move(packet));
    }
    m_HeldBytes += sender.bytesInLine + sender.excessBytes - heldBefore;
    m_Count += packets.size();
}

void PacketQueue::PushUnlessFlooded(PacketPtr packet) {
    if (Count() < kFloodLevel) Push(std::move(packet));
}

void PacketQueue::DropExcess(const SystemAddress& sender) {
    const std::lock_guard lock(m_TailMutex);
    const auto found = m_Senders.find(sender);
    if (found == m_Senders.end()) return;
    m_Count -= found->second.excess.size();
    m_HeldBytes -= found->second.excessBytes;
    found->second.excess.clear();
    found->second.excessBytes = 0;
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
    m_HeldBytes -= HeldBytes(packet->data.size());
    return packet;
}

TimeMS PacketQueue::GetPause() const {
    const TimeMS now = GetTimeMS(), lastPop = m_LastPop;
    return now > lastPop ? now - lastPop : 0;
}

size_t PacketQueue::GetShare() const {
    return m_IsShort ? kShare : std::min(kShare + GetPause() * kSharePerMS, kMaxShare);
}

void PacketQueue::BeginNextRound() {
    std::erase_if(m_Senders, [](const auto& entry) { return entry.second.excess.empty(); });
    for (auto& [address, sender] : m_Senders) sender.bytesInLine = 0;
    // One packet of each sender at a time, which is about the order in which they came.
    for (bool isDone = false; !std::exchange(isDone, true);) {
        for (auto& [address, sender] : m_Senders) {
            if (sender.excess.empty() || sender.bytesInLine >= kShare) continue;
            const size_t bytes = HeldBytes(sender.excess.front()->data.size());
            sender.excessBytes -= bytes;
            sender.bytesInLine += bytes;
            m_Tail.push_back(std::move(sender.excess.front()));
            sender.excess.pop_front();
            isDone = false;
        }
    }
}

PacketQueue::Waiting PacketQueue::GetWaiting(const SystemAddress& sender) {
    const std::lock_guard lock(m_TailMutex);
    const auto found = m_Senders.find(sender);
    return found != m_Senders.end() ? found->second : Waiting();
}

void PacketQueue::Clear() {
    while (Pop()) continue;
}

}  // namespace vexil::net
