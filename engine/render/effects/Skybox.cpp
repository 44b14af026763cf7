/*
 * Paints the background of a camera's view, either as the inside of a huge cube centred on the
 * camera or as one quad fixed in camera space. RenderSkybox picks the form by the material's pass
 * count, sets a projection without a far plane, and lets DrawFace build the corners of each face
 * in the dynamic buffer.
 */
#include "engine/render/effects/Skybox.h"

#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/material/Material.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

/// A face of the cube from -1 to 1, as seen from inside.
struct Face {
    Vector3f centre, right, up;
};

// The index of a face is also the material pass that paints it, so the order must not change.
constexpr Face kFaces[] = {{{0, 0, 1}, {1, 0, 0}, {0, 1, 0}},  {{0, 0, -1}, {-1, 0, 0}, {0, 1, 0}},
                           {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {{-1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
                           {{0, 1, 0}, {1, 0, 0}, {0, 0, -1}}, {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}};
/// In camera space this is the face straight ahead.
constexpr const Face& kFaceAhead = kFaces[1];

/// The camera's projection with the far plane at infinity, so that depths stay just below 1.
Matrix4x4f GetSkyProjection(const Camera& camera) {
    constexpr float kMargin = 1e-6f;
    const float nearClip = camera.GetSettings().nearClip * 0.01f;
    Matrix4x4f projection =
        camera.GetSettings().orthographic ? Matrix4x4f() : camera.CalculateProjectionMatrix(nearClip);
    // At distance d the depth comes to (1 - kMargin) - (2 - kMargin) * nearClip / d under
    // perspective. That is -1 at the near plane and approaches 0.999999 far away.
    projection.Get(2, 2) = kMargin - 1;
    projection.Get(3, 2) = -1;
    projection.Get(2, 3) = (kMargin - 2) * nearClip;
    return projection;
}

void DrawFace(const Face& face, Material& material, int pass) {
    struct Vertex {
        Vector3f position;
        Vector2f uv;
    };
    const ChannelAssigns* bindings = material.SetPass(pass);
    if (!bindings) return;

    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    Vertex* vertex =
        buffer.GetChunk(ChannelBit(kChannelPosition) | ChannelBit(kChannelTexCoord0), 4, 0, ChunkMode::kQuads)
            .GetVertices<Vertex>();
    // Texture coordinates from 0 to 1 become offsets from -1 to 1: {0, 1} gives centre - right +
    // up, the top left corner.
    for (const Vector2f uv : {Vector2f{0, 1}, {1, 1}, {1, 0}, {0, 0}}) {
        *vertex++ = {face.centre + face.right * (2 * uv.x - 1) + face.up * (2 * uv.y - 1), uv};
    }
    buffer.ReleaseChunk(4);
    buffer.DrawChunk(*bindings, 2);
}

}  // namespace

template <class Pass>
void Skybox::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_CustomSkybox, "m_CustomSkybox", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(Skybox)

Material* Skybox::GetMaterial() const {
    return m_CustomSkybox.Dereference();
}

void Skybox::RenderSkybox(Material& material, const Camera& camera) {
    const DeviceMatricesScope matrices;
    GetGfxDevice().SetProjectionMatrix(GetSkyProjection(camera));
    Matrix4x4f cube;
    // The faces lie ten times beyond the far clip, where the camera's own projection would cut
    // them off.
    cube.SetScale(Vector3f::kOne * camera.GetSettings().farClip * 10);

    if (material.GetPassCount() == std::ssize(kFaces)) {
        SetupObjectMatrix(cube.SetPosition(camera.GetPosition()), kScaleNone);
        for (int face = 0; face < std::ssize(kFaces); ++face) DrawFace(kFaces[face], material, face);
    } else {
        // Without a view matrix the quad ignores how the camera is turned or placed.
        GetGfxDevice().SetViewMatrix(Matrix4x4f::kIdentity);
        SetupObjectMatrix(cube, kScaleNone);
        DrawFace(kFaceAhead, material, 0);
    }
}

}  // namespace vexil
