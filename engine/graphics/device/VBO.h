#pragma once

#include <span>
#include <vector>

#include "engine/graphics/device/VertexArrays.h"

namespace vexil {

/// A run of indices to draw. The triangle and vertex counts are for the frame statistics.
struct IndexRun {
    int indexCount = 0;
    bool isStrip = false;
    int triangleCount = 0;
    int vertexCount = 0;
};

/// The vertices of one mesh, interleaved. It keeps them in memory and, unless it streams, in a GL buffer too; the
/// indices stay with the mesh. Tangents are left out.
class VBO {
public:
    enum class Mode {
        kStatic,
        kStreaming,  ///< For vertices that change every frame: they are drawn straight from memory.
    };

    explicit VBO(Mode mode = Mode::kStatic) : m_Mode(mode) {}
    ~VBO() { Unload(); }
    VBO(const VBO&) = delete;
    VBO& operator=(const VBO&) = delete;

    /// Copies the channels of `source`.
    void UpdateVertexData(const VertexStreamData& source);
    /// Only notes where the indices of `source` are; they must stay there for as long as they are drawn.
    void UpdateIndexData(const VertexStreamData& source);

    /// Makes room for vertices that the caller writes itself, and sends them on with UnmapVertexStreams. The bytes
    /// keep their values while the layout stays the same.
    std::span<uint8_t> MapVertexStreams(VertexChannelMask channels, int vertexCount);
    void UnmapVertexStreams();

    /// Inputs that `bindings` feed from a channel the buffer lacks get GL's defaults.
    void DrawIndexed(const ChannelAssigns& bindings, size_t firstIndexByte, const IndexRun& run);
    /// The same with the caller's indices.
    void DrawWithIndices(const ChannelAssigns& bindings, const uint16_t* indices, const IndexRun& run);

    /// Frees the vertices, in GL and in memory.
    void Unload();
    /// Whether the vertices should be in a GL buffer and are not.
    bool IsVertexBufferLost() const { return m_Mode == Mode::kStatic && m_Buffer == 0; }

    VertexChannelMask GetChannelMask() const { return m_Channels; }
    /// The vertices in memory, laid out as GetChannelMask says.
    std::span<const uint8_t> GetVertexData() const { return m_Vertices; }
    /// 2 or 4 bytes.
    int GetIndexSize() const { return m_IndexSize; }

private:
    /// A GL vertex array object that remembers the array set-up for some default bindings.
    struct ArrayObject {
        uint32_t targetMask;
        uint32_t name;
    };

    void Draw(const ChannelAssigns& bindings, const void* indices, int indexSize, const IndexRun& run);
    void SetupArrays(VertexArrays& arrays, const ChannelAssigns& bindings) const;
    void BindArrayObject(const ChannelAssigns& bindings);
    void DeleteArrayObjects();

    Mode m_Mode;
    VertexChannelMask m_Channels = 0;
    std::vector<uint8_t> m_Vertices;
    uint32_t m_Buffer = 0;
    std::vector<ArrayObject> m_ArrayObjects;
    const void* m_Indices = nullptr;
    int m_IndexSize = 2;
};

}  // namespace vexil
