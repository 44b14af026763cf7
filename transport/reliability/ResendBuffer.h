#pragma once

#include "transport/reliability/ConnectionStatistics.h"
#include "transport/reliability/OutgoingMessage.h"

namespace vexil::net {

/// The reliable messages that were sent and are not yet acknowledged. It numbers them.
class ResendBuffer {
public:
    /// Nothing new goes out while the message so many numbers before it is missing.
    static constexpr size_t kWindow = 2048;

    explicit ResendBuffer(Uint24 firstNumber) : m_First(firstNumber) {}

    bool IsEmpty() const { return m_Messages.empty(); }
    /// The first that is missing.
    const OutgoingMessage& Oldest() const { return *m_Messages.front(); }
    bool HasRoom() const { return m_Messages.size() < kWindow; }
    size_t GetHeldBytes() const { return CountOutgoingBytes(m_Count, m_PayloadBytes); }
    void Report(ConnectionStatistics& statistics) const;

    OutgoingMessage& Add(OutgoingMessagePtr message);
    /// Null when it has been acknowledged before.
    OutgoingMessagePtr Remove(Uint24 number);

    /// The datagram that carried the message is lost.
    void MarkLost(Uint24 number) { m_Lost.push_back(number); }
    /// The message to send again next, or null.
    OutgoingMessage* GetLost();
    void MarkResent() { m_Lost.pop_front(); }

private:
    OutgoingMessagePtr* Find(Uint24 number);

    Deque<OutgoingMessagePtr> m_Messages;  ///< By number, from the first that is missing; null once acknowledged.
    Uint24 m_First;
    Deque<Uint24> m_Lost;  ///< Some may have been acknowledged since.
    uint32_t m_Count = 0;
    size_t m_PayloadBytes = 0;
};

}  // namespace vexil::net
