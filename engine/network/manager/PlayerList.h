#pragma once

#include <string>
#include <vector>

#include "engine/network/NetworkProtocol.h"

namespace vexil {

/// Another member of the session. A server knows all its clients; a client knows only the server.
struct PlayerRecord {
    int playerID = kNoPlayer;
    size_t scopeIndex = 0;                  ///< Its place in each view's bit sets. Unlike the ID it is used again.
    SystemAddress address;                  ///< Where its messages come from, or where the proxy says that they do.
    uint32_t receivingGroups = kAllGroups;  ///< Accepted from it.
    uint32_t sendingGroups = kAllGroups;    ///< Sent to it.
    bool disconnected = false;              ///< Scripts are being told that it has left.
    bool relayed = false;                   ///< It reaches this server through the proxy.
    bool isBehind = false;                  ///< Much of what it was sent still waits for the link; no state is added.
    std::string guid;
};

/// In the order of joining.
using PlayerList = std::vector<PlayerRecord>;

}  // namespace vexil
