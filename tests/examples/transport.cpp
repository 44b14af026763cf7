/*
 * Two peers in one process exchange a greeting. The client sends it once its request is accepted,
 * and the program ends when the server has printed it.
 */
#include <cstdio>

#include "transport/NetPeerFactory.h"

using namespace vexil::net;

constexpr uint8_t ID_GREETING = ID_FIRST_FREE;

int main() {
    const PeerPtr server = NetPeerFactory::CreatePeer();
    const PeerPtr client = NetPeerFactory::CreatePeer();
    server->SetIncomingConnectionLimit(8);
    if (!server->Start(8, {.host = "127.0.0.1"}) || !client->Start(1, {.host = "127.0.0.1"})) return 1;
    // `Start` was given no port, so the one actually bound is read from the server's socket, which
    // must be started by now.
    client->Connect("127.0.0.1", server->GetSocket()->boundAddress.port);

    for (;; NetSleep(5)) {  // A game would do this once a frame.
        while (const PacketPtr packet = client->Receive()) {
            if (packet->isUnconnected) continue;
            if (packet->data[0] != ID_REQUEST_ACCEPTED) return 1;
            BitStream message;
            message.WriteUInt8(ID_GREETING);
            message.WriteBytes(BytesOf("hello"));
            client->SendStream(message, {.reliability = ReliabilityKind::ReliableOrdered}, packet->systemAddress);
        }
        while (const PacketPtr packet = server->Receive()) {
            if (packet->isUnconnected || packet->data[0] != ID_GREETING) continue;
            // The first byte is the message's ID, and the text is what follows.
            const std::string text(packet->data.begin() + 1, packet->data.end());
            std::printf("The server heard: %s\n", text.c_str());
            return 0;
        }
    }
}
