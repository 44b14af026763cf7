/*
 * Passes the texture classes to UseClass first, then the shader, script mapper and material
 * classes, each named as a template argument.
 */
#include "engine/graphics/GraphicsClasses.h"

#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/ScriptMapper.h"
#include "engine/graphics/texture/Cubemap.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/object/UseClass.h"

namespace vexil {

void UseGraphicsClasses() {
    UseClass<Texture2D, Cubemap, RenderTexture>();
    UseClass<Shader, ScriptMapper, Material>();
}

}  // namespace vexil
