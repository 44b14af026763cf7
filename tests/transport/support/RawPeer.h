#pragma once

#include "tests/transport/support/TestNetwork.h"

namespace vexil::net {

inline const Bytes kMarker = Hex("00 FF FF 00 FE FE FE FE FD FD FD FD 12 34 56 78");

Bytes AddressBytes(const SystemAddress& address);

/// A system that speaks the protocol byte by byte, with none of the library's code, and is as honest as a test likes.
/// Each call that sends also lets a few milliseconds pass, so that the other side has answered.
class RawPeer {
public:
    /// At 10.0.0.`host`, talking to `other`.
    RawPeer(TestNetwork& network, TestPeer& other, uint8_t host = 1, uint16_t port = 1000);

    void SendDatagram(const Bytes& datagram);
    /// In a data datagram of its own, with the header given.
    void SendFramed(const Bytes& messages);
    /// As an unreliable message.
    void Send(const Bytes& message) { SendFramed(Hex("00") + BigEndian(message.size() * 8, 2) + message); }

    std::vector<Bytes> TakeDatagrams();
    /// The payloads in the data datagrams that have come, each of which is acknowledged. Pings go to `lastPing`.
    std::vector<Bytes> TakeMessages();

    // The handshake, from the requester's side.
    Bytes MakeOpenRequest(size_t length = 548, uint8_t version = 11) const;
    Bytes MakeRequest(std::string_view password = "") const;
    /// `seen` is where it claims to see the other side.
    Bytes MakeConfirmation(const SystemAddress& seen) const;
    Bytes MakeConfirmation() const { return MakeConfirmation(m_Other.Address()); }
    /// The first stage, and then all of it.
    void Open();
    void Connect();

    const SystemAddress address;
    const Bytes guid;
    Bytes lastPing;

private:
    TestNetwork& m_Network;
    TestPeer& m_Other;
    uint32_t m_NextDatagram = 0;
};

}  // namespace vexil::net
