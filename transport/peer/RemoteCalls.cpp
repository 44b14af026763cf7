#include "transport/peer/RemoteCalls.h"

#include "transport/rpc/NetworkIDDirectory.h"

namespace vexil::net {
namespace {

constexpr TimeMS kPollInterval = 30;
// How long an unreliable call waits for its reply.
constexpr TimeMS kLongPatience = 30'000;
constexpr TimeMS kBroadcastPatience = 1500;
constexpr TimeMS kPatienceInPings = 3;

void WriteCall(BitStream& message, const RelayPrefix& relay, const RpcHeader& header, BitSpan arguments) {
    if (relay.address.IsAssigned()) {
        message.WriteUInt8(relay.id);
        if (relay.id == RelayPrefix::kToAddress) message.WriteSystemAddress(relay.address);
    }
    header.Write(message);
    message.WriteBits(arguments);
    if (arguments.bits == 0) message.WriteCompressedUInt32(0);
}

const char* CheckCall(const RpcHeader& header, const RPCEntry* entry) {
    if (header.index == RPCMap::kNoIndex) return "Internal RPC error. Invalid RPC index, function not registered.";
    if (!entry) return "Internal RPC error. Unable to retreive RPC node from map.";
    if (entry->memberFunction && !header.networkID) {
        return "Internal RPC error. Using pointer to class member without network ID.";
    }
    if (entry->function && header.networkID) {
        return "Internal RPC error. Network ID used for static RPC function, function incorrectly called.";
    }
    return nullptr;
}

}  // namespace

bool RemoteCalls::Register(RPCEntry entry) {
    if (entry.name.empty() || (!entry.function && !entry.memberFunction)) return false;
    const auto lock = m_State.Lock();
    return m_Procedures.Register(std::move(entry));
}

void RemoteCalls::Unregister(std::string_view name) {
    const auto lock = m_State.Lock();
    m_Procedures.Remove(name);
}

void RemoteCalls::SetDirectory(NetworkIDDirectory* directory) {
    if (directory) directory->SetOwnerGuid(m_State.identity.GetGUID());
    m_Directory = directory;
}

bool RemoteCalls::CallRPCCore(std::string_view name, BitSpan arguments, const PeerTarget& target,
                              const RpcOptions& options, const RelayPrefix& relay) {
    if (name.size() > RpcHeader::kMaxNameLength || !m_State.isRunning) return false;
    const SystemAddress targetAddress = AddressOf(target);
    const Vector<Callee> callees = FindCallees(name, targetAddress, options.broadcast);
    if (callees.empty()) return false;
    if (options.reply) {
        ReceivePath::AwaitedReply reply{.stream = options.reply};
        for (const Callee& callee : callees) reply.callees.push_back(callee.address);
        if (!m_Receiver.BeginWaiting(std::move(reply))) return false;
    }

    bool isSent = true;
    for (const auto [address, index, router] : callees) {
        const RpcHeader header{
            .timeStamp = options.timeStamp,
            .name = index == RPCMap::kNoIndex ? std::optional<std::string>(name) : std::nullopt,
            .index = index,
            .isBlocking = options.reply != nullptr,
            .argumentBits = static_cast<uint32_t>(arguments.bits),
            .networkID = options.networkID.IsAssigned() ? std::optional(options.networkID) : std::nullopt};
        BitStream message;
        WriteCall(message, relay, header, arguments);
        if (router) {
            router->Send(message.Bits(), options.delivery, address);
        } else {
            isSent &= m_Peer.SendStream(message, options.delivery, address) != 0;
        }
    }
    if (!options.reply) return isSent;

    const bool succeeded =
        isSent && AwaitReply(targetAddress, options.delivery.reliability, callees[0].router != nullptr);
    const bool isAnswered = m_Receiver.IsAnswered();
    m_Receiver.EndWaiting();
    return isAnswered || succeeded;
}

SystemAddress RemoteCalls::AddressOf(const PeerTarget& target) const {
    return target.guid.IsAssigned() ? m_Peer.GetAddressFromGUID(target.guid) : target.address;
}

Vector<RemoteCalls::Callee> RemoteCalls::FindCallees(std::string_view name, const SystemAddress& target,
                                                     bool broadcast) const {
    Vector<Callee> callees;
    const auto add = [&](const RemoteSystemRecord& remote) {
        callees.push_back({remote.address, remote.rpcMap.IndexOfName(name)});
    };

    const auto lock = m_State.Lock();
    const RemoteSystemRecord* targeted = m_State.remoteSystems.FindRemoteByAddress(target);
    if (broadcast) {
        for (const RemoteSystemRecord& remote : m_State.remoteSystems) {
            if (&remote != targeted && remote.IsAdmitted()) add(remote);
        }
    } else if (targeted && !targeted->IsClosing()) {
        add(*targeted);
    } else if (Router* router = m_Sender.GetRouter()) {
        callees.push_back({.address = target, .router = router});
    }
    return callees;
}

bool RemoteCalls::AwaitReply(const SystemAddress& target, ReliabilityKind reliability, bool isRouted) {
    const std::optional<TimeMS> patience = GetPatience(target, reliability);
    const TimeMS start = GetTimeMS();
    do {
        NetSleep(kPollInterval);
        // Asked first, so that a reply that came just before the system left still counts.
        const bool mayStillCome = m_State.isRunning && (isRouted || m_Receiver.MayReplyCome());
        if (!m_Receiver.KeepWaiting()) return true;
        if (!mayStillCome) return false;
        // The others of a broadcast may be stuck, or have nothing to add.
        if (m_Receiver.IsAnswered() && HasElapsed(kBroadcastPatience, start, GetTimeMS())) return true;
    } while (!patience || !HasElapsed(*patience, start, GetTimeMS()));
    return true;
}

std::optional<TimeMS> RemoteCalls::GetPatience(const SystemAddress& target, ReliabilityKind reliability) const {
    if (IsReliable(reliability)) return std::nullopt;
    if (reliability != ReliabilityKind::Unreliable) return kLongPatience;
    return target.IsAssigned() ? kPatienceInPings * std::max(m_Peer.GetAveragePing(target), 0) : kBroadcastPatience;
}

const char* RemoteCalls::HandleRPCMessage(ByteSpan message, const SystemAddress& caller) {
    BitStream fields(message);
    RpcHeader header;
    if (const char* error = header.Read(fields)) return error;

    BitStream reply;
    const char* error = Run(header, fields, caller, reply);
    // Also if nothing was run, or the caller would wait for as long as it is connected.
    if (header.isBlocking) {
        m_Sender.Send(Payload::Join({BytesOf(ID_RPC_ANSWER), reply.Bytes()}),
                      {SendPriority::High, ReliabilityKind::Reliable}, caller, false, 0);
    }
    return error;
}

NetSharedPtr<const RPCEntry> RemoteCalls::FindProcedure(RpcHeader& header) const {
    const auto lock = m_State.Lock();
    if (header.name) header.index = m_Procedures.IndexOfName(*header.name);
    return m_Procedures.EntryAt(header.index);
}

void RemoteCalls::AnnounceIndex(const RPCEntry& entry, uint8_t index, const SystemAddress& caller) {
    BitStream mapping;
    WriteIndexMapping(mapping, entry.name, index);
    const auto lock = m_State.Lock();
    if (RemoteSystemRecord* remote = m_State.remoteSystems.FindRemoteByAddress(caller)) {
        m_Sender.Reply(*remote, mapping, {SendPriority::High, ReliabilityKind::Unreliable});
    }
}

const char* RemoteCalls::Run(RpcHeader& header, BitStream& fields, const SystemAddress& caller, BitStream& reply) {
    const NetSharedPtr<const RPCEntry> entry = FindProcedure(header);
    if (const char* error = CheckCall(header, entry.get())) return error;
    if (header.name) AnnounceIndex(*entry, header.index, caller);

    if (header.argumentBits > fields.GetUnreadBits()) return "Internal RPC error. Not enough data to read.";
    BitStream arguments;
    arguments.WriteFromStream(fields, header.argumentBits);
    const RpcCallContext context{header.argumentBits != 0 ? arguments.Bits() : BitSpan(),
                                 caller,
                                 m_Peer,
                                 header.timeStamp.value_or(0),
                                 entry->name,
                                 reply};
    if (entry->function) {
        entry->function(context);
    } else if (const NetworkIDDirectory* directory = m_Directory) {
        if (NetworkIDObject* object = directory->Find(*header.networkID)) entry->memberFunction(*object, context);
    }
    return nullptr;
}

std::string RemoteCalls::GetRPCName(BitSpan message, const SystemAddress& callee) const {
    constexpr const char* kUnknown = "[UNKNOWN]";
    BitStream fields(message);
    RpcHeader header;
    if (header.ReadProcedure(fields) != nullptr) return kUnknown;
    if (header.name) return *header.name;

    const auto lock = m_State.Lock();
    const RemoteSystemRecord* remote = m_State.remoteSystems.FindRemoteByAddress(callee);
    if (callee.IsAssigned() && !remote) return kUnknown;
    const NetSharedPtr<const RPCEntry> entry = (remote ? remote->rpcMap : m_Procedures).EntryAt(header.index);
    return entry ? std::string(entry->name) : kUnknown;
}

}  // namespace vexil::net
