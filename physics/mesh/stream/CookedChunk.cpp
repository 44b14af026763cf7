/*
 * Opens a cooked mesh stream, checks its header and version, and only then passes the reader on to
 * the caller's body loader; a second function checks the loaded triangles.
 */
#include "physics/mesh/stream/CookedChunk.h"

#include <new>

#include "physics/foundation/Report.h"
#include "physics/geo/TriangleGeometry.h"
#include "physics/mesh/stream/StreamAdapters.h"

namespace ph {

bool loadOuterChunk(PhStream& stream, const OuterChunk& chunk, FunctionRef<bool(ChunkReader&)> loadBody) {
    StreamLoad source(stream);
    ChunkReader reader(source);
    const std::optional<uint32_t> version = reader.ReadOuterHeader(chunk.id);
    if (!version) return false;
    if (*version < chunk.oldestVersion) {
        PhFoundationReport(PhErrorCode::kInternalError,
                           "Loading %s mesh failed: Deprecated mesh cooking format. Please install and run the mesh "
                           "converter tool to convert your mesh to the new cooking format.",
                           chunk.meshKind);
        return false;
    }
    try {
        // `IsGood` is asked last, so that a read that failed unnoticed within `loadBody` still
        // makes the load fail.
        return loadBody(reader) && reader.IsGood();
    } catch (const std::bad_alloc&) {
        return false;
    }
}

// With 4 vertices, {0, 1, 4} fails the range test and {0, 1, 1} the test for repeats. An empty
// list passes.
bool areTrianglesSound(std::span<const TriangleIndices> triangles, size_t vertexCount) {
    return allBelow(flatIndices(triangles), vertexCount) && std::ranges::none_of(triangles, hasRepeatedIndex);
}

}  // namespace ph
