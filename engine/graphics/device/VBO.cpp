/*
 * Holds a mesh's interleaved vertices in memory, copies them to a GL buffer in static mode, and
 * draws them. New data goes through MapVertexStreams and then UnmapVertexStreams, which does the
 * upload. A draw either sets up the device's client arrays or binds a vertex array object that
 * recorded the same set-up earlier. Those objects fit one channel layout and are dropped when it
 * changes.
 */
#include "engine/graphics/device/VBO.h"

#include <algorithm>

#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "platform/GL.h"

// Between operations no array buffer and no vertex array object is bound, which is what drawing from memory needs.

namespace vexil {

void VBO::UpdateVertexData(const VertexStreamData& source) {
    VertexStreamData usable = source;
    // Cleared in the copy before the mask is taken, so size and packing agree: position, normal,
    // one UV set and tangent take 32 bytes a vertex, not 48.
    usable.channels[kChannelTangent] = nullptr;
    InterleaveVertexChannels(usable, MapVertexStreams(usable.GetChannelMask(), usable.vertexCount).data());
    UnmapVertexStreams();
}

void VBO::UpdateIndexData(const VertexStreamData& source) {
    m_Indices = source.indices;
    m_IndexSize = source.indexSize;
}

std::span<uint8_t> VBO::MapVertexStreams(VertexChannelMask channels, int vertexCount) {
    // Array objects hold the strides and offsets of the old layout. A new vertex count alone
    // leaves them valid.
    if (std::exchange(m_Channels, channels) != channels) DeleteArrayObjects();
    m_Vertices.resize(static_cast<size_t>(vertexCount) * GetVertexByteSize(channels));
    return m_Vertices;
}

void VBO::UnmapVertexStreams() {
    // The buffer is made at the first upload, or the first after Unload. A streaming VBO keeps
    // name 0 and returns below.
    if (IsVertexBufferLost()) gl.GenBuffers(1, &m_Buffer);
    if (m_Buffer == 0) return;

    gl.BindBuffer(GL_ARRAY_BUFFER, m_Buffer);
    gl.BufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(m_Vertices.size()), m_Vertices.data(), GL_STATIC_DRAW);
    gl.BindBuffer(GL_ARRAY_BUFFER, 0);

    FrameStats& stats = GetGfxDevice().GetFrameStats();
    ++stats.vertexUploads;
    stats.vertexUploadBytes += m_Vertices.size();
}

void VBO::Unload() {
    DeleteArrayObjects();
    if (m_Buffer != 0) gl.DeleteBuffers(1, &m_Buffer);
    m_Buffer = 0;
    m_Channels = 0;
    // Assigning a new vector releases the memory, which clear() would keep.
    m_Vertices = std::vector<uint8_t>();
}

// The offset is in bytes: with 16-bit indices, index 300 starts at byte 600.
void VBO::DrawIndexed(const ChannelAssigns& bindings, size_t firstIndexByte, const IndexRun& run) {
    if (m_Indices) Draw(bindings, static_cast<const uint8_t*>(m_Indices) + firstIndexByte, m_IndexSize, run);
}

void VBO::DrawWithIndices(const ChannelAssigns& bindings, const uint16_t* indices, const IndexRun& run) {
    Draw(bindings, indices, sizeof(uint16_t), run);
}

void VBO::Draw(const ChannelAssigns& bindings, const void* indices, int indexSize, const IndexRun& run) {
    if (m_Vertices.empty() || run.indexCount == 0) return;

    GfxDevice& device = GetGfxDevice();
    const bool usesTexGen = (device.GetPositionTexGenUnits() | device.GetNormalTexGenUnits()) != 0;
    // Objects are looked up by target mask alone, which cannot tell apart custom bindings or
    // generated coordinates, so those take the ordinary path.
    const bool usesArrayObject =
        gGraphicsCaps.hasVertexArrayObjects && m_Buffer != 0 && bindings.IsDefault() && !usesTexGen;
    if (usesArrayObject) {
        BindArrayObject(bindings);
    } else {
        SetupArrays(device.GetVertexArrays(), bindings);
    }
    device.Draw({.topology = run.isStrip ? Topology::kTriangleStrip : Topology::kTriangles,
                 .indices = indices,
                 .indexSize = indexSize,
                 .indexCount = run.indexCount,
                 .vertexCount = run.vertexCount,
                 .triangleCount = run.triangleCount});
    if (usesArrayObject) gl.BindVertexArray(0);
}

void VBO::SetupArrays(VertexArrays& arrays, const ChannelAssigns& bindings) const {
    if (m_Buffer == 0) {
        arrays.Setup(bindings, {reinterpret_cast<uintptr_t>(m_Vertices.data()), m_Channels});
        return;
    }
    // The pointer calls record the buffer bound at that moment, so it can be unbound straight
    // afterwards.
    gl.BindBuffer(GL_ARRAY_BUFFER, m_Buffer);
    arrays.Setup(bindings, {0, m_Channels});
    gl.BindBuffer(GL_ARRAY_BUFFER, 0);
}

void VBO::BindArrayObject(const ChannelAssigns& bindings) {
    const auto known = std::ranges::find(m_ArrayObjects, bindings.GetTargetMask(), &ArrayObject::targetMask);
    if (known != m_ArrayObjects.end()) {
        gl.BindVertexArray(known->name);
        return;
    }
    GLuint name = 0;
    gl.GenVertexArrays(1, &name);
    gl.BindVertexArray(name);
    m_ArrayObjects.push_back({bindings.GetTargetMask(), name});

    // A new array object starts with every array disabled, so it needs a fresh tracker; the
    // device's tracker describes the arrays outside any object.
    VertexArrays arraysOfNewObject;
    SetupArrays(arraysOfNewObject, bindings);
}

void VBO::DeleteArrayObjects() {
    for (const ArrayObject& object : m_ArrayObjects) gl.DeleteVertexArrays(1, &object.name);
    m_ArrayObjects.clear();
}

}  // namespace vexil
