#pragma once

#include "transport/reliability/ConnectionStatistics.h"
#include "transport/reliability/OutgoingMessage.h"

namespace vexil::net {

/// The reliable messages that were sent and are not yet acknowledged. It numbers them, and holds each in the slot of
/// its number, so nothing new goes out while the message 512 before it is missing.
class ResendBuffer {
public:
    static constexpr size_t kSlotCount = 512;

    explicit ResendBuffer(Uint24 firstNumber) : m_NextNumber(firstNumber) {}

    bool IsEmpty() const { return m_Count == 0; }
    bool HasRoom() const { return !m_Slots[SlotOf(m_NextNumber)]; }
    /// With headers.
    size_t GetUnacknowledgedBytes() const { return m_WireBytes; }
    void Report(ConnectionStatistics& statistics) const;

    OutgoingMessage& Add(OutgoingMessagePtr message);
    /// Null unless the slot holds that very number: a late ACK must not free a newer message.
    OutgoingMessage* Find(Uint24 number) const;
    OutgoingMessagePtr Remove(Uint24 number);

    /// The message that was last sent longest ago, or null.
    OutgoingMessage* GetOldest() const { return IsEmpty() ? nullptr : Find(m_SendOrder.front()); }
    void MarkOldestAsResent();

private:
    static size_t SlotOf(Uint24 number) { return number.Value() % kSlotCount; }
    void SkipAcknowledged();

    std::array<OutgoingMessagePtr, kSlotCount> m_Slots;
    Deque<Uint24> m_SendOrder;  ///< Acknowledged numbers stay in it until they reach the front.
    Uint24 m_NextNumber;
    uint32_t m_Count = 0;
    size_t m_PayloadBytes = 0;
    size_t m_WireBytes = 0;
};

}  // namespace vexil::net
