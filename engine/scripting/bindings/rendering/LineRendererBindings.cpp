/*
 * Registers the `LineRenderer` calls that set the vertex count and single positions, bound
 * straight to the native methods with no checks added here.
 */
#include "engine/render/renderers/LineRenderer.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterLineRendererBindings() {
    InternalCalls calls("LineRenderer");
    calls.Add<&LineRenderer::SetPosition>("INTERNAL_CALL_SetPosition");
    calls.Add<&LineRenderer::SetVertexCount>("INTERNAL_CALL_SetVertexCount");
}

}  // namespace vexil
