/*
 * Puts checks in place of GL's two draw calls, so that nothing is drawn but each draw's vertex
 * reads are still tested. A check finds the highest vertex a draw would use, then asks GL where
 * each enabled array lies and how far that vertex reaches into it. Arrays in a buffer are compared
 * with its size, and those in plain memory are read through.
 */
#include "tests/game/abuse/DryDrawing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "platform/GL.h"

namespace vexil {
namespace {

/// The names under which GL tells of one of its arrays.
struct ArrayQueries {
    GLenum array, pointer, stride, buffer;
    GLenum size;  ///< 0 for normals, which always have three components.
    size_t componentBytes;
};

constexpr ArrayQueries kPositions{GL_VERTEX_ARRAY,        GL_VERTEX_ARRAY_POINTER,
                                  GL_VERTEX_ARRAY_STRIDE, GL_VERTEX_ARRAY_BUFFER_BINDING,
                                  GL_VERTEX_ARRAY_SIZE,   sizeof(float)};
constexpr ArrayQueries kNormals{
    GL_NORMAL_ARRAY, GL_NORMAL_ARRAY_POINTER, GL_NORMAL_ARRAY_STRIDE, GL_NORMAL_ARRAY_BUFFER_BINDING, 0, sizeof(float)};
constexpr ArrayQueries kColors{GL_COLOR_ARRAY,        GL_COLOR_ARRAY_POINTER,
                               GL_COLOR_ARRAY_STRIDE, GL_COLOR_ARRAY_BUFFER_BINDING,
                               GL_COLOR_ARRAY_SIZE,   sizeof(uint8_t)};
constexpr ArrayQueries kTexCoords{GL_TEXTURE_COORD_ARRAY,        GL_TEXTURE_COORD_ARRAY_POINTER,
                                  GL_TEXTURE_COORD_ARRAY_STRIDE, GL_TEXTURE_COORD_ARRAY_BUFFER_BINDING,
                                  GL_TEXTURE_COORD_ARRAY_SIZE,   sizeof(float)};

/// Vertices in the engine's own memory are copied here, so that the sanitizer sees them being read.
std::vector<uint8_t> gCopiedVertices;

// GL tells the size of the bound buffer only, so this one is bound for the question and the
// engine's binding is put back.
size_t GetBufferSize(GLuint buffer) {
    const GLint bound = GetGLInteger(GL_ARRAY_BUFFER_BINDING);
    GLint size = 0;
    gl.BindBuffer(GL_ARRAY_BUFFER, buffer);
    gl.GetBufferParameteriv(GL_ARRAY_BUFFER, GL_BUFFER_SIZE, &size);
    gl.BindBuffer(GL_ARRAY_BUFFER, bound);
    return size;
}

void CheckArray(const ArrayQueries& queries, size_t lastVertex) {
    if (!gl.IsEnabled(queries.array)) return;
    void* pointer = nullptr;
    gl.GetPointerv(queries.pointer, &pointer);
    const size_t elementBytes = (queries.size ? GetGLInteger(queries.size) : 3) * queries.componentBytes;
    // A stride of 0 means tightly packed, hence the maximum. The last vertex needs only its own
    // components, not a full stride: three floats at stride 32 with last vertex 9 take 9 * 32 + 12
    // = 300 bytes.
    const size_t bytes = lastVertex * std::max<size_t>(GetGLInteger(queries.stride), elementBytes) + elementBytes;

    // With a buffer, the pointer is an offset into it and counts towards the bytes needed.
    if (const GLuint buffer = GetGLInteger(queries.buffer)) {
        EXPECT_LE(reinterpret_cast<uintptr_t>(pointer) + bytes, GetBufferSize(buffer)) << "a draw leaves its buffer";
    } else {
        const auto* first = static_cast<const uint8_t*>(pointer);
        gCopiedVertices.assign(first, first + bytes);
    }
}

void CheckArrays(size_t lastVertex) {
    for (const ArrayQueries& queries : {kPositions, kNormals, kColors}) CheckArray(queries, lastVertex);

    // Each texture unit has its own coordinate array, and the queries answer for the active unit.
    // The engine's choice is restored afterwards.
    const GLint active = GetGLInteger(GL_CLIENT_ACTIVE_TEXTURE);
    for (int unit = 0, count = GetGLInteger(GL_MAX_TEXTURE_UNITS); unit < count; ++unit) {
        gl.ClientActiveTexture(GL_TEXTURE0 + unit);
        CheckArray(kTexCoords, lastVertex);
    }
    gl.ClientActiveTexture(active);
}

// The count must be above 0, as an empty range has no highest element to read. The indices are
// read through the pointer itself, so it must be an address in memory.
template <class Index>
size_t FindHighest(const void* indices, GLsizei count) {
    const auto* first = static_cast<const Index*>(indices);
    return *std::max_element(first, first + count);
}

void CheckDrawArrays(GLenum, GLint first, GLsizei count) {
    // A draw of 6 vertices from vertex 4 ends at vertex 9.
    if (count > 0) CheckArrays(first + count - 1);
}

void CheckDrawElements(GLenum, GLsizei count, GLenum type, const void* indices) {
    if (count <= 0) return;
    // Every type but GL_UNSIGNED_INT is read as 16-bit indices.
    CheckArrays(type == GL_UNSIGNED_INT ? FindHighest<uint32_t>(indices, count)
                                        : FindHighest<uint16_t>(indices, count));
}

}  // namespace

// The replacements stay in force for all later draws, as the former functions are not kept.
void DrawDryly() {
    gl.DrawArrays = CheckDrawArrays;
    gl.DrawElements = CheckDrawElements;
}

}  // namespace vexil
