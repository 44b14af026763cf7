#include "engine/render/renderers/LineStrip.h"

#include "engine/graphics/device/DynamicVBO.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/camera/RenderManager.h"

namespace vexil {
namespace {

ColorRGBA32 GetColor(const LineParameters& line, float t) {
    if (line.gradient) return line.gradient->Evaluate(t);
    return Lerp(ColorRGBAf::FromColorRGBA32(line.m_StartColor), ColorRGBAf::FromColorRGBA32(line.m_EndColor), t)
        .ToColorRGBA32();
}

/// The unit vector across the line as the camera sees it; zero where the line has no direction on the screen.
Vector3f GetSideways(const Vector3f& sight, const Vector3f& direction) {
    Vector3f side = Cross(sight, direction);
    side.z = 0;
    const float length = Magnitude(side);
    return length > 0 ? side / length : Vector3f::kZero;
}

}  // namespace

ColorRGBA32 Gradient::Evaluate(float t) const {
    // The top two of 18 bits pick the segment, and the next eight are the weight within it.
    constexpr float kLargestKey = (1 << 18) - 1;
    const auto key = SaturatingCast<uint32_t>(Clamp01(t) * kLargestKey);
    return ColorRGBA32::Lerp(m_Color[key >> 16], m_Color[(key >> 16) + 1], static_cast<int>(key >> 8 & 0xFF));
}

void BuildLineStrip(const LineParameters& line, const Matrix4x4f& toCamera, std::span<const Vector3f> points,
                    ColoredVertex* vertices, bool orthographic) {
    Vector3f next = toCamera.MultiplyPoint3(points.front());
    Vector3f sideways = Vector3f::kZero;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vector3f point = next;
        if (i + 1 < points.size()) {
            next = toCamera.MultiplyPoint3(points[i + 1]);
            // The last point, and one that the next one repeats, are as wide as the segment before them.
            const Vector3f side = GetSideways(orthographic ? -Vector3f::kZAxis : point, point - next);
            if (side != Vector3f::kZero) sideways = side;
        }
        const float t = static_cast<float>(i) / static_cast<float>(points.size() - 1);
        const Vector3f offset = sideways * (Lerp(line.startWidth, line.endWidth, t) / 2);
        const ColorRGBA32 color = GetColor(line, t);
        *vertices++ = {point - offset, color, {t, 1}};
        *vertices++ = {point + offset, color, {t, 0}};
    }
}

void DrawLineStrip(const LineParameters& line, const Matrix4x4f& toWorld, std::span<const Vector3f> points,
                   const ChannelAssigns& bindings) {
    if (points.size() < 2) return;

    const int vertexCount = 2 * static_cast<int>(points.size());
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    const DynamicVBO::Chunk chunk =
        buffer.GetChunk(ColoredVertex::kChannels, vertexCount, 0, ChunkMode::kTriangleStrip);
    const Camera& camera = *GetRenderManager().GetCurrentCamera();
    BuildLineStrip(line, camera.GetWorldToCameraMatrix() * toWorld, points, chunk.GetVertices<ColoredVertex>(),
                   camera.GetSettings().orthographic);
    buffer.ReleaseChunk(vertexCount);

    const CameraSpaceScope cameraSpace;
    buffer.DrawChunk(bindings, vertexCount - 2);
}

}  // namespace vexil
