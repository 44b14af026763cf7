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

/// The cosine of the sharpest turn at which the edges of two segments meet; beyond, that would be too far out, and each
/// segment ends on its own.
constexpr float kSharpestMitre = 2 / (kLongestMitre * kLongestMitre) - 1;

/// A segment as the camera sees it from one of its points.
struct SeenSegment {
    Vector3f side;     ///< The unit vector across; zero where the segment has no direction on the screen.
    float length = 0;  ///< At the point's distance.
};

SeenSegment LookAt(const Vector3f& sight, const Vector3f& segment) {
    Vector3f side = Cross(sight, segment);
    side.z = 0;
    const float length = Magnitude(side);
    return length > 0 ? SeenSegment{side / length, length / std::abs(sight.z)} : SeenSegment{};
}

}  // namespace

ColorRGBA32 Gradient::Evaluate(float t) const {
    // The top two of 18 bits pick the segment, and the next eight are the weight within it.
    constexpr float kLargestKey = (1 << 18) - 1;
    const auto key = SaturatingCast<uint32_t>(Clamp01(t) * kLargestKey);
    return ColorRGBA32::Lerp(m_Color[key >> 16], m_Color[(key >> 16) + 1], static_cast<int>(key >> 8 & 0xFF));
}

int BuildLineStrip(const LineParameters& line, const Matrix4x4f& toCamera, std::span<const Vector3f> points,
                   ColoredVertex* vertices, bool orthographic) {
    ColoredVertex* const first = vertices;
    Vector3f next = toCamera.MultiplyPoint3(points.front());
    Vector3f previous = next;
    SeenSegment last;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vector3f point = next;
        if (i + 1 < points.size()) next = toCamera.MultiplyPoint3(points[i + 1]);
        const Vector3f sight = orthographic ? -Vector3f::kZAxis : point;
        SeenSegment before = LookAt(sight, previous - point);
        SeenSegment after = LookAt(sight, point - next);
        previous = point;
        // An end, and a point that its neighbour repeats, are as wide as the segment beside them.
        if (before.side == Vector3f::kZero) before = after.side == Vector3f::kZero ? last : after;
        if (after.side == Vector3f::kZero) after = before;
        last = after;

        const float t = static_cast<float>(i) / static_cast<float>(points.size() - 1);
        const float halfWidth = Lerp(line.startWidth, line.endWidth, t) / 2;
        const ColorRGBA32 color = GetColor(line, t);
        const auto write = [&](const Vector3f& side) {
            *vertices++ = {point - side * halfWidth, color, {t, 1}};
            *vertices++ = {point + side * halfWidth, color, {t, 0}};
        };
        if (const float cosine = Dot(before.side, after.side); cosine > kSharpestMitre) {
            // The edges meet no farther along than the shorter segment reaches. Else the small steps of a path that a
            // finger has drawn would make it wider, and give it spurs.
            const float mitre = std::sqrt(2 / (1 + cosine));
            const float reach = std::sqrt(1 + Sqr(std::min(before.length, after.length) / halfWidth));
            write((before.side + after.side) / std::sqrt(2 + 2 * cosine) * std::min(mitre, reach));
        } else {
            write(before.side);
            write(after.side);
        }
    }
    return static_cast<int>(vertices - first);
}

void DrawLineStrip(const LineParameters& line, const Matrix4x4f& toWorld, std::span<const Vector3f> points,
                   const ChannelAssigns& bindings) {
    if (points.size() < 2) return;

    const int maxVertices = kMaxVerticesPerLinePoint * static_cast<int>(points.size());
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    const DynamicVBO::Chunk chunk =
        buffer.GetChunk(ColoredVertex::kChannels, maxVertices, 0, ChunkMode::kTriangleStrip);
    const Camera& camera = *GetRenderManager().GetCurrentCamera();
    const int vertexCount = BuildLineStrip(line, camera.GetWorldToCameraMatrix() * toWorld, points,
                                           chunk.GetVertices<ColoredVertex>(), camera.GetSettings().orthographic);
    buffer.ReleaseChunk(vertexCount);

    const CameraSpaceScope cameraSpace;
    buffer.DrawChunk(bindings, vertexCount - 2);
}

}  // namespace vexil
