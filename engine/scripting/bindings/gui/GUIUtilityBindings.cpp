/*
 * Serves the scripts' `GUIUtility` from state that is kept mainly elsewhere. The input manager
 * holds the text field input, its cursor position and the composition string; the GUI manager
 * holds the flags for mouse, keyboard and windows. The copy buffer is the one value that lives
 * here. Skins come from the builtin resources.
 */
#include "engine/assets/BuiltinResources.h"
#include "engine/gui/GUIManager.h"
#include "engine/input/InputManager.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/modules/ScriptGUI.h"

namespace vexil {
namespace {

/// The application's own; it is not the desktop's clipboard.
std::string gCopyBuffer;

/// Only the mode 0 has a skin.
MonoObject* LoadSkin(int mode, MonoClass* type) {
    if (mode != 0) return nullptr;
    // The wrapper is made on first use, since the skin may not have been handed to a script
    // before.
    MonoObject* skin = GetOrCreateScriptWrapper(GetBuiltinResource<MonoBehaviour>("GameSkin/GameSkin.guiskin"));
    // Managed code treats the result as the type it asked for, so a skin of another class is
    // turned into null.
    return IsInstanceOf(skin, type) ? skin : nullptr;
}

void AddTextInputCalls(InternalCalls& calls) {
    // Returns a copy. The buffer is empty until a script sets it, and its content is gone when the
    // process ends.
    calls.Add("get_systemCopyBuffer", [] { return gCopyBuffer; });
    calls.Add("set_systemCopyBuffer", [](const std::string& text) { gCopyBuffer = text; });
    calls.Add("get_compositionString", [] { return GetInputManager().compositionString; });
    calls.Add("get_textFieldInput", [] { return GetInputManager().textFieldInput; });
    calls.Add("set_textFieldInput", [](bool value) { GetInputManager().textFieldInput = value; });
    // Structs are handed back through a reference that the caller provides, not as a return value.
    calls.Add("INTERNAL_get_textFieldCursorPos",
              [](Vector2f& out) { out = GetInputManager().textFieldCursorPosition; });
    calls.Add("INTERNAL_set_textFieldCursorPos",
              [](Vector2f value) { GetInputManager().textFieldCursorPosition = value; });
}

}  // namespace

void RegisterGUIUtilityBindings() {
    InternalCalls calls("GUIUtility");
    AddTextInputCalls(calls);
    calls.Add<LoadSkin>("Internal_LoadSkin");
    calls.Add<GetInGameWindowsIDList>("GetInGameWindowsIDList");
    // The engine keeps nothing that the end of a frame would have to undo.
    calls.Add("Internal_ExitGUI", [] {});

    // The flag is kept by the manager, so it can be read by a script other than the one that set
    // it.
    calls.Add("GetMouseUsed", [] { return GetGUIManager().GetMouseUsed(); });
    calls.Add("SetMouseUsed", [](bool used) { GetGUIManager().SetMouseUsed(used); });
    calls.Add("SetDidGUIWindowsEatLastEvent", [](bool value) { GetGUIManager().didGUIWindowsEatLastEvent = value; });
    calls.Add("GetKeyboardDirection", [] { return GetGUIManager().keyboardDirection; });
    calls.Add("SetKeyboardDirection", [](int direction) { GetGUIManager().keyboardDirection = direction; });
    calls.Add("SetHasKeyboardControl", [](bool) { GetGUIManager().hasKeyboardControl = true; });
    calls.Add("SetKeyboardScriptInstanceID", [](InstanceID id) { GetGUIManager().SetKeyboardScriptInstanceID(id); });
    calls.Add("CurrentScriptHasKeyboardFocus", [] { return GetGUIManager().CurrentScriptHasKeyboardFocus(); });
}

}  // namespace vexil
