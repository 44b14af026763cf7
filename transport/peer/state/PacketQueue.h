#pragma once

#include <atomic>

#include "transport/Packet.h"
#include "transport/system/Containers.h"
#include "transport/system/NetThread.h"

namespace vexil::net {

/// Packets that wait for the application. Any thread may use it. Null and empty packets are never queued.
class PacketQueue {
public:
    void Push(PacketPtr packet, bool atHead = false);
    /// For what a stranger can make us queue: an application that does not receive must not run out of memory.
    void PushUnlessFlooded(PacketPtr packet);
    /// Null when none waits.
    PacketPtr Pop();
    size_t Count() const { return m_Count; }
    void Clear();

private:
    static constexpr size_t kFloodLevel = 16384;

    // The two ends have a lock each and meet only when the head runs dry, so the threads seldom wait for each other.
    LazyMutex m_HeadMutex, m_TailMutex;
    Deque<PacketPtr> m_Head, m_Tail;
    std::atomic<size_t> m_Count = 0;  ///< So that polling an empty queue takes no lock.
};

/// A packet of one byte.
inline PacketPtr MakeNotice(MessageID id, const SystemAddress& about, const NetGUID& guid = {},
                            uint16_t localPort = 0) {
    return std::make_unique<Packet>(Payload(BytesOf(id)), about, guid, localPort);
}

}  // namespace vexil::net
