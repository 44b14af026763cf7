#pragma once

#include <string>
#include <string_view>

namespace vexil {

/// Replaces a file so that a crash at any moment leaves either the old contents or the new. A failure is logged.
bool WriteFileAtomically(const std::string& path, std::string_view contents);

/// Renames an unreadable file, so that it is not overwritten, and warns of it. False if it could not be moved.
bool SetDamagedFileAside(const std::string& path);

}  // namespace vexil
