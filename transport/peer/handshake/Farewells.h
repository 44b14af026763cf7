#pragma once

#include "transport/peer/state/PeerState.h"

namespace vexil::net {

/// The systems that have left lately. One whose last acknowledgement was lost sends its notice again, and would wait
/// for its time-out if nobody answered. Messages that had not arrived by then are not acknowledged.
class Farewells {
public:
    void Add(const RemoteSystemRecord& left);
    /// Acknowledges the datagram if it is from such a system.
    void Answer(PeerState& state, const NetSocket& socket, std::span<uint8_t> datagram, const SystemAddress& sender);

private:
    struct Entry {
        SystemAddress address;
        std::optional<ConnectionKey> key;
        Uint24 firstMissingMessage;
        TimeMS time;
    };

    Deque<Entry> m_Entries;  ///< The oldest first.
};

}  // namespace vexil::net
