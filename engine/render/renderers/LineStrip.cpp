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

float GetHalfWidth(const LineParameters& line, float t) {
    return Lerp(line.startWidth, line.endWidth, t) / 2;
}

/// A frame or a ring ends exactly where it begins, also if what was reckoned was rounded.
void JoinEnds(const LineParameters& line, std::span<Vector3f> points) {
    constexpr float kLargestGap = 0.01f;  // In half widths.
    const float gap = Magnitude(points.front() - points.back());
    if (gap <= kLargestGap * std::abs(GetHalfWidth(line, 0))) points.back() = points.front();
}

/// Makes one corner of a few points that all but coincide between longer segments. The short way from one to the next
/// says nothing about where the line goes. The ends stay, and so do lines of many small steps.
void MergeCloseCorners(const LineParameters& line, std::span<Vector3f> points) {
    const size_t count = points.size();
    for (size_t begin = 0, end; begin < count; begin = end) {
        const float t = static_cast<float>(begin) / static_cast<float>(count - 1);
        const float shortest = std::abs(GetHalfWidth(line, t)) / 4;
        float length = 0;
        for (end = begin + 1; end < count; ++end) {
            const float step = Magnitude(points[end] - points[end - 1]);
            if (step >= shortest) break;
            length += step;
        }
        if (length >= shortest || (begin == 0 && end == count)) continue;
        std::ranges::fill(points.subspan(begin, end - begin), Vector3f(points[end == count ? count - 1 : begin]));
    }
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
    FrameVector<Vector3f> corners(points.size());
    std::ranges::transform(points, corners.begin(),
                           [&](const Vector3f& point) { return toCamera.MultiplyPoint3(point); });
    JoinEnds(line, corners);
    MergeCloseCorners(line, corners);

    ColoredVertex* const first = vertices;
    Vector3f previous = corners.front();
    Vector3f afterEnd = corners.back();
    if (previous == afterEnd && line.startWidth == line.endWidth) {
        // A closed line has a corner at its end as anywhere else, also if it stays there for some points. Ends of two
        // widths can't share one.
        for (const Vector3f& corner : corners) {
            if (corner == corners.front()) continue;
            if (afterEnd == corners.front()) afterEnd = corner;
            previous = corner;
        }
    }
    SeenSegment last;
    for (size_t i = 0, next = 0; i < corners.size(); ++i) {
        const Vector3f& point = corners[i];
        if (i > 0 && corners[i - 1] != point) previous = corners[i - 1];
        while (next + 1 < corners.size() && (next < i || corners[next] == point)) ++next;
        const Vector3f sight = orthographic ? -Vector3f::kZAxis : point;
        SeenSegment before = LookAt(sight, previous - point);
        SeenSegment after = LookAt(sight, point - (corners[next] == point ? afterEnd : corners[next]));
        // An end is as wide as the segment beside it.
        if (before.side == Vector3f::kZero) before = after.side == Vector3f::kZero ? last : after;
        if (after.side == Vector3f::kZero) after = before;
        last = after;

        const float t = static_cast<float>(i) / static_cast<float>(points.size() - 1);
        const float halfWidth = GetHalfWidth(line, t);
        const ColorRGBA32 color = GetColor(line, t);
        const auto write = [&](const Vector3f& side) {
            *vertices++ = {point - side * halfWidth, color, {t, 1}};
            *vertices++ = {point + side * halfWidth, color, {t, 0}};
        };
        if (const float cosine = Dot(before.side, after.side); cosine > kSharpestMitre) {
            // The edges meet no farther along than the longer segment reaches. Else the small steps of a path that a
            // finger has drawn would make it wider.
            const float mitre = std::sqrt(2 / (1 + cosine));
            const float reach = std::sqrt(1 + Sqr(std::max(before.length, after.length) / halfWidth));
            write((before.side + after.side) / std::sqrt(2 + 2 * cosine) * std::min(mitre, reach));
        } else {
            if (i > 0) write(before.side);  // A closed line fills that corner at its end.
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
