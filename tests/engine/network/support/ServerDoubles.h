#pragma once

#include <map>

#include "transport/NetPeerInterface.h"
#include "transport/table/LightweightDatabaseClient.h"

// The least that the outside servers must do. Each answers over a peer that the test runs, and whose packets it passes
// to `OnPacket`. The facilitator's double is among the transport's.

namespace vexil {

class MasterServerDouble {
public:
    struct Request {
        uint8_t id = 0;
        net::LightweightDatabaseClient::Version version{};
        std::string table;
        uint8_t updateMode = 0;
        std::optional<uint32_t> rowID;
        std::vector<net::CellUpdate> cells;
    };

    static constexpr uint32_t kFirstRowID = 70;

    explicit MasterServerDouble(net::NetPeerInterface& peer) : m_Peer(peer) {}
    void OnPacket(const net::Packet& packet);

    std::vector<Request> requests;
    std::map<std::string, net::DS_Table> tables;
    /// With these, the master server's and the facilitator's, it answers every request by saying that it has moved.
    std::optional<std::pair<net::SystemAddress, net::SystemAddress>> movedTo;

private:
    uint32_t StoreRow(const Request& request, const net::NetGUID& host);

    net::NetPeerInterface& m_Peer;
    uint32_t m_NextRowID = kFirstRowID;
};

/// Relays between any number of clients and the one server that has registered.
class ProxyDouble {
public:
    explicit ProxyDouble(net::NetPeerInterface& peer) : m_Peer(peer) {}
    void OnPacket(const net::Packet& packet);

    uint16_t relayPort = 4000;  ///< What it tells the server.

private:
    void PassToServer(const net::SystemAddress& client, net::ByteSpan message);

    net::NetPeerInterface& m_Peer;
    net::SystemAddress m_Server;
};

class TesterDouble {
public:
    explicit TesterDouble(net::NetPeerInterface& peer) : m_Peer(peer) {}
    void OnPacket(const net::Packet& packet);

    uint8_t natType = 1;
    bool connectsBack = true;

private:
    net::NetPeerInterface& m_Peer;
};

}  // namespace vexil
