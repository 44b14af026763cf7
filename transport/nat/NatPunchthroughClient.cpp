#include "transport/nat/NatPunchthroughClient.h"

#include "transport/NetPeerInterface.h"
#include "transport/text/SharedString.h"

namespace vexil::net {
namespace {

constexpr Delivery kToFacilitator{SendPriority::High, ReliabilityKind::ReliableOrdered, 0};

bool IsFacilitatorMessage(uint8_t id) {
    return id >= ID_NAT_BEGIN_AT_TIME && id <= ID_NAT_ALREADY_IN_PROGRESS && id != ID_NAT_READY_FOR_NEXT;
}

const char* NameOfRefusal(uint8_t id) {
    switch (id) {
        case ID_NAT_TARGET_NOT_CONNECTED: return "ID_NAT_TARGET_NOT_CONNECTED";
        case ID_NAT_TARGET_UNRESPONSIVE: return "ID_NAT_TARGET_UNRESPONSIVE";
        default: return "ID_NAT_CONNECTION_TO_TARGET_LOST";
    }
}

}  // namespace

bool NatPunchthroughClient::OpenNAT(const NetGUID& target, const SystemAddress& facilitator) {
    const NetPeerInterface* peer = GetPeer();
    if (!peer || !peer->IsConnected(facilitator)) return false;
    if (peer->IsConnected(peer->GetAddressFromGUID(target), true, true)) return false;

    SetFacilitator(facilitator);
    SendPunchthroughRequest(target, facilitator);
    return true;
}

void NatPunchthroughClient::Reset() {
    SendReadyForNext();
    m_FailedOnce.clear();
}

// Each step is timed from when the one before was due, so that both sides keep to the same schedule.
void NatPunchthroughClient::Update() {
    if (!m_Attempt.IsRunning() || GetTimeMS() <= m_Attempt.nextActionTime) return;
    switch (m_Attempt.state) {
        case State::ProbingInternal: return ProbeInternalAddress();
        case State::BetweenPhases: return BeginExternalPhase();
        case State::ProbingExternal: return ProbeExternalPort();
        case State::Confirming: return Confirm();
        case State::Failing: return OnAttemptFailed();
    }
}

// The two may be behind the same router, which need not send their probes back in.
void NatPunchthroughClient::ProbeInternalAddress() {
    SendEstablish(m_Attempt.internalAddresses[m_Attempt.index], ID_NAT_ESTABLISH_UNIDIRECTIONAL);
    if (++m_Attempt.count >= m_Settings.probesPerInternalAddress) {
        m_Attempt.count = 0;
        ++m_Attempt.index;
    }

    if (m_Attempt.index < std::min<int>(m_Settings.internalAddressesToTry, kMaxLocalAddresses)) {
        m_Attempt.nextActionTime += m_Settings.timeBetweenInternalProbes;
    } else if (m_Settings.waitBetweenPhases > 0) {
        m_Attempt.state = State::BetweenPhases;
        m_Attempt.nextActionTime += m_Settings.waitBetweenPhases;
    } else {
        BeginExternalPhase();
    }
}

void NatPunchthroughClient::BeginExternalPhase() {
    m_Attempt.state = State::ProbingExternal;
    m_Attempt.index = 0;
    ProbeExternalPort();
}

void NatPunchthroughClient::ProbeExternalPort() {
    SystemAddress address = m_Attempt.targetAddress;
    if (address.IsAssigned()) address.port = static_cast<uint16_t>(address.port + m_Attempt.index);
    SendEstablish(address, ID_NAT_ESTABLISH_UNIDIRECTIONAL);

    if (++m_Attempt.count < m_Settings.probesPerExternalPort) {
        m_Attempt.nextActionTime += m_Settings.timeBetweenExternalProbes;
    } else {
        m_Attempt.count = 0;
        ++m_Attempt.index;
        m_Attempt.nextActionTime += m_Settings.pauseAfterExternalPort;
    }
    if (m_Attempt.index >= m_Settings.externalPortsToTry) BeginFailing();
}

void NatPunchthroughClient::Confirm() {
    SendEstablish(m_Attempt.targetAddress, ID_NAT_ESTABLISH_BIDIRECTIONAL);
    if (++m_Attempt.count >= m_Attempt.bidirectionalLimit) {
        Log("Likely unidirectional punchthrough failure to guid %s, system address %s.");
        return BeginFailing();
    }
    const bool endsRound = m_Attempt.count % std::max(m_Settings.probesPerExternalPort, 1) == 0;
    m_Attempt.nextActionTime += endsRound ? m_Settings.pauseAfterExternalPort : m_Settings.timeBetweenExternalProbes;
}

void NatPunchthroughClient::BeginFailing() {
    m_Attempt.state = State::Failing;
    m_Attempt.nextActionTime += m_Settings.pauseBeforeFailure;
}

void NatPunchthroughClient::OnAttemptFailed() {
    if (!m_Settings.retryOnFailure) {
        Log("Failed punchthrough once. Returning failure to guid %s, system address %s to user.");
    } else if (RemoveFromFailedList(m_Attempt.targetGuid)) {
        Log("Failed punchthrough twice. Returning failure to guid %s, system address %s to user.");
    } else if (!GetPeer()->IsConnected(m_Attempt.facilitatorAddress)) {
        Log("Not connected to facilitator, so cannot retry punchthrough after first failure. Returning failure onj "
            "guid "
            "%s, system address %s to user.");
    } else {
        Log("First punchthrough failure on guid %s, system address %s. Reattempting.");
        m_FailedOnce.push_back(m_Attempt.targetGuid);
        SendReadyForNext();
        if (m_Attempt.isRequester) SendPunchthroughRequest(m_Attempt.targetGuid, m_Attempt.facilitatorAddress);
        return;
    }
    PushFailure();
    SendReadyForNext();
}

ReceiveResult NatPunchthroughClient::OnReceive(PacketPtr& packet) {
    if (packet->isUnconnected) {
        return packet->data[0] == ID_OUT_OF_BAND_MESSAGE ? OnProbe(*packet) : ReceiveResult::Continue;
    }
    const uint8_t id = GetMessageID(packet->data);
    if (!IsFacilitatorMessage(id)) return ReceiveResult::Continue;

    // The application must not act on another system's orders either.
    const bool isStamped = packet->data[0] == ID_TIME_STAMP;
    const bool isGenuine = packet->systemAddress == m_TrustedFacilitator && isStamped == (id == ID_NAT_BEGIN_AT_TIME);
    return isGenuine ? OnFacilitatorMessage(id, *packet) : ReceiveResult::Consumed;
}

ReceiveResult NatPunchthroughClient::OnProbe(const Packet& packet) {
    BitStream probe(ByteSpan(packet.data).subspan(1));
    uint8_t kind;
    uint16_t attemptId, ownPort;
    if (!probe.ReadUInt8(kind) || !probe.ReadUInt16(attemptId)) return ReceiveResult::Consumed;
    if (kind > ID_NAT_ESTABLISH_BIDIRECTIONAL || !m_Attempt.IsRunning()) return ReceiveResult::Consumed;
    if (attemptId != m_Attempt.id) return ReceiveResult::Continue;
    if (packet.guid != m_Attempt.targetGuid) return ReceiveResult::Consumed;

    if (kind == ID_NAT_ESTABLISH_UNIDIRECTIONAL) {
        OnUnidirectionalProbe(packet.systemAddress);
    } else if (probe.ReadUInt16(ownPort)) {
        m_MostRecentExternalPort = ownPort;
        OnBidirectionalProbe(packet.systemAddress);
    }
    return ReceiveResult::Consumed;
}

void NatPunchthroughClient::OnUnidirectionalProbe(const SystemAddress& sender) {
    Log("Received ID_NAT_ESTABLISH_UNIDIRECTIONAL from guid %s, system address %s.", m_Attempt.targetGuid,
        sender.ToString());
    if (m_Attempt.state != State::Confirming) {
        m_Attempt.state = State::Confirming;
        m_Attempt.count += m_Attempt.index * m_Settings.probesPerExternalPort;
        m_Attempt.bidirectionalLimit = m_Settings.probesPerExternalPort * m_Settings.externalPortsToTry;
        m_Attempt.targetAddress = sender;
    }
    SendEstablish(m_Attempt.targetAddress, ID_NAT_ESTABLISH_BIDIRECTIONAL);
}

void NatPunchthroughClient::OnBidirectionalProbe(const SystemAddress& sender) {
    SendEstablish(sender, ID_NAT_ESTABLISH_BIDIRECTIONAL);
    m_Attempt.targetAddress = sender;
    PushSuccess();
    SendReadyForNext();
    Log(RemoveFromFailedList(m_Attempt.targetGuid)
            ? "Punchthrough to guid %s, system address %s succeeded on 2nd attempt."
            : "Punchthrough to guid %s, system address %s succeeded on 1st attempt.");
}

ReceiveResult NatPunchthroughClient::OnFacilitatorMessage(uint8_t id, const Packet& packet) {
    BitStream message(packet.data.Bits());
    message.IgnoreBytes(1);
    switch (id) {
        case ID_NAT_BEGIN_AT_TIME: OnBeginAtTime(message); return ReceiveResult::Consumed;
        case ID_NAT_RECENT_PORT_QUERY: OnRecentPortQuery(message, packet.systemAddress); return ReceiveResult::Consumed;
        default: return OnRefusal(id, message);
    }
}

void NatPunchthroughClient::OnBeginAtTime(BitStream& message) {
    PunchthroughAttempt attempt{.facilitatorAddress = m_Attempt.facilitatorAddress};
    uint8_t id;
    const auto readAddress = [&message](SystemAddress& address) { return message.ReadSystemAddress(address); };
    const bool isWhole = message.ReadUInt64(attempt.nextActionTime) && message.ReadUInt8(id) &&
                         message.ReadUInt16(attempt.id) && readAddress(attempt.targetAddress) &&
                         std::ranges::all_of(attempt.internalAddresses, readAddress) &&
                         message.ReadGUID(attempt.targetGuid) && message.ReadSingleBit(attempt.isRequester);
    if (!isWhole) return;

    attempt.state = m_Settings.internalAddressesToTry > 0 ? State::ProbingInternal : State::ProbingExternal;
    m_Attempt = attempt;
}

void NatPunchthroughClient::OnRecentPortQuery(BitStream& message, const SystemAddress& sender) {
    uint16_t queryId;
    if (!message.ReadUInt16(queryId)) return;

    BitStream answer;
    answer.WriteUInt8(ID_NAT_RECENT_PORT_QUERY);
    answer.WriteUInt16(queryId);
    answer.WriteUInt16(m_MostRecentExternalPort);
    SendUnified(answer, kToFacilitator, sender);
    m_Attempt.facilitatorAddress = sender;
}

ReceiveResult NatPunchthroughClient::OnRefusal(uint8_t id, BitStream& message) {
    NetGUID target;
    uint16_t attemptId = m_Attempt.id;
    const bool namesAttempt = id == ID_NAT_TARGET_UNRESPONSIVE || id == ID_NAT_CONNECTION_TO_TARGET_LOST;
    if (!message.ReadGUID(target) || (namesAttempt && !message.ReadUInt16(attemptId))) return ReceiveResult::Consumed;

    if (id == ID_NAT_ALREADY_IN_PROGRESS) {
        Log("Punchthrough retry to guid %s failed due to ID_NAT_ALREADY_IN_PROGRESS. Returning failure.", target);
    } else if (attemptId == m_Attempt.id) {
        if (RemoveFromFailedList(target))
            Log("Punchthrough retry to guid %s failed due to %s.", target, NameOfRefusal(id));
        Log("Punchthrough attempt to guid %s failed due to %s.", target, NameOfRefusal(id));
        m_Attempt.nextActionTime = 0;
    }
    return ReceiveResult::Continue;
}

void NatPunchthroughClient::OnNewConnection(const SystemAddress& address, const NetGUID&, bool) {
    const SystemAddress external = GetPeer()->GetExternalAddress(address);
    if (external.IsAssigned()) m_MostRecentExternalPort = external.port;
}

// Without the facilitator there are no second attempts, except one that has already begun.
void NatPunchthroughClient::OnClosedConnection(const SystemAddress& address, const NetGUID&, ClosedReason) {
    if (address != m_Attempt.facilitatorAddress) return;
    const auto isHopeless = [this](const NetGUID& guid) {
        return !m_Attempt.IsRunning() || guid != m_Attempt.targetGuid;
    };
    for (size_t given = std::erase_if(m_FailedOnce, isHopeless); given > 0; --given) PushFailure();
}

void NatPunchthroughClient::SendEstablish(const SystemAddress& address, ProbeKind kind) {
    if (!address.IsAssigned() || address.port == 0) return;

    const bool isBidirectional = kind == ID_NAT_ESTABLISH_BIDIRECTIONAL;
    BitStream probe;
    probe.WriteUInt8(kind);
    probe.WriteUInt16(m_Attempt.id);
    if (isBidirectional) probe.WriteUInt16(address.port);
    GetPeer()->SendUnconnected(address.ToString(false), address.port, ID_OUT_OF_BAND_MESSAGE, probe.Bytes());
    Log(isBidirectional ? "Sent OOB ID_NAT_ESTABLISH_BIDIRECTIONAL to guid %s, system address %s."
                        : "Sent OOB ID_NAT_ESTABLISH_UNIDIRECTIONAL to guid %s, system address %s.",
        m_Attempt.targetGuid, address.ToString());
}

void NatPunchthroughClient::SendPunchthroughRequest(const NetGUID& target, const SystemAddress& facilitator) {
    BitStream request;
    request.WriteUInt8(ID_NAT_PUNCHTHROUGH_REQUEST);
    request.WriteGUID(target);
    SendUnified(request, kToFacilitator, facilitator);
    Log("Starting ID_NAT_PUNCHTHROUGH_REQUEST to guid %s.", target);
}

void NatPunchthroughClient::SendReadyForNext() {
    m_Attempt.nextActionTime = 0;
    BitStream ready;
    ready.WriteUInt8(ID_NAT_READY_FOR_NEXT);
    SendUnified(ready, kToFacilitator, m_Attempt.facilitatorAddress);
}

void NatPunchthroughClient::PushResult(MessageID id) {
    const SystemAddress target{m_Attempt.targetAddress.ip, m_Attempt.targetAddress.port};
    Payload result = Payload::Join({BytesOf(id), BytesOf(m_Attempt.isRequester)});
    GetPeer()->RequeuePacket(std::make_unique<Packet>(std::move(result), target, m_Attempt.targetGuid),
                             /*atHead=*/true);
}

void NatPunchthroughClient::Log(const char* format, const NetGUID& guid, const std::string& detail) const {
    if (m_Logger) m_Logger->WriteLine(SharedString::Format(format, guid.ToString().c_str(), detail.c_str()).CStr());
}

void NatPunchthroughClient::Log(const char* format) const {
    Log(format, m_Attempt.targetGuid, m_Attempt.targetAddress.ToString());
}

}  // namespace vexil::net
