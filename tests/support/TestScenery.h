#pragma once

#include "engine/mesh/Mesh.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/lights/Light.h"
#include "engine/render/renderers/MeshRenderer.h"

// Things to look at, for the tests and benchmarks of an engine that has the render classes.

namespace vexil {

class TestEngine;

/// A square of side 1 in the xy plane that faces -z, with normals and texture coordinates.
Mesh& CreateQuadMesh();
/// A cube of side 1 with 24 vertices.
Mesh& CreateCubeMesh();

MeshRenderer& AddMeshRenderer(TestEngine& engine, Mesh& mesh, Material& material, const Vector3f& position,
                              const Vector3f& scale = Vector3f::kOne);
/// At the origin, looking along +z.
Camera& AddCamera(TestEngine& engine, const Camera::Settings& settings, std::string_view name = "Camera");
Light& AddLight(TestEngine& engine, const Light::Settings& settings, const Vector3f& position = {});

/// What the player loop does for the renderers and cameras in one frame.
void RenderFrame();

}  // namespace vexil
