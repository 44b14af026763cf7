#pragma once

#include <string>
#include <vector>

// The names of the script methods that other players may call. Scripts are prepared before the network manager is
// loaded, and on the loading thread too, so the names wait here for it.

namespace vexil {

void StartCollectingScriptRPCNames();
/// Also forgets them.
void StopCollectingScriptRPCNames();

/// The names that have come since the last call. Each is answered only once, however many scripts have it.
std::vector<std::string> TakeNewScriptRPCNames();

}  // namespace vexil
