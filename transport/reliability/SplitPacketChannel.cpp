/*
 * Collects the parts of a split message by index, whatever order they come in, and joins them once
 * the caller sees that all are there.
 */
#include "transport/reliability/SplitPacketChannel.h"

#include "transport/wire/MessageIdentifiers.h"

namespace vexil::net {

SplitPacketChannel::SplitPacketChannel(const InternalPacket& firstSeen) : m_Header(firstSeen) {
    // The first part seen lends just its header. Its data counts as arrived when it is passed to
    // InsertSplitPart like any other.
    m_Header.data = {};
}

bool SplitPacketChannel::InsertSplitPart(const InternalPacket& part) {
    if (part.splitPacketCount != m_Header.splitPacketCount) return false;
    if (!m_Parts.try_emplace(part.splitPacketIndex, part.data).second) return false;
    // Reached by new parts alone, so a duplicate adds nothing to the held bytes.
    m_HeldBytes += HeldBytes(part.GetPayloadBytes());
    return true;
}

Payload SplitPacketChannel::MakeProgressMessage() const {
    const auto first = m_Parts.find(0u);
    if (first == m_Parts.end()) return {};
    return Payload::Join({BytesOf(ID_SPLIT_PROGRESS), BytesOf(static_cast<uint32_t>(m_Parts.size())),
                          BytesOf(m_Header.splitPacketCount), BytesOf(static_cast<uint32_t>(first->second.size())),
                          first->second});
}

Payload SplitPacketChannel::AssembleSplitParts() const {
    // The first part sets the length for all, so there must be at least one. With 1000 bytes, each
    // part but the last must have exactly 8000 bits, and the last may have fewer, such as 4004.
    const size_t stride = m_Parts.begin()->second.size() * 8;
    size_t totalBits = 0;
    for (const auto& [index, part] : m_Parts) {
        const bool isLast = index + 1 == m_Header.splitPacketCount;
        if (isLast ? part.Bits().bits > stride : part.Bits().bits != stride) return {};
        totalBits += part.Bits().bits;
    }

    Payload whole(totalBits);
    if (uint8_t* at = whole.data()) {
        // Copying whole bytes works because the parts before the last end on a byte boundary.
        for (const auto& [index, part] : m_Parts) at = std::ranges::copy(part, at).out;
    }
    return whole;
}

}  // namespace vexil::net
