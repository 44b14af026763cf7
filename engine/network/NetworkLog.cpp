#include "engine/network/NetworkLog.h"

#include "engine/network/manager/NetworkManager.h"

namespace vexil {

int GetNetworkDebugLevel() {
    const NetworkManager* manager = FindNetworkManager();
    return manager ? manager->GetDebugLevel() : kNetLogErrors;
}

}  // namespace vexil
