/*
 * Turns collision skeletons into debug lines, arrows and triangles. drawSkeleton places a source
 * skeleton with a full pose and scales its markers by a parameter, while drawTestedTriangles takes
 * a skeleton that is already posed for a test and only shifts it back into the world.
 */
#include "physics/scene/ccd/SkeletonDrawing.h"

#include "physics/collision/ccd/CCDPosedSkeleton.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/Parameters.h"

namespace ph {
namespace {

constexpr uint32_t kSkeletonColor = 0xFFFF00FF;
constexpr uint32_t kEdgeNormalColor = 0xFF00FF00;
constexpr uint32_t kSkeletonNormalColor = 0xFF00FFFF;

}  // namespace

void drawSkeleton(DebugGeometryBuffer& buffer, const SourceCCDSkeleton& skeleton, const PhMat34& pose) {
    constexpr PhVec3 kVertexMark{0, 0.01f, 0};
    constexpr float kVertexMarkLength = 0.1f;
    const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeCCDSkeletons);
    // A size of zero turns off the whole drawing, triangles included, although only the vertex
    // marks and the normals scale with it.
    if (size == 0) return;
    const auto drawNormal = [&](const PhVec3& foot, const PhVec3& normal, uint32_t color) {
        // Transforming both end points turns the normal along with the skeleton.
        buffer.addLine(pose.transform(foot), pose.transform(foot + normal * size), color);
    };

    const std::span<const PhVec3> vertices = skeleton.getVertices();
    for (const PhVec3& vertex : vertices) {
        buffer.addArrow(pose.transform(vertex), kVertexMark, kVertexMarkLength, size, kSkeletonColor);
    }
    for (const CCDSkeletonEdge& edge : skeleton.getEdges()) {
        const PhSegment ends{vertices[edge.vertex(false)], vertices[edge.vertex(true)]};
        drawNormal(ends.center(), edge.normal, kEdgeNormalColor);
    }
    for (size_t i = 0; i < skeleton.getTriangles().size(); ++i) {
        const PhTriangle corners = skeleton.getCorners(i);
        drawNormal(corners.centroid(), skeleton.getTriangles()[i].plane.normal, kSkeletonNormalColor);
        buffer.addTriangle(corners.transformed(pose), kSkeletonColor);
    }
}

void drawTestedTriangles(DebugGeometryBuffer& buffer, const CCDPosedSkeleton& skeleton, const PhVec3& origin) {
    for (const auto& triangle : skeleton.getTriangles()) {
        // The test's frame keeps the world's axes, so adding its origin is enough.
        buffer.addTriangle(skeleton.getCorners(triangle).transformed({.t = origin}), kSkeletonColor);
    }
}

}  // namespace ph
