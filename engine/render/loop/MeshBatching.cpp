/*
 * Splits a list of sub-meshes into runs of neighbours that one draw call can cover, and draws each
 * run. `RenderBatch` takes a run from the front, chosen by `FindStaticRun` or `FindDynamicRun`,
 * draws it and goes on with the rest, so the order never changes. `IndexWriter` joins the indices
 * of a longer run; a dynamic run also has its vertices moved to camera space. The limits used to
 * find a run are what keeps the writer inside its buffer.
 */
#include "engine/render/loop/MeshBatching.h"

#include <bit>

#include "base/Clock.h"
#include "engine/graphics/device/DynamicVBO.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/TransformVertices.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/render/culling/SceneNode.h"
#include "engine/render/renderers/SubMeshDrawing.h"
#include "engine/scene/Transform.h"
#include "engine/settings/BuildSettings.h"

namespace vexil {
namespace {

using Run = std::span<const BatchEntry>;

/// Vertices times channels. Transforming more would cost more than the draw call saves.
constexpr uint32_t kMaxDynamicAttributes = 900;
// Also the index space that `DrawDynamicRun` requests, so `FindRun` must never let a run exceed
// it.
constexpr uint32_t kMaxDynamicIndices = 900;
/// As many as 16-bit indices reach. A mesh may have far more vertices than indices.
constexpr uint32_t kMaxDynamicVertices = 1 << 16;
constexpr uint32_t kMaxStaticIndices = 12287;
/// Two indices join a strip to the one before, and one more evens its length.
constexpr uint32_t kMaxJoinIndices = 3;

bool IsStrip(const BatchEntry& entry) {
    return entry.subMesh->isTriStrip != 0;
}

/// The index lists of a run, joined into one.
class IndexWriter {
public:
    // The output is not checked for room; `FindRun` has already limited what a run can write.
    explicit IndexWriter(uint16_t* output) : m_Output(output) {}

    // Strips are joined by repeating indices, which gives triangles without area. Strip 0 1 2 3 4
    // gets a second 4 to make six indices. If the next is 10 11 12, then 4 and 10 are written
    // first, so it starts at position 8, which is even, and it ends with a second 12: twelve
    // indices in all. Lists are simply written one after another.
    void Append(const BatchEntry& entry, int offset) {
        const std::span<const uint16_t> indices = entry.mesh->GetSubMeshIndexData(*entry.subMesh);
        m_Run.isStrip = IsStrip(entry);
        if (m_Run.isStrip && m_Run.indexCount > 0) {
            RepeatLast();
            Write(indices.front() + offset);
        }
        for (const uint16_t index : indices) Write(index + offset);
        // The next strip must start on an even index to keep its winding.
        if (m_Run.isStrip && indices.size() % 2 != 0) RepeatLast();

        m_Run.triangleCount += static_cast<int>(entry.subMesh->triangleCount);
        m_Run.vertexCount += static_cast<int>(entry.subMesh->vertexCount);
    }

    const IndexRun& GetRun() const { return m_Run; }

private:
    void Write(int index) { m_Output[m_Run.indexCount++] = static_cast<uint16_t>(index); }
    void RepeatLast() { Write(m_Output[m_Run.indexCount - 1]); }

    uint16_t* m_Output;
    IndexRun m_Run;
};

// For a strip the count includes the triangles without area: twelve indices count as ten
// triangles. The time covers only the joining on the CPU, because both callers record before they
// draw.
void RecordBatch(Run run, const IndexRun& indices, double startTime) {
    FrameStats& stats = GetGfxDevice().GetFrameStats();
    stats.batches.Add(indices.isStrip ? indices.indexCount - 2 : indices.indexCount / 3, indices.vertexCount,
                      TimeSinceLaunch() - startTime);
    stats.batchedObjects += static_cast<int>(run.size());
}

/// The entries from the first on that are alike and that `canMerge` accepts; at least the first.
Run FindRun(Run entries, uint32_t maxIndices, auto canMerge) {
    const BatchEntry& first = entries.front();
    uint32_t indexCount = 0;
    size_t length = 0;
    for (const BatchEntry& entry : entries) {
        // Counts the worst case, so the real number is never higher. Lists are charged for joins
        // too, though they need none: 23 lists of 36 indices come to 37 + 22 * 39 = 895, and a
        // 24th would pass 900.
        indexCount += entry.subMesh->indexCount + (length == 0 ? 1 : kMaxJoinIndices);
        const bool isAlike = entry.staticBatchIndex == first.staticBatchIndex && IsStrip(entry) == IsStrip(first) &&
                             entry.node->transformType == first.node->transformType;
        // The run ends at the first entry that does not fit, since skipping it would change the
        // order. `canMerge` stays last because the dynamic one adds up vertices, and should see
        // only entries that passed the other tests.
        if (!isAlike || indexCount > maxIndices || !entry.mesh->Uses16BitIndices() || !canMerge(entry)) break;
        ++length;
    }
    // Even an entry that fails every test makes a run of one, which is drawn unmerged. Without
    // this `RenderBatch` would never advance.
    return entries.first(std::max<size_t>(length, 1));
}

Run FindStaticRun(Run entries) {
    const Matrix4x4f& root = entries.front().node->worldMatrix;
    // One matrix is set for the whole run, so the parts must agree on it exactly.
    return FindRun(entries, kMaxStaticIndices,
                   [&](const BatchEntry& entry) { return entry.node->worldMatrix == root; });
}

Run FindDynamicRun(Run entries, VertexChannelMask channels) {
    const bool isAllowed = GetBuildSettings().enableDynamicBatching && (channels & ChannelBit(kChannelPosition));
    uint32_t vertexCount = 0;
    return FindRun(entries, kMaxDynamicIndices, [&](const BatchEntry& entry) {
        // A channel that the mesh lacks could not be copied to the shared buffer.
        const bool hasAllChannels = (entry.buffer->GetChannelMask() & channels) == channels;
        vertexCount += entry.subMesh->vertexCount;
        // With three channels a sub-mesh may have up to 300 vertices, with four up to 225. This
        // limit is for each sub-mesh, while the vertex count is for the whole run.
        return isAllowed && hasAllChannels && vertexCount <= kMaxDynamicVertices &&
               entry.subMesh->vertexCount * std::popcount(channels) <= kMaxDynamicAttributes;
    });
}

void DrawStaticRun(Run run, const ChannelAssigns& bindings) {
    std::array<uint16_t, kMaxStaticIndices> scratch;
    const double start = TimeSinceLaunch();
    IndexWriter indices(scratch.data());
    // The offset is 0 because the indices already point into the shared vertices; the first
    // entry's buffer and matrix then serve all.
    for (const BatchEntry& entry : run) indices.Append(entry, 0);
    RecordBatch(run, indices.GetRun(), start);

    SetupObjectMatrix(run.front().node->worldMatrix, run.front().node->transformType);
    run.front().buffer->DrawWithIndices(bindings, scratch.data(), indices.GetRun());
}

void DrawDynamicRun(Run run, const ChannelAssigns& bindings, VertexChannelMask channels) {
    const double start = TimeSinceLaunch();
    int vertexCount = 0;
    for (const BatchEntry& entry : run) vertexCount += static_cast<int>(entry.subMesh->vertexCount);

    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    const ChunkMode mode = IsStrip(run.front()) ? ChunkMode::kIndexedTriangleStrip : ChunkMode::kIndexedTriangles;
    // The indices are not joined yet, so the most a run can need is requested. `ReleaseChunk`
    // reports how many were used.
    const DynamicVBO::Chunk chunk = buffer.GetChunk(channels, vertexCount, kMaxDynamicIndices, mode);
    const size_t vertexSize = GetVertexByteSize(channels);
    // Far from the origin, places in the world are rounded more than the depths that passes of an object may differ by.
    const Matrix4x4f view = GetGfxDevice().GetViewMatrix();
    IndexWriter indices(chunk.indices);
    for (const BatchEntry& entry : run) {
        const int base = indices.GetRun().vertexCount;
        const VertexChannelMask layout = entry.buffer->GetChannelMask();
        const uint8_t* source = &entry.buffer->GetVertexData()[entry.subMesh->firstVertex * GetVertexByteSize(layout)];
        TransformVerticesStrided(StridedVertices::Select(source, layout, channels, entry.subMesh->vertexCount),
                                 view * entry.node->worldMatrix, chunk.vertices + base * vertexSize);
        // Indices count from the start of the mesh's buffer, but only the sub-mesh's vertices were
        // copied. With a first vertex of 100 and a base of 40 the offset is -60, so index 103
        // becomes 43.
        indices.Append(entry, base - static_cast<int>(entry.subMesh->firstVertex));
    }
    buffer.ReleaseChunk(vertexCount, indices.GetRun().indexCount);
    RecordBatch(run, indices.GetRun(), start);

    // The vertices already include the view matrix, so it must not be applied again in this draw.
    // It was read above, before this scope began.
    const CameraSpaceScope cameraSpace;
    // The normals now carry each object's own scale, which no single factor undoes.
    const uint32_t type = run.front().node->transformType;
    SetupObjectMatrix(Matrix4x4f::kIdentity, type & kScaleUniform ? type | kScaleNonUniform : type);
    buffer.DrawChunk(bindings, indices.GetRun().triangleCount);
}

}  // namespace

void RenderBatch(Run entries, const ChannelAssigns& bindings) {
    // Tangents neither count towards the limits nor reach the dynamic buffer.
    const VertexChannelMask channels = bindings.GetSourceMask() & ~ChannelBit(kChannelTangent);
    while (!entries.empty()) {
        const BatchEntry& first = entries.front();
        const Run run = first.staticBatchIndex != 0 ? FindStaticRun(entries) : FindDynamicRun(entries, channels);
        if (run.size() == 1) {
            SetupObjectMatrix(first.node->worldMatrix, first.node->transformType);
            DrawMeshSubMesh(*first.buffer, *first.mesh, bindings, first.subMeshIndex);
        } else if (first.staticBatchIndex != 0) {
            DrawStaticRun(run, bindings);
        } else {
            DrawDynamicRun(run, bindings, channels);
        }
        entries = entries.subspan(run.size());
    }
}

}  // namespace vexil
