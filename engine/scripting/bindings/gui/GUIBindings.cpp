/*
 * Registers the calls behind the scripts' `GUI` class. Depth goes through the GUI manager, while
 * the enabled flag and the colours go straight into the shared draw state, where they stay until
 * the next call changes them.
 */
#include "engine/graphics/material/Material.h"
#include "engine/gui/GUIClipMask.h"
#include "engine/gui/GUIManager.h"
#include "engine/gui/GUIStyle.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterGUIBindings() {
    InternalCalls calls("GUI");
    calls.Add("get_depth", [] { return GetGUIManager().GetDepth(); });
    calls.Add("set_depth", [](int depth) { GetGUIManager().SetDepth(depth); });
    calls.Add("Internal_SetEnabled", [](bool enabled) { GetGUIDrawState().enabled = enabled; });
    // Replaces all three tints together, so a script that changes one has to pass the other two as
    // well.
    calls.Add("INTERNAL_CALL_Internal_UpdateColors", [](ColorRGBAf all, ColorRGBAf background, ColorRGBAf content) {
        GUIDrawState& state = GetGUIDrawState();
        state.tint = all;
        state.backgroundTint = background;
        state.contentTint = content;
    });
    calls.Add<GetGUIBlitMaterial>("get_blitMaterial");
    calls.Add<GetGUIClipMaterial>("get_blendMaterial");
    calls.Add<InitializeGUIClipTexture>("InitializeGUIClipTexture");
    calls.Add("get_usePageScrollbars", [] { return true; });
    // The player repaints in every frame anyway.
    calls.Add("InternalRepaintEditorWindow", [] {});
}

}  // namespace vexil
