/*
 * Names NetworkView, NetworkManager and MasterServerInterface in a single UseClass call, which
 * registers them with the engine together.
 */
#include "engine/network/NetworkClasses.h"

#include "engine/network/manager/NetworkManager.h"
#include "engine/network/servers/MasterServerInterface.h"
#include "engine/network/views/NetworkView.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseNetworkClasses() {
    UseClass<NetworkView, NetworkManager, MasterServerInterface>();
}

}  // namespace vexil
