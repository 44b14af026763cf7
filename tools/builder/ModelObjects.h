#pragma once

#include "tools/builder/AssetLibrary.h"
#include "tools/builder/SceneObject.h"

namespace vexil {

/// Makes an object show the mesh that `name` names. A rigid mesh gives it a mesh filter and a renderer. A model with
/// bones gives it an animation with all the clips, the bones as children, and a child "Skin" with the renderer.
void AddModel(SceneObject& object, const SourceNode& name, const AssetLibrary& assets);

/// What draws the object's model, or else its smoke, trail or line; null without any.
Draft* FindRenderer(SceneObject& object);

/// Puts the object's skin on the object's layer, unless it has been given one of its own.
void ShareLayerWithSkin(SceneObject& object);

/// Where the object stores the mesh that it shows; null if it shows none.
Field* FindMesh(SceneObject& object);

}  // namespace vexil
