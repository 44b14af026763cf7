/*
 * Gathers the names that a registration hook reports, under one mutex, in a set of all that were
 * seen and a list of those not yet taken.
 */
#include "engine/network/calls/ScriptRPCNames.h"

#include <set>
#include <utility>

#include "base/threads/Mutex.h"
#include "engine/scripting/scripts/RPCRegistrationHook.h"

namespace vexil {
namespace {

Mutex gMutex;
std::set<std::string> gKnownNames;
std::vector<std::string> gNewNames;

void AddName(std::string_view name) {
    const Mutex::AutoLock lock(gMutex);
    if (gKnownNames.emplace(name).second) gNewNames.emplace_back(name);
}

}  // namespace

void StartCollectingScriptRPCNames() {
    gRPCRegistrationHook = AddName;
}

void StopCollectingScriptRPCNames() {
    gRPCRegistrationHook = nullptr;
    const Mutex::AutoLock lock(gMutex);
    gKnownNames.clear();
    gNewNames.clear();
}

std::vector<std::string> TakeNewScriptRPCNames() {
    const Mutex::AutoLock lock(gMutex);
    // Only the list is emptied; the set still bars names that were already taken.
    return std::exchange(gNewNames, {});
}

}  // namespace vexil
