/*
 * Plays a peer by hand, byte by byte, against a real one on the test network. Send functions put
 * datagrams on the link and run the clock; Take functions collect what has come back. Connect goes
 * through the whole handshake, and the datagram number counts on from there.
 */
#include "tests/transport/support/RawPeer.h"

namespace vexil::net {

Bytes AddressBytes(const SystemAddress& address) {
    return LittleEndian(~address.ip, 4) + BigEndian(address.port, 2);
}

RawPeer::RawPeer(TestNetwork& network, TestPeer& other, uint8_t host, uint16_t port)
    : address{10 | uint32_t{host} << 24, port},
      guid(Hex("7E 57 00 00 00") + Bytes{host} + BigEndian(port, 2)),
      m_Network(network),
      m_Other(other) {}

void RawPeer::SendDatagram(const Bytes& datagram) {
    m_Network.link.Send({address, m_Other.Address(), datagram});
    m_Network.clock.Run(3);
}

void RawPeer::SendFramed(const Bytes& messages) {
    // The header is 1 + 8 + 3 = 12 bytes, the same length that TakeMessages skips.
    SendDatagram(Hex("80") + Bytes(8) + LittleEndian(m_NextDatagram++, 3) + messages);
}

std::vector<Bytes> RawPeer::TakeDatagrams() {
    std::vector<Bytes> datagrams;
    while (std::optional<Datagram> datagram = m_Network.link.Take(address)) datagrams.push_back(datagram->bytes);
    return datagrams;
}

std::vector<Bytes> RawPeer::TakeMessages() {
    constexpr size_t kHeaderBytesOfKind[] = {3, 7, 6, 10, 10};
    std::vector<Bytes> messages;
    for (const Bytes& datagram : TakeDatagrams()) {
        // Only datagrams whose top three bits are 100 carry messages; acknowledgements, which
        // begin with C0, are passed over.
        if ((datagram[0] & 0xE0) != 0x80) continue;
        const ByteSpan time = ByteSpan(datagram).subspan(1, 8), number = ByteSpan(datagram).subspan(9, 3);
        const Bytes ack = Hex("C0") + ToBytes(time) + Hex("00 01 01") + ToBytes(number);
        m_Network.link.Send({address, m_Other.Address(), ack});

        for (ByteSpan rest = ByteSpan(datagram).subspan(12); !rest.empty();) {
            // The top three bits of a message pick its header size and must be 0 to 4. The length
            // is in bits, high byte first: 00 48 is 72 bits, so 9 bytes. A message that begins
            // with 0 goes to lastPing and not into the result.
            const size_t header = kHeaderBytesOfKind[rest[0] >> 5], length = BitsToBytes(rest[1] << 8 | rest[2]);
            (rest[header] == 0 ? lastPing : messages.emplace_back()) = ToBytes(rest.subspan(header, length));
            rest = rest.subspan(header + length);
        }
    }
    return messages;
}

Bytes RawPeer::MakeOpenRequest(size_t length, uint8_t version) const {
    Bytes request = Bytes{9, version} + guid + kMarker + AddressBytes(m_Other.Address());
    // Pads with zeros, or cuts, to exactly the length asked for.
    request.resize(length);
    return request;
}

Bytes RawPeer::MakeRequest(std::string_view password) const {
    return Bytes{4} + kMarker + guid + ToBytes(BytesOf(password));
}

Bytes RawPeer::MakeConfirmation(const SystemAddress& seen) const {
    Bytes confirmation = Bytes{17} + AddressBytes(seen) + AddressBytes(address);
    for (int i = 1; i < 10; ++i) confirmation = confirmation + Hex("00 00 00 00 FF FF");
    return confirmation;
}

void RawPeer::Open() {
    SendDatagram(MakeOpenRequest());
    TakeDatagrams();
}

void RawPeer::Connect() {
    Open();
    Send(MakeRequest());
    // The messages are dropped, but taking them also acknowledges them.
    TakeMessages();
    Send(MakeConfirmation());
    TakeMessages();
    // Leaves the test with only what the other peer receives after the handshake.
    m_Other.received.clear();
}

}  // namespace vexil::net
