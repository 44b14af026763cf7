#pragma once

#include "engine/network/views/NetworkViewID.h"

namespace vexil {

/// Who is to run a call. A client sends each one to the server, which passes it on.
enum class RPCTarget : uint8_t { kServer = 0, kOthers = 1, kAll = 2, kOnePlayer = 3 };

struct RPCMode {
    RPCTarget target = RPCTarget::kServer;
    bool isBuffered = false;  ///< The server keeps the call for the players who join later.
};

/// What stands before the arguments of a call to the scripts of a view.
struct ViewCallHeader {
    void Write(BitStream& payload) const;
    /// False if the payload ends too soon.
    bool Read(BitStream& payload);

    NetworkViewID viewID;
    RPCMode mode;
    /// With `kOnePlayer`: the player to whom the server is to pass the call on. Without one, the receiver runs it.
    std::optional<int> forwardTo;
};

}  // namespace vexil
