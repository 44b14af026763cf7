#pragma once

#include "engine/network/manager/NetworkManager.h"
#include "engine/network/ping/LocalAddresses.h"
#include "tests/engine/network/support/Fields.h"

// What a game would do with the network layer, which scripts cannot: start it, and send calls and objects.

namespace vexil {

/// Starts the manager's peer on a loopback port of the system's choice, and answers that address.
SystemAddress StartPeer();
/// Also begins the session, in which the server has batch 0.
SystemAddress StartServer();

/// In place of this machine's addresses, which a test neither knows nor may contact.
int ListLoopbackAddress(LocalAddressList& list);

/// The payload of the call that creates a prefab at (x, 0, 0).
Fields MakeInstantiation(const AssetGUID& asset, float x, const std::vector<NetworkViewID>& ids, int group = 0,
                         int componentIndex = Instantiation::kWholeGameObject);

/// Sends to the server or, on that, to all clients.
void CallOthers(std::string_view name, const Fields& payload);

}  // namespace vexil
