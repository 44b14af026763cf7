#include "transport/socket/DatagramReceiver.h"

namespace vexil::net {

bool DatagramReceiver::Listen(const SocketPtr& socket) {
    Listener& listener = m_Listeners.emplace_back();
    listener.socket = socket;
    return NetThreadCreate(listener.thread, [this, descriptor = socket->descriptor] { RecvFromLoop(descriptor); });
}

void DatagramReceiver::Stop() {
    m_IsStopping = true;
    for (Listener& listener : m_Listeners) {
        SocketLayer::InterruptReceiving(listener.socket->descriptor);
        listener.thread.WaitForExit();
    }
    m_Listeners.clear();
    m_Received.Clear();
    m_IsStopping = false;
}

void DatagramReceiver::RecvFromLoop(int descriptor) {
    while (!m_IsStopping) {
        ReceivedDatagram datagram;
        if (!SocketLayer::RecvFrom(descriptor, datagram)) continue;
        m_Received.Post(std::move(datagram));
        m_Arrival.Signal();
    }
}

}  // namespace vexil::net
