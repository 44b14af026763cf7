#pragma once

#include <atomic>
#include <unordered_map>

#include "transport/Packet.h"
#include "transport/address/SuperFastHash.h"
#include "transport/system/Containers.h"
#include "transport/system/NetThread.h"
#include "transport/system/NetTime.h"

namespace vexil::net {

/// Packets that wait for the application. Any thread may use it. Null and empty packets are never queued.
///
/// They leave in order of arrival, as long as no sender has more than its share waiting. The excess joins the line
/// later, a share at a time, so that a sender of too much keeps nobody else waiting. The share grows while the
/// application takes nothing, as when it loads a level, since everybody's messages then pile up.
class PacketQueue {
public:
    void Push(PacketPtr packet, bool atHead = false);
    /// Packets of one sender, at one stroke. One by one, this thread and the application's would often wait for each
    /// other.
    void PushAll(std::span<PacketPtr> packets);
    /// For packets that a stranger can make us queue: an application that does not receive must not run out of memory.
    void PushUnlessFlooded(PacketPtr packet);
    /// Drops what exceeds the share of a sender whose connection has been ended.
    void DropExcess(const SystemAddress& sender);
    /// Null when none waits.
    PacketPtr Pop();
    size_t Count() const { return m_Count; }
    /// The memory that all waiting packets take up, also those of systems that have left.
    size_t GetHeldBytes() const { return m_HeldBytes; }
    /// While the memory is short, shares do not grow.
    void SetShort(bool isShort) { m_IsShort = isShort; }
    /// For how long the application has not asked for a packet.
    TimeMS GetPause() const;
    /// How much of a sender's messages waits: its share of the line, and the rest.
    struct Waiting {
        size_t bytesInLine = 0;
        size_t excessBytes = 0;
    };
    Waiting GetWaiting(const SystemAddress& sender);
    void Clear();

private:
    static constexpr size_t kFloodLevel = 16384;
    static constexpr size_t kShare = 32 << 10;
    static constexpr size_t kSharePerMS = 128;  ///< Since the application last asked: some 700 messages a second.
    static constexpr size_t kMaxShare = 8 << 20;

    /// The packets of one sender that wait, beside those in the head.
    struct Sender : Waiting {
        Deque<PacketPtr> excess;
    };
    using Senders = std::unordered_map<SystemAddress, Sender, SystemAddressHash, std::equal_to<>,
                                       HookAllocator<std::pair<const SystemAddress, Sender>>>;

    size_t GetShare() const;
    void BeginNextRound();

    // The two ends have a lock each and meet only when the head runs dry, so the threads seldom wait for each other.
    LazyMutex m_HeadMutex, m_TailMutex;
    Deque<PacketPtr> m_Head, m_Tail;
    Senders m_Senders;                ///< Under the tail's lock.
    std::atomic<size_t> m_Count = 0;  ///< So that polling an empty queue takes no lock.
    std::atomic<size_t> m_HeldBytes = 0;
    std::atomic<bool> m_IsShort = false;
    std::atomic<TimeMS> m_LastPop = GetTimeMS();  ///< Even if there was nothing.
};

/// A packet of one byte.
inline PacketPtr MakeNotice(MessageID id, const SystemAddress& about, const NetGUID& guid = {},
                            uint16_t localPort = 0) {
    return std::make_unique<Packet>(Payload(BytesOf(id)), about, guid, localPort);
}

}  // namespace vexil::net
