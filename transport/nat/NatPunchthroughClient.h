#pragma once

#include <array>

#include "transport/PluginInterface2.h"
#include "transport/system/Containers.h"

namespace vexil::net {

struct PunchthroughSettings {
    TimeMS timeBetweenInternalProbes = 15;
    TimeMS timeBetweenExternalProbes = 50;
    int probesPerInternalAddress = 2;
    int probesPerExternalPort = 8;
    int waitBetweenPhases = 30;  ///< In ms; 0 or less for none.
    int externalPortsToTry = 2;  ///< Many routers hand out ports in sequence, so the next one is worth a try.
    TimeMS pauseAfterExternalPort = 100;
    TimeMS pauseBeforeFailure = 100;
    int internalAddressesToTry = 5;
    bool retryOnFailure = false;
};

class NatPunchthroughLogger {
public:
    virtual ~NatPunchthroughLogger() = default;
    virtual void WriteLine(const char* text) = 0;
};

/// Opens a direct path between two peers behind NAT routers. Both are connected to a facilitator, which tells each the
/// other's addresses and a moment to begin. Each then probes the other, which opens its own router, until a probe has
/// got through both ways.
///
/// The outcome comes as a packet with the target's address and GUID: ID_NAT_PUNCHTHROUGH_SUCCESS, after which the
/// application connects to that address, or ID_NAT_PUNCHTHROUGH_FAILURE, or one of the facilitator's refusals.
/// There is one attempt at a time, and everything runs inside the peer's Receive.
class NatPunchthroughClient : public PluginInterface2 {
public:
    ~NatPunchthroughClient() override { Detach(); }

    /// Asks the facilitator for a path to `target`. False without a connection to the former, or with one to the
    /// latter.
    bool OpenNAT(const NetGUID& target, const SystemAddress& facilitator);
    /// Names the one system whose orders are obeyed. OpenNAT does so too, but a peer that only waits to be reached must
    /// call this: orders aim probes at any address.
    void SetFacilitator(const SystemAddress& facilitator) { m_TrustedFacilitator = facilitator; }

    PunchthroughSettings& GetSettings() { return m_Settings; }
    /// Null for none.
    void SetLogger(NatPunchthroughLogger* logger) { m_Logger = logger; }

    void OnAttach() override { Reset(); }
    void OnDetach() override { Reset(); }
    void OnShutdown() override { Reset(); }
    void Update() override;
    ReceiveResult OnReceive(PacketPtr& packet) override;
    void OnNewConnection(const SystemAddress& address, const NetGUID&, bool) override;
    void OnClosedConnection(const SystemAddress& address, const NetGUID&, ClosedReason) override;

private:
    /// The first byte of a probe's payload.
    enum ProbeKind : uint8_t {
        ID_NAT_ESTABLISH_UNIDIRECTIONAL = 0,
        ID_NAT_ESTABLISH_BIDIRECTIONAL = 1,  ///< "Yours got through to me."
    };

    enum class State { ProbingInternal = 0, BetweenPhases = 1, ProbingExternal = 2, Failing = 4, Confirming = 5 };

    struct PunchthroughAttempt {
        bool IsRunning() const { return nextActionTime != 0; }

        TimeMS nextActionTime = 0;
        SystemAddress targetAddress;  ///< As the facilitator sees it, until a probe tells us better.
        SystemAddress facilitatorAddress;
        std::array<SystemAddress, kMaxLocalAddresses> internalAddresses;
        NetGUID targetGuid;
        bool isRequester = false;
        int index = 0;  ///< Of the internal address, or the offset from the external port.
        int count = 0;  ///< Probes at this index; while confirming, probes in all.
        int bidirectionalLimit = 0;
        uint16_t id = 0;
        State state = State::ProbingInternal;
    };

    void Reset();

    void ProbeInternalAddress();
    void BeginExternalPhase();
    void ProbeExternalPort();
    void Confirm();
    void BeginFailing();
    void OnAttemptFailed();

    ReceiveResult OnProbe(const Packet& packet);
    void OnUnidirectionalProbe(const SystemAddress& sender);
    void OnBidirectionalProbe(const SystemAddress& sender);
    ReceiveResult OnFacilitatorMessage(uint8_t id, const Packet& packet);
    void OnBeginAtTime(BitStream& message);
    void OnRecentPortQuery(BitStream& message, const SystemAddress& sender);
    ReceiveResult OnRefusal(uint8_t id, BitStream& message);

    void SendEstablish(const SystemAddress& address, ProbeKind kind);
    void SendPunchthroughRequest(const NetGUID& target, const SystemAddress& facilitator);
    void SendReadyForNext();
    void PushSuccess() { PushResult(ID_NAT_PUNCHTHROUGH_SUCCESS); }
    void PushFailure() { PushResult(ID_NAT_PUNCHTHROUGH_FAILURE); }
    void PushResult(MessageID id);
    bool RemoveFromFailedList(const NetGUID& guid) { return std::erase(m_FailedOnce, guid) != 0; }

    /// `format` takes the GUID and, if it likes, `detail`.
    void Log(const char* format, const NetGUID& guid, const std::string& detail = {}) const;
    /// With the target's GUID and address.
    void Log(const char* format) const;

    uint16_t m_MostRecentExternalPort = 0;
    PunchthroughAttempt m_Attempt;
    PunchthroughSettings m_Settings;
    NatPunchthroughLogger* m_Logger = nullptr;
    Vector<NetGUID> m_FailedOnce;  ///< Targets that are being tried a second time.
    SystemAddress m_TrustedFacilitator;
};

}  // namespace vexil::net
