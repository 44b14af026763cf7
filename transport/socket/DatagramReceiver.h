#pragma once

#include <atomic>
#include <list>

#include "transport/socket/NetSocket.h"
#include "transport/system/Mailbox.h"
#include "transport/system/WakeEvent.h"

namespace vexil::net {

/// A thread for each socket, which does nothing but take datagrams off it and note when they came. That keeps the
/// system's buffer empty and the measured arrival rate true, however long the update thread is busy.
class DatagramReceiver {
public:
    explicit DatagramReceiver(WakeEvent& arrival) : m_Arrival(arrival) {}
    ~DatagramReceiver() { Stop(); }

    bool Listen(const SocketPtr& socket);
    /// Joins the threads and drops what they had received. Their sockets receive nothing afterwards.
    void Stop();

    template <class Handler>
    bool Drain(Handler handle) {
        return m_Received.Drain(handle);
    }

private:
    /// A flood beyond this is lost, as it would be in the socket's own buffer.
    static constexpr size_t kMaxWaitingDatagrams = 4096;
    static constexpr size_t kMaxBurst = 16;

    struct Listener {
        SocketPtr socket;
        Thread thread;
    };

    void RecvFromLoop(int descriptor);

    WakeEvent& m_Arrival;
    Mailbox<ReceivedDatagram> m_Received{kMaxWaitingDatagrams};
    std::list<Listener, HookAllocator<Listener>> m_Listeners;
    std::atomic<bool> m_IsStopping = false;
};

}  // namespace vexil::net
