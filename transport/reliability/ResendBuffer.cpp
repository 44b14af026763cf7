#include "transport/reliability/ResendBuffer.h"

namespace vexil::net {

void ResendBuffer::Report(ConnectionStatistics& statistics) const {
    statistics.messagesInResendBuffer = m_Count;
    statistics.bytesInResendBuffer = m_PayloadBytes;
}

OutgoingMessage& ResendBuffer::Add(OutgoingMessagePtr message) {
    const Uint24 number = m_NextNumber++;
    message->messageNumber = number;
    m_SendOrder.push_back(number);
    ++m_Count;
    m_PayloadBytes += message->GetPayloadBytes();
    m_WireBytes += message->GetWireBytes();
    return *(m_Slots[SlotOf(number)] = std::move(message));
}

OutgoingMessage* ResendBuffer::Find(Uint24 number) const {
    OutgoingMessage* message = m_Slots[SlotOf(number)].get();
    return message && message->messageNumber == number ? message : nullptr;
}

OutgoingMessagePtr ResendBuffer::Remove(Uint24 number) {
    if (!Find(number)) return nullptr;

    OutgoingMessagePtr message = std::move(m_Slots[SlotOf(number)]);
    --m_Count;
    m_PayloadBytes -= message->GetPayloadBytes();
    m_WireBytes -= message->GetWireBytes();
    SkipAcknowledged();
    return message;
}

void ResendBuffer::MarkOldestAsResent() {
    m_SendOrder.push_back(m_SendOrder.front());
    m_SendOrder.pop_front();
    SkipAcknowledged();
}

void ResendBuffer::SkipAcknowledged() {
    while (!m_SendOrder.empty() && !Find(m_SendOrder.front())) m_SendOrder.pop_front();
}

}  // namespace vexil::net
