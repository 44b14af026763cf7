#pragma once

#include "transport/NetPeerInterface.h"

namespace vexil::net {

struct NetPeerFactory {
    /// Null does nothing. A running peer is stopped without notice.
    static void DestroyPeer(NetPeerInterface* peer);

    struct Deleter {
        void operator()(NetPeerInterface* peer) const { DestroyPeer(peer); }
    };

    /// A peer that has no socket and no thread until it is started. Null when there is no memory.
    static std::unique_ptr<NetPeerInterface, Deleter> CreatePeer();
};

using PeerPtr = std::unique_ptr<NetPeerInterface, NetPeerFactory::Deleter>;

}  // namespace vexil::net
