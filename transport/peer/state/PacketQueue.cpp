#include "transport/peer/state/PacketQueue.h"

namespace vexil::net {

void PacketQueue::Push(PacketPtr packet, bool atHead) {
    if (!packet || packet->data.empty()) return;
    const std::lock_guard lock(m_Mutex);
    if (atHead) {
        m_Packets.push_front(std::move(packet));
    } else {
        m_Packets.push_back(std::move(packet));
    }
    ++m_Count;
}

void PacketQueue::PushUnlessFlooded(PacketPtr packet) {
    if (Count() < kFloodLevel) Push(std::move(packet));
}

PacketPtr PacketQueue::Pop() {
    if (m_Count == 0) return nullptr;
    const std::lock_guard lock(m_Mutex);
    if (m_Packets.empty()) return nullptr;

    PacketPtr packet = std::move(m_Packets.front());
    m_Packets.pop_front();
    --m_Count;
    return packet;
}

void PacketQueue::Clear() {
    while (Pop()) continue;
}

}  // namespace vexil::net
