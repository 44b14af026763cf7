#pragma once

namespace vexil {

class AssetLibrary;

/// Adds the meshes behind `CreatePrimitive`, centred on the origin and with normals and texture coordinates: a cube
/// and a sphere 1 across, a cylinder and a capsule 1 across and 2 high, and a level plane 10 square.
void AddPrimitiveMeshes(AssetLibrary& assets);

/// Adds "Quad": a level square of side 1 in white, which faces up. The top of its picture lies towards +z.
void AddQuadMesh(AssetLibrary& assets);

}  // namespace vexil
