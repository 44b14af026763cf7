#pragma once

#include "transport/rpc/RemoteCall.h"
#include "transport/system/Containers.h"

namespace vexil::net {

/// At most one of the functions is set, and neither in the map of another system.
struct RPCEntry {
    String name;
    RpcFunction function;
    RpcMemberFunction memberFunction;
};

/// Procedures by name and by a one-byte index, which calls use in place of the name once the callee has told it.
class RPCMap {
public:
    static constexpr uint8_t kNoIndex = 255;

    uint8_t IndexOfName(std::string_view name) const;
    /// Null for a free index. The entry outlives its removal, so a function may unregister itself.
    NetSharedPtr<const RPCEntry> EntryAt(uint8_t index) const;

    /// Takes the first free index. False when the name is taken or the map is full.
    bool Register(RPCEntry entry);
    /// Notes what index another system gives a name, forgetting whatever that contradicts.
    void RecordRemoteIndex(std::string_view name, uint8_t index);
    void Remove(std::string_view name);
    void Clear() { *this = RPCMap(); }

private:
    void Put(size_t index, RPCEntry entry);

    Vector<NetSharedPtr<const RPCEntry>> m_Entries;
};

}  // namespace vexil::net
