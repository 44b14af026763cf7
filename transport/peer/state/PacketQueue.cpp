#include "transport/peer/state/PacketQueue.h"

namespace vexil::net {

void PacketQueue::Push(PacketPtr packet, bool atHead) {
    if (!packet || packet->data.empty()) return;
    const std::lock_guard lock(atHead ? m_HeadMutex : m_TailMutex);
    if (atHead) {
        m_Head.push_front(std::move(packet));
    } else {
        m_Tail.push_back(std::move(packet));
    }
    ++m_Count;
}

void PacketQueue::PushUnlessFlooded(PacketPtr packet) {
    if (Count() < kFloodLevel) Push(std::move(packet));
}

PacketPtr PacketQueue::Pop() {
    if (m_Count == 0) return nullptr;
    const std::lock_guard lock(m_HeadMutex);
    if (m_Head.empty()) {
        const std::lock_guard tailLock(m_TailMutex);
        m_Head.swap(m_Tail);
    }
    if (m_Head.empty()) return nullptr;

    PacketPtr packet = std::move(m_Head.front());
    m_Head.pop_front();
    --m_Count;
    return packet;
}

void PacketQueue::Clear() {
    while (Pop()) continue;
}

}  // namespace vexil::net
