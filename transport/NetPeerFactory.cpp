#include "transport/NetPeerFactory.h"

#include "transport/peer/NetPeer.h"

namespace vexil::net {

PeerPtr NetPeerFactory::CreatePeer() {
    void* block = TryAllocate(sizeof(NetPeer));
    return PeerPtr(block ? new (block) NetPeer : nullptr);
}

void NetPeerFactory::DestroyPeer(NetPeerInterface* peer) {
    if (!peer) return;
    void* block = dynamic_cast<void*>(peer);
    peer->~NetPeerInterface();
    Free(block);
}

}  // namespace vexil::net
