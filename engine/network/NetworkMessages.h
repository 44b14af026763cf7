#pragma once

#include "engine/scene/GameObject.h"
#include "engine/scene/messages/Messages.h"

// How scripts hear of the session. They may destroy any object meanwhile.

namespace vexil {

/// Why a connection was not made, where no notice of the transport says it.
enum ConnectionError : int {
    kNoConnectionError = 0,
    kCannotReachProxy = -2,
    kCannotStartQueryPeer = -2,
    kConnectRefused = -3,
    kNatTargetSilent = -5,
    kRegistrationConnectRefused = -5,
};

inline void BroadcastNetworkMessage(const MessageIdentifier& message) {
    SendMessageToAllGameObjects(message);
}

inline void BroadcastNetworkMessage(const MessageIdentifier& message, int value) {
    SendMessageToAllGameObjects(message, MessageData::Integer(value));
}

}  // namespace vexil
