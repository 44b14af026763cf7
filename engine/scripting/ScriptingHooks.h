#pragma once

namespace vexil {

/// Gives the object model, the scene and the loader what they need of the script runtime.
void ConnectScriptingHooks();

}  // namespace vexil
