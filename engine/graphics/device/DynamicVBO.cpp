/*
 * Lends out one pair of vertex and index arrays for geometry that is rebuilt for each draw. The
 * order is GetChunk, fill the arrays, ReleaseChunk with the counts really written, then DrawChunk.
 * Each GetChunk reuses the same storage, so it ends the use of the chunk before.
 */
#include "engine/graphics/device/DynamicVBO.h"

#include <algorithm>

#include "engine/graphics/device/GfxDevice.h"

namespace vexil {
namespace {

constexpr size_t kInitialVertexBytes = 32 * 1024;
constexpr size_t kInitialIndexCount = 4 * 1024;

}  // namespace

DynamicVBO::Chunk DynamicVBO::GetChunk(VertexChannelMask channels, int maxVertices, int maxIndices, ChunkMode mode) {
    m_Channels = channels;
    m_Mode = mode;
    // With zero counts, DrawChunk does nothing until ReleaseChunk has set them.
    m_VertexCount = m_IndexCount = 0;

    const size_t vertexBytes = static_cast<size_t>(maxVertices) * GetVertexByteSize(channels);
    // Never shrinks: 1,000 vertices of 24 bytes need 24,000, yet the array gets at least 32,768.
    // Growing may move it, which invalidates pointers handed out earlier.
    m_Vertices.resize(std::max({m_Vertices.size(), vertexBytes, kInitialVertexBytes}));
    m_Indices.resize(std::max({m_Indices.size(), static_cast<size_t>(maxIndices), kInitialIndexCount}));
    return {m_Vertices.data(), m_Indices.data()};
}

void DynamicVBO::ReleaseChunk(int vertexCount, int indexCount) {
    m_VertexCount = vertexCount;
    m_IndexCount = indexCount;
}

void DynamicVBO::DrawChunk(const ChannelAssigns& bindings, int triangleCount) {
    if (m_VertexCount == 0 || (IsIndexed() && m_IndexCount == 0)) return;

    GfxDevice& device = GetGfxDevice();
    device.GetVertexArrays().Setup(bindings, {reinterpret_cast<uintptr_t>(m_Vertices.data()), m_Channels});
    device.Draw({.topology = GetTopology(),
                 .indices = IsIndexed() ? m_Indices.data() : nullptr,
                 .indexCount = m_IndexCount,
                 .vertexCount = m_VertexCount,
                 .triangleCount = triangleCount});
}

Topology DynamicVBO::GetTopology() const {
    if (m_Mode == ChunkMode::kIndexedTriangles) return Topology::kTriangles;
    return m_Mode == ChunkMode::kQuads ? Topology::kQuads : Topology::kTriangleStrip;
}

}  // namespace vexil
