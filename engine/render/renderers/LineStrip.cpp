#include "engine/render/renderers/LineStrip.h"

#include <algorithm>

#include "base/memory/FrameVector.h"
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

/// A segment as the camera sees it, from either end.
struct SeenSegment {
    Vector3f side;     ///< The unit vector across; zero where the segment has no direction on the screen.
    float length = 0;  ///< At the distance of the point at hand.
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
    ColoredVertex* const begin = vertices;
    FrameVector<Vector3f> corners(points.size());
    std::ranges::transform(points, corners.begin(),
                           [&](const Vector3f& point) { return toCamera.MultiplyPoint3(point); });
    const size_t last = corners.size() - 1;
    FrameVector<SeenSegment> segments(last);
    for (size_t i = 0; i < last; ++i) {
        segments[i] = LookAt(orthographic ? -Vector3f::kZAxis : corners[i], corners[i] - corners[i + 1]);
        // Between points at one place on the screen, the line goes on as before.
        if (segments[i].length == 0 && i > 0) segments[i] = segments[i - 1];
    }
    const auto first = std::ranges::find_if(segments, [](const SeenSegment& segment) { return segment.length > 0; });
    if (first != segments.end()) std::fill(segments.begin(), first, SeenSegment(*first));

    // A line that ends where it began, but for rounding, is closed, and has a corner there as anywhere else.
    constexpr float kRounding = 0.01f;  // Of the width.
    const bool isClosed = line.startWidth == line.endWidth &&
                          Magnitude(corners.front() - corners.back()) <= kRounding * std::abs(line.startWidth);
    for (size_t i = 0; i <= last; ++i) {
        const SeenSegment& before = segments[i > 0 ? i - 1 : isClosed ? last - 1 : 0];
        const SeenSegment& after = segments[i < last ? i : isClosed ? 0 : last - 1];
        const float t = static_cast<float>(i) / static_cast<float>(last);
        const float halfWidth = Lerp(line.startWidth, line.endWidth, t) / 2;
        const ColorRGBA32 color = GetColor(line, t);
        const auto write = [&](const Vector3f& toEdge) {
            *vertices++ = {corners[i] - toEdge, color, {t, 1}};
            *vertices++ = {corners[i] + toEdge, color, {t, 0}};
        };

        // At a corner the edges meet between both segments, and no farther along than the longer one reaches.
        const Vector3f middle = before.side + after.side;
        const float straightness = Magnitude(middle);  // From 2 down to 0, where the line turns back.
        const float reach = std::sqrt(1 + Sqr(std::max(before.length, after.length) / halfWidth));
        const float mitre = std::min(2 / straightness, reach);
        if (mitre <= kLongestMitre) {
            write((straightness > 0 ? middle / straightness * mitre : after.side) * halfWidth);
        } else {
            // That would be too far out, so the ribbon folds over. It shows its front on both sides of the fold.
            const float cosine = Dot(before.side, after.side);
            const Vector3f fold = (before.side - after.side) / (1 - cosine) * halfWidth;
            write(fold);
            write(-fold);
        }
    }
    return static_cast<int>(vertices - begin);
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
