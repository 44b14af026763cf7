/*
 * Remembers systems that have left and acknowledges datagrams they send again, provided their
 * reliable messages had arrived before. Add records the key and the first missing message, which
 * Answer needs once the record is gone.
 */
#include "transport/peer/handshake/Farewells.h"

namespace vexil::net {
namespace {

constexpr size_t kMaxEntries = 256;
constexpr TimeMS kLifetime = 10'000;

}  // namespace

void Farewells::Add(const RemoteSystemRecord& left) {
    // The oldest entry makes room. Entries stay in order of time, so Answer can expire them from
    // the front.
    if (m_Entries.size() == kMaxEntries) m_Entries.pop_front();
    m_Entries.push_back({left.address, left.key, left.Layer().GetFirstMissingMessage(), GetTimeMS()});
}

void Farewells::Answer(PeerState& state, const NetSocket& socket, std::span<uint8_t> datagram,
                       const SystemAddress& sender) {
    while (!m_Entries.empty() && HasElapsed(kLifetime, m_Entries.front().time, GetTimeMS())) m_Entries.pop_front();
    // An address may have several entries; searching from the back finds its latest departure.
    const auto entry = std::ranges::find(m_Entries.rbegin(), m_Entries.rend(), sender, &Entry::address);
    if (entry == m_Entries.rend()) return;
    // The system may have come back since, and been dropped without a word.
    const RemoteSystemRecord* latest =
        state.remoteSystems.FindRemoteByAddress(sender, RemoteSystemTable::Include::AlsoClosed);
    if (latest && latest->connectionTime > entry->time) return;

    DatagramCipher cipher;
    if (entry->key) cipher.SetKey(*entry->key);
    const std::optional<ByteSpan> plain = entry->key ? cipher.Decrypt(datagram) : datagram;
    // A failed decryption becomes an empty span, which ends at the header check below.
    BitStream body(plain.value_or(ByteSpan()));
    DatagramHeader header;
    if (!header.Read(body) || !header.isValid || header.isAck || header.isNak) return;

    while (const std::optional<InternalPacket> message = CreateInternalPacketFromBitStream(body)) {
        // If message 40 is the first missing, 39 is known but a reliable 40 stops the answer,
        // since acknowledging it would claim a delivery that never happened.
        const bool isKnown = entry->firstMissingMessage.IsNewerThan(message->messageNumber);
        if (IsReliable(message->reliability) && !isKnown) return;
    }

    DS_RangeList arrived;
    arrived.Insert(header.datagramNumber);
    BitStream answer;
    // Echoes the datagram's own source time beside its number.
    DatagramHeader{.isAck = true, .sourceTime = header.sourceTime}.Write(answer);
    arrived.Serialize(answer, RemoteSystemRecord::kDefaultMTU * 8, /*removeWritten=*/true);

    Vector<uint8_t> enciphered;
    if (entry->key) cipher.Encrypt(answer.Bytes(), enciphered, state.cipherRandom);
    socket.SendTo(entry->key ? ByteSpan(enciphered) : answer.Bytes(), sender);
}

}  // namespace vexil::net
