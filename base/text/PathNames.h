#pragma once

#include <string>
#include <string_view>

// Path names are text with "/" as the separator. Nothing here touches the disk or resolves "." and "..".

namespace vexil {

/// The text after the last "/", or all of it.
std::string GetLastPathNameComponent(std::string_view path);
/// The text before the last "/", or nothing.
std::string DeleteLastPathNameComponent(std::string_view path);
/// Drops the last component's final "." and what follows it.
std::string DeletePathNameExtension(std::string_view path);
/// Joins the two with exactly one "/"; an empty side gives the other.
std::string AppendPathName(std::string_view path, std::string_view name);
std::string AppendPathNameExtension(std::string_view path, std::string_view extension);
void ConvertSeparatorsToForwardSlashes(std::string& path);

}  // namespace vexil
