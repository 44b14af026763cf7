#pragma once

#include <functional>

#include "tools/builder/Draft.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {

/// Finds the objects of a class that a name in a source stands for: at least one, and only one unless the name holds a
/// wildcard. Throws a SourceError otherwise.
using ReferenceFinder = std::function<std::vector<Draft*>(const SourceNode& name, const std::string& className)>;

/// Gives a field of any type the value that a source describes. Members that the source does not name stay as they
/// are; an array is replaced. docs/levels.md lists the forms. Throws a SourceError.
void AssignField(Field& field, const SourceNode& value, const ReferenceFinder& findReferences);

/// For messages, with commas.
std::string ListMemberNames(const Field& field);

/// A layer's number or declared name.
int ReadLayer(const SourceNode& value);

}  // namespace vexil
