#pragma once

#include <string>

// Loads the global managers from the main data file into the manager table. Both return an error text, which is
// empty on success.

namespace vexil {

/// The five that must be in the file, and are needed before there are any graphics.
std::string PlayerPreloadGlobalManagers(const std::string& path);

/// All of them; one that the file lacks gets its default values.
std::string PlayerLoadGlobalManagers(const std::string& path);

}  // namespace vexil
