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
    ReceivedDatagram datagram;
    while (!m_IsStopping) {
        // A burst is handed over together, so that it costs one pass and one acknowledgement.
        size_t count = 0;
        for (; count < kMaxBurst && SocketLayer::RecvFrom(descriptor, datagram, /*mayWait=*/count == 0); ++count) {
            m_Received.Post(datagram);
        }
        if (count > 0) m_Arrival.Signal();
    }
}

}  // namespace vexil::net
