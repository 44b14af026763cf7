/*
 * Draws a height field's debug lines: the edges of its triangles as an outline and, as parameters
 * ask, active edges and normals. Both entry points set up a `HeightFieldPainter`, which reads the
 * surface in the shape's frame and applies the pose as each line enters the buffer.
 */
#include "physics/collision/heightfield/HeightFieldQueries.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/heightfield/HeightFieldShape.h"

namespace ph {
namespace {

constexpr uint32_t kEdgeColor = 0xFFFF0000;
constexpr uint32_t kFaceNormalColor = 0xFF0000FF;
constexpr uint32_t kVertexNormalColor = 0xFFFF0000;

// Holds references only, so it must not outlive the drawing call that creates it.
struct HeightFieldPainter {
    void drawEdge(uint32_t edge) const {
        const PhSegment segment = surface.getEdgeSegment(edge).transformed(pose);
        buffer.addLine(segment.p0, segment.p1, kEdgeColor);
    }

    // The normal may have any length but zero; it is scaled to `length` before the pose is
    // applied.
    void drawNormal(const PhVec3& foot, const PhVec3& normal, float length, uint32_t color) const {
        buffer.addLine(pose.transform(foot), pose.transform(foot + normal.unit() * length), color);
    }

    void drawActiveEdges() const {
        const GridRange whole = surface.getWholeRange();
        whole.forEachVertex([&](uint32_t row, uint32_t column) {
            // Goes by the edges that belong to a vertex, with the whole grid as the limit at its
            // borders.
            for (const uint32_t edge : surface.getOwnEdges(row, column, whole)) {
                if (surface.isEdgeActive(edge)) drawEdge(edge);
            }
        });
    }

    void drawFaceNormals(float length) const {
        VisitHeightFieldTriangles(surface, PhBounds3::everything(), [&](uint32_t triangle) {
            drawNormal(surface.getTriangle(triangle).centroid(), surface.getFaceNormal(triangle), length,
                       kFaceNormalColor);
            return true;
        });
    }

    void drawVertexNormals(float length) const {
        for (uint32_t vertex = 0; vertex < surface.getNbRows() * surface.getNbColumns(); ++vertex) {
            if (!surface.isVertexActive(vertex)) continue;
            // Unlike the face normal, the vertex normal is turned toward the free side before it
            // is drawn.
            drawNormal(surface.getVertex(vertex), surface.toFreeSide(surface.getVertexNormal(vertex)), length,
                       kVertexNormalColor);
        }
    }

    const LowHeightField& surface;
    const PhMat34& pose;
    DebugGeometryBuffer& buffer;
};

}  // namespace

// The caller's colour is not used. An edge between two visited triangles is drawn twice, once from
// each.
void HeightFieldShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t) const {
    const HeightFieldPainter painter{surface, getGlobalPose(), buffer};
    VisitHeightFieldTriangles(surface, PhBounds3::everything(), [&](uint32_t triangle) {
        for (const uint32_t edge : surface.getTriangleEdges(triangle)) painter.drawEdge(edge);
        return true;
    });
}

void HeightFieldShape::drawDetails(DebugGeometryBuffer& buffer) const {
    using enum PhParameter;
    const HeightFieldPainter painter{surface, getGlobalPose(), buffer};
    if (sdkParameters.isOn(kVisualizeActiveEdges)) painter.drawActiveEdges();
    // A length of zero means that these normals are switched off.
    if (const float length = sdkParameters.getDrawingSize(kVisualizeFaceNormals); length != 0)
        painter.drawFaceNormals(length);
    if (const float length = sdkParameters.getDrawingSize(kVisualizeVertexNormals); length != 0)
        painter.drawVertexNormals(length);
}

}  // namespace ph
