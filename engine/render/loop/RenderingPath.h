#pragma once

namespace vexil {

/// The ways of lighting a scene that cameras and the player settings can ask for. The last two need GPU programs.
enum class RenderingPath { kVertexLit, kForward, kPrePass };

}  // namespace vexil
