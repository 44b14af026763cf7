#pragma once

#include <functional>
#include <optional>

#include "transport/reliability/Delivery.h"
#include "transport/system/NetTime.h"
#include "transport/wire/BitStream.h"

// The two ends of a remote procedure call, as the application meets them.

namespace vexil::net {

class NetPeerInterface;
class NetworkIDObject;

struct RpcOptions {
    Delivery delivery;
    bool broadcast = false;  ///< To every system but the target.
    std::optional<TimeMS> timeStamp;
    NetworkID networkID;  ///< The object for a member function.
    /// With this the call blocks until the reply has been appended here. It is empty if the other side cannot run the
    /// call, and so for a name that nobody has registered there. Of a broadcast's replies the first that is not empty
    /// counts; after 1.5 s an empty one is enough. An unreliable call gives up after a while, and still answers true.
    /// Only one call can wait at a time, and this peer runs none of the others' meanwhile: two peers that waited for
    /// each other would do so for ever.
    BitStream* reply = nullptr;
};

/// What goes in front of a call that a proxy is to pass on. Without an address, nothing does.
struct RelayPrefix {
    /// The one identifier that is followed by the address.
    static constexpr uint8_t kToAddress = 134;

    uint8_t id = 0;
    SystemAddress address;
};

/// What a called function is given. It lasts until the function returns.
struct RpcCallContext {
    BitSpan arguments;
    SystemAddress caller;
    NetPeerInterface& peer;
    TimeMS timeStamp;  ///< In this peer's clock; 0 without one.
    std::string_view functionName;
    BitStream& reply;  ///< Sent back if the caller waits.
};

using RpcFunction = std::function<void(const RpcCallContext&)>;
using RpcMemberFunction = std::function<void(NetworkIDObject&, const RpcCallContext&)>;

}  // namespace vexil::net
