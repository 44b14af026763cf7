#pragma once

#include "engine/network/ping/LocalAddresses.h"
#include "engine/network/servers/HostData.h"
#include "engine/network/servers/OutsideServer.h"
#include "engine/object/ManagerTable.h"
#include "transport/NetPeerFactory.h"

namespace vexil {

/// The argument of "OnMasterServerEvent".
enum MasterServerEvent : int {
    kRegistrationFailedGameType = 0,
    kRegistrationFailedGameName = 1,
    kRegistrationFailedNoServer = 2,
    kRegistrationSucceeded = 3,
    kHostListReceived = 4,  ///< Once for each host.
};

struct MasterServerSettings {
    OutsideServer server{"master-server.invalid", 23466};
    int updateRate = 10;           ///< The least seconds between automatic updates of the registration; 0 for none.
    bool dedicatedServer = false;  ///< The server does not count itself as a player.
    int (*listAddresses)(LocalAddressList&) = GetLocalIPv4Addresses;
};

/// Publishes a server on the master server, and asks for the servers that others have published.
///
/// The master server keeps a table for each game type and a row for each host. A registration travels over the network
/// manager's peer, so that it comes from the address that players are to reach. Queries have a peer of their own, which
/// runs only for a while after each.
class MasterServerInterface final : public GlobalGameManager {
    VEXIL_CLASS(MasterServerInterface, GlobalGameManager)

public:
    void NetworkUpdate() override { ProcessNetwork(); }
    void NotifyQuit() override { OnQuit(); }
    void ProcessNetwork();
    void OnQuit();

    MasterServerSettings& GetSettings() { return m_Settings; }
    const SystemAddress& GetAddress() const { return m_Settings.server.address; }
    void ResolveMasterServerAddress();

    // Registration.

    /// Does nothing while one is under way, or within two seconds of the last.
    void RegisterHost(const std::string& gameType, const std::string& gameName, const std::string& comment);
    /// Sends the row again if it has changed. Without a connection, makes one and registers anew.
    void SendHostUpdate();
    void UnregisterHost();
    /// The connection for the registration is gone, or was never made.
    void ClearPending();

    // Queries.

    /// The hosts arrive with "OnMasterServerEvent".
    void QueryHostList(const std::string& gameType);
    const std::vector<HostData>& GetHostList() const { return m_HostList; }
    bool IsQueryPeerRunning() const { return m_QueryPeer->IsRunning(); }
    void ShutdownQueryPeer();

    // For the network manager.

    /// An answer to a registration, or the news that its connection stands.
    void HandlePacket(const net::Packet& packet);
    /// Follows an ID_LOCATION_CHANGE, and takes the facilitator along. False if it is cut short.
    bool Relocate(BitStream& fields);

private:
    /// All that is forgotten when the host is unregistered.
    struct Registration {
        std::string gameType;
        std::string gameName;
        std::string comment;
        std::optional<uint32_t> rowID;
        bool isPending = false;        ///< It waits for its connection.
        bool isUpdatePending = false;  ///< So does an update.
        bool isSent = false;
    };

    bool EnsureConnected();
    void ConnectToMasterServer();
    /// Whether the row has changed.
    bool BuildHostRow();
    void SendRegistration();
    void SendHostRow(std::optional<uint32_t> rowID);
    void RemoveHostRow();
    bool WasUpdatedWithin(int64_t seconds) const;

    bool StartQueryConnection();
    void StopQueryPeer(net::TimeMS goodbye);
    void HandleQueryPacket(const net::Packet& packet);
    /// What the master server may say on either connection.
    void HandleAnswer(IncomingMessage& message, const SystemAddress& sender);
    void ReadHostList(net::ByteSpan bytes);

    MasterServerSettings m_Settings;

    net::LightweightDatabaseClient m_RegisterClient;  ///< A plug-in of the network manager's peer.
    Registration m_Registration;
    HostData m_HostRow;  ///< As it was last sent.
    std::optional<int64_t> m_LastUpdateTime;
    std::optional<int64_t> m_LastCheckTime;  ///< When the automatic update last looked for a change.

    net::PeerPtr m_QueryPeer = net::NetPeerFactory::CreatePeer();
    net::LightweightDatabaseClient m_QueryClient;
    std::string m_QueriedGameType;
    bool m_IsQueryPending = false;  ///< It waits for its connection.
    int64_t m_LastQueryTime = 0;
    std::vector<HostData> m_HostList;
};

/// Null in a player without one.
inline MasterServerInterface* FindMasterServerInterface() {
    return static_cast<MasterServerInterface*>(GetManagerFromContext(kMasterServerInterfaceIndex));
}

}  // namespace vexil
