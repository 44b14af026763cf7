/*
 * Registers the setter that lets scripts choose whether a skinned mesh renderer updates while
 * offscreen; no getter is added.
 */
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterSkinnedMeshRendererBindings() {
    InternalCalls("SkinnedMeshRenderer").AddSetter<&SkinnedMeshRenderer::SetUpdateWhenOffscreen>("updateWhenOffscreen");
}

}  // namespace vexil
