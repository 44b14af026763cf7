#pragma once

#include <string>
#include <string_view>

namespace vexil {

/// Replaces a file so that a crash at any moment leaves either the old contents or the new. A failure is logged.
bool WriteFileAtomically(const std::string& path, std::string_view contents);

/// Removes what interrupted writes left in a folder, into which nobody may be writing.
void RemoveDrafts(const std::string& folder);

}  // namespace vexil
