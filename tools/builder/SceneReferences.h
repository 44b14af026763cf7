#pragma once

#include "tools/builder/AssetLibrary.h"
#include "tools/builder/SceneObject.h"

namespace vexil {

/// A template or prefab, and the object that is being made from it.
struct OpenTemplate {
    std::string name;
    SceneObject* object;
};

/// A `ReferenceFinder` for the fields of one component, or of something else that sees the objects below `origin`.
///
/// A name is looked for in the origin's subtree, then in each wider one, then among the prefabs and the assets.
/// Within a template, its own name means the object that it makes, whatever that is called.
/// "." is the origin and ".." its parent; "prefabs/Name" is always a prefab; "Name:Class" picks a component.
struct SceneReferences {
    std::vector<Draft*> operator()(const SourceNode& name, const std::string& className) const;

    const AssetLibrary& assets;
    SceneObject& prefabs;
    SceneObject& origin;
    Draft* component = nullptr;             ///< The target of "." if its class fits.
    std::vector<OpenTemplate> templates{};  ///< Those in which the name stands.

private:
    std::vector<SceneObject*> FindObjects(const std::string& path, const std::string& componentName,
                                          const std::string& className) const;
    std::vector<SceneObject*> FindByTemplate(SceneObject& object, const std::string& path) const;
};

}  // namespace vexil
