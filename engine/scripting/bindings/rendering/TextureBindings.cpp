/*
 * Registers the size queries of `Texture`, answered by the data width and height of the native
 * texture.
 */
#include "engine/graphics/texture/Texture.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterTextureBindings() {
    InternalCalls calls("Texture");
    calls.Add<&Texture::GetDataWidth>("Internal_GetWidth");
    calls.Add<&Texture::GetDataHeight>("Internal_GetHeight");
}

}  // namespace vexil
