#pragma once

namespace vexil {

class ChannelAssigns;
struct VisibleNode;

/// Whether it reaches behind the viewer in the fog of the pass that is set, and so must be drawn by itself.
bool NeedsFogPastEye(const VisibleNode& node);

/// Draws one sub-mesh by itself with the pass that is set, and fog that is right on all of it.
void DrawSingle(const VisibleNode& node, int subMeshIndex, const ChannelAssigns& bindings);

}  // namespace vexil
