/*
 * Registers a getter and a setter for each of the texture, colour and pixel inset of a GUI
 * texture, bound directly to the component's methods.
 */
#include "engine/graphics/texture/Texture.h"
#include "engine/gui/GUITexture.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterGUITextureBindings() {
    InternalCalls calls("GUITexture");
    calls.AddProperty<&GUITexture::GetTexture, &GUITexture::SetTexture>("texture");
    calls.AddProperty<&GUITexture::GetColor, &GUITexture::SetColor>("color");
    calls.AddProperty<&GUITexture::GetPixelInset, &GUITexture::SetPixelInset>("pixelInset");
}

}  // namespace vexil
