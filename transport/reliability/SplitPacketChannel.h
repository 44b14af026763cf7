#pragma once

#include "transport/reliability/InternalPacket.h"
#include "transport/system/Containers.h"

namespace vexil::net {

/// What it costs to keep a message or a part: a block for its bytes, and another for our own record of it.
inline size_t HeldBytes(size_t payloadBytes) {
    return CountBlockBytes(payloadBytes) + CountBlockBytes(64);
}

/// The parts of one split message that have arrived. It grows with them, whatever count they claim.
class SplitPacketChannel {
public:
    explicit SplitPacketChannel(const InternalPacket& firstSeen);

    /// The header of the whole message, without data.
    const InternalPacket& GetHeader() const { return m_Header; }
    size_t CountParts() const { return m_Parts.size(); }
    bool IsComplete() const { return m_Parts.size() == m_Header.splitPacketCount; }
    size_t GetHeldBytes() const { return m_HeldBytes; }

    /// Refuses a part that is already here, or that disagrees about the number of parts.
    bool InsertSplitPart(const InternalPacket& part);
    /// ID_SPLIT_PROGRESS; empty until the first part is here.
    Payload MakeProgressMessage() const;
    /// The message, once complete. Empty unless the parts are what cutting one into equal lengths gives.
    Payload AssembleSplitParts() const;

private:
    InternalPacket m_Header;
    Map<uint32_t, Payload> m_Parts;
    size_t m_HeldBytes = CountBlockBytes(128);
};

}  // namespace vexil::net
