/*
 * Submits draw calls to GL and builds immediate-mode drawing on top of them. Draw expects the
 * vertex arrays to be set up; it brings the pending matrices up to date, submits and records
 * statistics. Immediate vertices gather in m_Immediate, between ImmediateBegin and ImmediateEnd,
 * with the current colour and texture coordinates copied into each. They go through the same Draw
 * when the list ends or is full.
 */
#include <algorithm>

#include "base/Clock.h"
#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "platform/GL.h"

namespace vexil {
namespace {

constexpr int kIndicesPerQuad = 6;
/// A whole number of triangles, of quads and of lines, and even, so that a strip keeps its winding when it goes on.
constexpr size_t kMaxImmediateVertices = 252;

// Built on first use and never changed afterwards, so the pointer stays valid. Quad 1 contributes
// 5, 6, 4, 6, 7, 4. The indices have 16 bits, so kMaxQuads may not exceed 16384.
const uint16_t* GetQuadIndices() {
    static const std::vector<uint16_t> indices = [] {
        std::vector<uint16_t> list;
        for (int quad = 0; quad < DrawCall::kMaxQuads; ++quad) {
            for (const int corner : {1, 2, 0, 2, 3, 0}) list.push_back(static_cast<uint16_t>(4 * quad + corner));
        }
        return list;
    }();
    return indices.data();
}

GLenum ToGL(Topology topology) {
    if (topology == Topology::kLines) return GL_LINES;
    return topology == Topology::kTriangleStrip ? GL_TRIANGLE_STRIP : GL_TRIANGLES;
}

void Submit(const DrawCall& call) {
    if (call.topology == Topology::kQuads) {
        // Quads use the shared index list and ignore any indices in the call. An incomplete last
        // quad is dropped, as are quads beyond kMaxQuads.
        const int quads = std::min(call.vertexCount / 4, DrawCall::kMaxQuads);
        gl.DrawElements(GL_TRIANGLES, quads * kIndicesPerQuad, GL_UNSIGNED_SHORT, GetQuadIndices());
    } else if (!call.indices) {
        gl.DrawArrays(ToGL(call.topology), 0, call.vertexCount);
    } else if (call.indexSize == 2) {
        gl.DrawElements(ToGL(call.topology), call.indexCount, GL_UNSIGNED_SHORT, call.indices);
    } else if (gGraphicsCaps.has32BitIndices) {
        gl.DrawElements(ToGL(call.topology), call.indexCount, GL_UNSIGNED_INT, call.indices);
    } else {
        LogError("32-bit indices are not supported by this graphics device");
    }
}

int CountTriangles(Topology topology, int vertexCount) {
    if (topology == Topology::kTriangles) return vertexCount / 3;
    // Four vertices of a quad make two triangles, hence half the count; a line of two vertices
    // counts as one. A strip of 6 vertices has 4 triangles.
    return topology == Topology::kTriangleStrip ? vertexCount - 2 : vertexCount / 2;
}

/// Immediate vertices have one pair of texture coordinates, which every unit reads.
const ChannelAssigns& GetImmediateBindings() {
    static const ChannelAssigns bindings = [] {
        ChannelAssigns all;
        all.Bind(kChannelPosition, kTargetVertex);
        all.Bind(kChannelColor, kTargetColor);
        for (int unit = 0; unit < kMaxTextureUnits; ++unit) all.Bind(kChannelTexCoord0, TexCoordTarget(unit));
        return all;
    }();
    return bindings;
}

}  // namespace

void GfxDevice::Draw(const DrawCall& call) {
    ApplyModelViewMatrix();
    ApplyTextureMatrices();
    // The clock starts after the matrices are sent, so the time is that of the submission alone.
    const double start = TimeSinceLaunch();
    Submit(call);
    m_Stats.draws.Add(call.triangleCount, call.vertexCount, TimeSinceLaunch() - start);
}

void GfxDevice::ImmediateBegin(Topology topology) {
    m_Immediate.topology = topology;
    // The current colour and texture coordinates survive from earlier lists.
    m_Immediate.vertices.clear();
}

void GfxDevice::ImmediateColor(const ColorRGBAf& color) {
    const auto toByte = [](float channel) { return SaturatingCast<uint8_t>(channel * 255); };
    m_Immediate.current.color = {toByte(color.r), toByte(color.g), toByte(color.b), toByte(color.a)};
}

void GfxDevice::ImmediateTexCoordAll(float s, float t) {
    m_Immediate.current.uv = {s, t};
}

void GfxDevice::ImmediateVertex(float x, float y, float z) {
    std::vector<ColoredVertex>& vertices = m_Immediate.vertices;
    // A full list is drawn when a further vertex arrives, not when it fills up. For a strip, the
    // last two vertices are copied first, since ImmediateEnd clears the list, and then start the
    // next part: 252 vertices draw 250 triangles, and the new vertex completes the 251st.
    if (vertices.size() == kMaxImmediateVertices) {
        const std::array lastEdge = {vertices[kMaxImmediateVertices - 2], vertices.back()};
        ImmediateEnd();
        if (m_Immediate.topology == Topology::kTriangleStrip) vertices.assign(lastEdge.begin(), lastEdge.end());
    }
    m_Immediate.current.position = {x, y, z};
    vertices.push_back(m_Immediate.current);
}

void GfxDevice::ImmediateEnd() {
    std::vector<ColoredVertex>& vertices = m_Immediate.vertices;
    if (vertices.empty()) return;

    const auto count = static_cast<int>(vertices.size());
    // The arrays point straight into the vector, so it may not be changed until Draw has returned.
    m_VertexArrays.Setup(GetImmediateBindings(),
                         {reinterpret_cast<uintptr_t>(vertices.data()), ColoredVertex::kChannels});
    Draw({.topology = m_Immediate.topology,
          .vertexCount = count,
          .triangleCount = CountTriangles(m_Immediate.topology, count)});
    // Clearing keeps the capacity for the next list. The topology is kept too, which lets
    // ImmediateVertex carry on after a flush.
    vertices.clear();
}

}  // namespace vexil
