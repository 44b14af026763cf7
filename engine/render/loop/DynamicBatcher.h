#pragma once

#include <vector>

#include "engine/render/loop/MeshBatching.h"

namespace vexil {

class BaseRenderer;

/// Gathers the mesh draws that follow each other with one pass, so that they can be merged. The pass must stay set
/// until the next Flush.
class DynamicBatcher {
public:
    /// A mesh that cannot be merged is drawn at once, after all that came before it.
    void Add(BaseRenderer& renderer, int subMeshIndex, const ChannelAssigns& bindings, const VisibleNode& node);
    void Flush();

private:
    std::vector<BatchEntry> m_Entries;
    const ChannelAssigns* m_Bindings = nullptr;
};

}  // namespace vexil
