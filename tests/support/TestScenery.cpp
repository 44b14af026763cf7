/*
 * Builds small meshes in code and puts them, cameras and lights into a test engine, then draws
 * frames without a player loop. Each helper that adds something spawns a game object of its own
 * and returns the component that a test is likely to change. The meshes and materials are passed
 * by reference and may serve several renderers. Nothing is drawn until a frame is asked for.
 */
#include "tests/support/TestScenery.h"

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/culling/VisibleNodePool.h"
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

/// One square of side 1 for each normal, `distance` from the origin.
Mesh& CreateFaces(std::initializer_list<Vector3f> faceNormals, float distance) {
    std::vector<Vector3f> positions, normals;
    std::vector<Vector2f> uvs;
    std::vector<uint16_t> indices;
    for (const Vector3f& normal : faceNormals) {
        // It only has to be at right angles to the normal. The y axis would be parallel to the
        // faces at the top and bottom, and the cross product below would be 0.
        const Vector3f up = normal.y == 0 ? Vector3f::kYAxis : Vector3f::kZAxis;
        // This must run before the corners are added, while the size is still the index of this
        // face's first corner.
        for (const int corner : {0, 1, 2, 0, 2, 3}) indices.push_back(static_cast<uint16_t>(positions.size() + corner));
        for (const Vector2f uv : {Vector2f{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
            // For the normal (0, 0, -1) the cross product is +x, so uv (0, 0) lands at (-0.5,
            // -0.5) and (1, 1) at (0.5, 0.5). Faces share no corners, since each corner carries
            // its face's normal.
            positions.push_back(normal * distance + Cross(normal, up) * (uv.x - 0.5f) + up * (uv.y - 0.5f));
            normals.push_back(normal);
            uvs.push_back(uv);
        }
    }
    Mesh& mesh = CreateObject<Mesh>();
    mesh.Clear();
    mesh.SetVertices(positions);
    mesh.SetNormals(normals);
    mesh.SetUV(uvs);
    mesh.SetTriangles(std::span<const uint16_t>(indices));
    return mesh;
}

}  // namespace

Mesh& CreateQuadMesh() {
    return CreateFaces({{0, 0, -1}}, 0);
}

Mesh& CreateCubeMesh() {
    return CreateFaces({{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}, 0.5f);
}

MeshRenderer& AddMeshRenderer(TestEngine& engine, Mesh& mesh, Material& material, const Vector3f& position,
                              const Vector3f& scale) {
    MeshFilter& filter = engine.Spawn<MeshFilter>("Mesh");
    // The filter has its mesh and its place before the renderer joins it.
    filter.SetSharedMesh(&mesh);
    filter.FindComponent<Transform>()->SetLocalTRS(position, {}, scale);
    MeshRenderer& renderer = *AddComponent<MeshRenderer>(*filter.GetGameObject());
    renderer.SetMaterial(&material, 0);
    return renderer;
}

Camera& AddCamera(TestEngine& engine, const Camera::Settings& settings, std::string_view name) {
    Camera& camera = engine.Spawn<Camera>(name);
    camera.SetSettings(settings);
    return camera;
}

Light& AddLight(TestEngine& engine, const Light::Settings& settings, const Vector3f& position) {
    Light& light = engine.Spawn<Light>("Light");
    light.FindComponent<Transform>()->SetPosition(position);
    light.SetSettings(settings);
    return light;
}

void RenderFrame() {
    // The counters are cleared first, so that after the call they tell of this frame alone.
    // Renderers are brought up to date before any camera draws, and offscreen cameras draw before
    // the others. Intermediate renderers last for one frame and go once the cameras are done.
    GetGfxDevice().ResetFrameStats();
    GetVisibleNodePool().ReleaseInvisibleNodes();
    Renderer::UpdateAllRenderers();
    SkinnedMeshRenderer::UpdateAllSkinnedRenderers();
    GetRenderManager().RenderOffscreenCameras();
    GetRenderManager().RenderCameras();
    GetScene().ClearIntermediateRenderers();
}

}  // namespace vexil
