#pragma once

#include "tools/builder/AssetLibrary.h"

namespace vexil {

/// Starts the script runtime, has `monoManager` load the scripting API and the named assemblies from `folder`, and
/// adds a script asset for each class in them that can be a component or an asset.
/// Answers the files of the folder that the player needs.
std::vector<std::string> ImportScripts(const std::string& folder, const std::vector<std::string>& assemblies,
                                       Draft& monoManager, AssetLibrary& assets);

}  // namespace vexil
