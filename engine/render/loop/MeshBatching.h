#pragma once

#include <span>

namespace vexil {

class ChannelAssigns;
class Mesh;
class VBO;
struct SubMesh;
struct VisibleNode;

/// A sub-mesh that is waiting to be drawn. It has at least one index.
struct BatchEntry {
    const VisibleNode* node;
    const Mesh* mesh;
    const SubMesh* subMesh;
    int subMeshIndex;
    VBO* buffer;
    int staticBatchIndex;  ///< 0 outside a static batch.
};

/// Draws the entries in order with the pass that is set, merging neighbours into one draw call where that pays. The
/// parts of a static batch share their vertices, so only their indices are joined. Other meshes, if small, are moved to
/// camera space on the CPU.
void RenderBatch(std::span<const BatchEntry> entries, const ChannelAssigns& bindings);

}  // namespace vexil
