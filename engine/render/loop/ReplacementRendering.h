#pragma once

#include <span>
#include <string_view>

namespace vexil {

class Camera;
class Shader;
struct VisibleNode;

/// Draws renderers with `shader` in place of their own, but with their own material's values, and without lights,
/// queues or batching. With a `tag`, each is drawn by the sub-shader that gives the tag the same value as its own
/// shader does, and not at all if there is none.
void RenderWithReplacementShader(const Camera& camera, std::span<VisibleNode* const> visible, Shader& shader,
                                 std::string_view tag);

}  // namespace vexil
