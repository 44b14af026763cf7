#include "engine/render/effects/HaloManager.h"

#include "engine/graphics/device/DynamicVBO.h"
#include "engine/graphics/material/Material.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/DeviceMatrices.h"

namespace vexil {
namespace {

/// Round the square and back to the start.
constexpr Vector2f kRim[] = {{-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};
constexpr int kVerticesPerHalo = 2 * std::size(kRim) + 3;
constexpr int kMaxHalos = 65535 / kVerticesPerHalo;
/// The centre stands out towards the camera by this much of the size, so that a lamp does not hide its glow.
constexpr float kCentreLift = 0.333f;

/// Fades in between one and two sizes from the camera.
ColorRGBA32 FadeWhenClose(ColorRGBA32 color, float distanceInSizes) {
    if (!(distanceInSizes < 2)) return color;
    return ColorRGBA32::Lerp({}, color, RoundToInt(255 * (distanceInSizes - 1)));
}

/// A fan written as a strip. It starts and ends on a doubled centre, so that the next halo can follow directly.
ColoredVertex* WriteHalo(ColoredVertex* out, const Vector3f& position, float size, ColorRGBA32 color) {
    const ColoredVertex centre = {position + Vector3f::kZAxis * (kCentreLift * size), color, {0.5f, 0.5f}};
    *out++ = centre;
    *out++ = centre;
    for (const auto [x, y] : kRim) {
        *out++ = {position + Vector3f{x, y, 0} * size, color, {(x + 1) / 2, (y + 1) / 2}};
        *out++ = centre;
    }
    *out++ = centre;
    return out;
}

}  // namespace

HaloManager::~HaloManager() {
    if (RenderManager* manager = FindRenderManager()) manager->RemoveRenderable(*this);
}

void HaloManager::AwakeAfterLoad(AwakeMode) {
    GetRenderManager().RemoveRenderable(*this);
    GetRenderManager().AddRenderable(*this, kTransparentQueue + 1);
}

int HaloManager::AddHalo() {
    const int handle = m_Halos.empty() ? 1 : m_Halos.rbegin()->first + 1;
    m_Halos.emplace(handle, HaloEntry());
    return handle;
}

void HaloManager::UpdateHalo(int handle, const HaloEntry& halo) {
    if (const auto entry = m_Halos.find(handle); entry != m_Halos.end()) entry->second = halo;
}

void HaloManager::RenderRenderable(const Camera& camera) {
    Material* material = m_Halos.empty() ? nullptr : GetBuiltinShaderMaterial("Internal-Halo.shader");
    const ChannelAssigns* bindings = material ? material->SetPass(0) : nullptr;
    if (!bindings) return;

    const int count = std::min(static_cast<int>(m_Halos.size()), kMaxHalos);
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    ColoredVertex* const first =
        buffer.GetChunk(ColoredVertex::kChannels, count * kVerticesPerHalo, 0, ChunkMode::kTriangleStrip)
            .GetVertices<ColoredVertex>();
    ColoredVertex* next = first;
    auto entry = m_Halos.begin();
    for (int i = 0; i < count; ++i, ++entry) {
        const HaloEntry& halo = entry->second;
        const Vector3f position = camera.GetWorldToCameraMatrix().MultiplyPoint3(halo.position);
        if (-position.z < halo.size || !(halo.layerMask & camera.GetCullingMask())) continue;
        next = WriteHalo(next, position, halo.size, FadeWhenClose(halo.color, -position.z / halo.size));
    }
    const auto vertexCount = static_cast<int>(next - first);
    buffer.ReleaseChunk(vertexCount);

    const CameraSpaceScope cameraSpace;
    buffer.DrawChunk(*bindings, vertexCount / kVerticesPerHalo * (kVerticesPerHalo - 2));
}

}  // namespace vexil
