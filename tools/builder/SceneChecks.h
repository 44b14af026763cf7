#pragma once

#include <vector>

#include "tools/builder/AssetLibrary.h"
#include "tools/builder/SceneObject.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {

// Slips that a game would pass over in silence stop the build, with the file and line of their source.

/// A component of a level or prefab, and where that describes it.
struct DescribedComponent {
    SceneObject& object;
    Draft& draft;
    SourceNode place;
};

/// A misspelt argument would leave the template at its default.
void RefuseUnusedArguments(const SourceNode& with, const std::vector<SourceNode>& users);

/// A component that is indented too little would become an empty object of its name.
void RefuseStrayComponent(const std::string& name, const SourceNode& description, const AssetLibrary& assets);

/// Whether it can do its work. For once the level is whole.
void CheckComponent(const DescribedComponent& component);

/// Two network views of a level with one ID would be at one place for the other players.
void CheckViewIDs(const std::vector<DescribedComponent>& components);

}  // namespace vexil
