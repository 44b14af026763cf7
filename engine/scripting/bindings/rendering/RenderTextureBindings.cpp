/*
 * Registers the size queries of `RenderTexture`, answered by the data width and height of the
 * native texture.
 */
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterRenderTextureBindings() {
    InternalCalls calls("RenderTexture");
    calls.Add<&RenderTexture::GetDataWidth>("Internal_GetWidth");
    calls.Add<&RenderTexture::GetDataHeight>("Internal_GetHeight");
}

}  // namespace vexil
