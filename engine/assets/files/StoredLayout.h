#pragma once

#include <set>
#include <string>

#include "engine/object/ClassID.h"

// Stored fields have no names in a file, so data that was built for other fields would load as garbage. Each file
// therefore ends with a number for the fields of each of its classes and scripts, as this engine derives it from their
// type trees and this game from its assemblies.

namespace vexil {

/// The text that ends a file with objects of these classes and components of these scripts, given by their full names.
std::string DescribeStoredLayouts(const std::set<ClassID>& classes, const std::set<std::string>& scripts);

/// The name of a class or script whose fields are other ones here than where the file was built. Empty if there is
/// none, or if the text says nothing of layouts.
std::string FindChangedClass(const std::string& description);

}  // namespace vexil
