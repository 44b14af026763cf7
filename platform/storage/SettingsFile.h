#pragma once

#include <functional>
#include <istream>
#include <string>

namespace vexil {

/// Reads a text file of the bundle with one entry to a line: a keyword, then its values. Blank lines and those that
/// start with "#" are skipped. A line that `readEntry` answers false for is logged; a missing file has no entries.
void ReadSettingsFile(const std::string& path,
                      const std::function<bool(const std::string& keyword, std::istream& values)>& readEntry);

}  // namespace vexil
