#pragma once

#include <vector>

#include "engine/graphics/device/VertexArrays.h"

namespace vexil {

enum class ChunkMode {
    kIndexedTriangles,
    kTriangleStrip,
    kQuads,  ///< Four vertices each, making the triangles (1, 2, 0) and (2, 3, 0); at most DrawCall::kMaxQuads.
    kIndexedTriangleStrip,
};

/// The device's scratch buffer for geometry that is built anew for every draw. It holds one chunk at a time: get it,
/// fill it, release it, set a pass, draw it. Its memory only grows, so a steady frame allocates nothing.
class DynamicVBO {
public:
    struct Chunk {
        uint8_t* vertices;  ///< Room for the vertices, with their channels interleaved in channel order.
        uint16_t* indices;

        template <class Vertex>
        Vertex* GetVertices() const {
            return reinterpret_cast<Vertex*>(vertices);
        }
    };

    Chunk GetChunk(VertexChannelMask channels, int maxVertices, int maxIndices, ChunkMode mode);
    /// Says how much of the chunk was written.
    void ReleaseChunk(int vertexCount, int indexCount = 0);
    /// May be called once for each pass. `triangleCount` is for the frame statistics.
    void DrawChunk(const ChannelAssigns& bindings, int triangleCount);

    /// Gives back the memory that a large chunk took.
    void ReleaseMemory() { *this = {}; }

private:
    bool IsIndexed() const {
        return m_Mode == ChunkMode::kIndexedTriangles || m_Mode == ChunkMode::kIndexedTriangleStrip;
    }
    Topology GetTopology() const;

    std::vector<uint8_t> m_Vertices;
    std::vector<uint16_t> m_Indices;
    VertexChannelMask m_Channels = 0;
    ChunkMode m_Mode = ChunkMode::kIndexedTriangles;
    int m_VertexCount = 0;
    int m_IndexCount = 0;
};

}  // namespace vexil
