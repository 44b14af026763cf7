/*
 * Lets scripts read and write the text and the pixel offset of a GUI text, directly in its
 * settings.
 */
#include "engine/gui/GUIText.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterGUITextBindings() {
    InternalCalls calls("GUIText");
    // A view spares a copy here; the characters still belong to the settings.
    calls.Add("get_text", [](GUIText& self) { return std::string_view(self.GetSettings().text); });
    calls.Add("set_text", [](GUIText& self, std::string text) { self.GetSettings().text = std::move(text); });
    calls.Add("Internal_GetPixelOffset",
              [](GUIText& self, Vector2f& offset) { offset = self.GetSettings().pixelOffset; });
    calls.Add("INTERNAL_CALL_Internal_SetPixelOffset",
              [](GUIText& self, const Vector2f& offset) { self.GetSettings().pixelOffset = offset; });
}

}  // namespace vexil
