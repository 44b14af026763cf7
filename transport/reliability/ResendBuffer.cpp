/*
 * Keeps sent messages in a deque where a message's number is m_First plus its position, so that
 * finding one takes no search.
 */
#include "transport/reliability/ResendBuffer.h"

namespace vexil::net {

void ResendBuffer::Report(ConnectionStatistics& statistics) const {
    statistics.messagesInResendBuffer = m_Count;
    statistics.bytesInResendBuffer = m_PayloadBytes;
}

OutgoingMessage& ResendBuffer::Add(OutgoingMessagePtr message) {
    // Slots emptied by Remove still count here, so later numbers stay in step with their
    // positions.
    message->messageNumber = m_First + static_cast<uint32_t>(m_Messages.size());
    ++m_Count;
    m_PayloadBytes += message->GetPayloadBytes();
    return *m_Messages.emplace_back(std::move(message));
}

OutgoingMessagePtr* ResendBuffer::Find(Uint24 number) {
    const uint32_t index = number.StepsFrom(m_First);
    return index < m_Messages.size() && m_Messages[index] ? &m_Messages[index] : nullptr;
}

OutgoingMessagePtr ResendBuffer::Remove(Uint24 number) {
    OutgoingMessagePtr* found = Find(number);
    if (!found) return nullptr;

    OutgoingMessagePtr message = std::move(*found);
    --m_Count;
    m_PayloadBytes -= message->GetPayloadBytes();
    // With 10, 11 and 12 held, removing 11 leaves a null slot. Removing 10 then pops both, and
    // m_First becomes 12.
    for (; !m_Messages.empty() && !m_Messages.front(); m_First++) m_Messages.pop_front();
    return message;
}

OutgoingMessage* ResendBuffer::GetLost() {
    while (!m_Lost.empty()) {
        // The number stays in m_Lost until MarkResent, so asking again gives the same message.
        if (const OutgoingMessagePtr* message = Find(m_Lost.front())) return message->get();
        m_Lost.pop_front();
    }
    return nullptr;
}

}  // namespace vexil::net
