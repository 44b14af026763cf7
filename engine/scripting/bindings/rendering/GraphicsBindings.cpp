/*
 * Registers `Graphics.DrawTexture`, which unpacks one argument struct from managed code into a
 * DrawGUITexture call.
 */
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture.h"
#include "engine/gui/DrawGUITexture.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

/// Mirrors the managed `Graphics.DrawTextureArguments`.
struct DrawTextureArguments {
    // Changing the order or type of a field here needs the same change in the managed struct.
    Rectf screenRect;
    MonoObject* texture;
    Rectf sourceRect;
    GUIBorders borders;
    ColorRGBA32 color;
    MonoObject* material;
};

// The texture and material arrive as managed objects and are converted first; either may be null.
// The source rectangle moves behind the color and borders.
void DrawTexture(const DrawTextureArguments& arguments) {
    DrawGUITexture({arguments.screenRect, ManagedToNativeOrNull<Texture>(arguments.texture), arguments.color,
                    arguments.borders, arguments.sourceRect},
                   ManagedToNativeOrNull<Material>(arguments.material));
}

}  // namespace

void RegisterGraphicsBindings() {
    InternalCalls("Graphics").Add<DrawTexture>("DrawTexture");
}

}  // namespace vexil
