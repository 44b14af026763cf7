/*
 * Connects the scripts' `GUIClip` to the engine's single clip object. Calls that open, close or
 * transform a clip area also get the pointer data of the current event, so that the mouse position
 * can follow the change of coordinates. The others only ask or convert points.
 */
#include "engine/gui/GUIClip.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/modules/ScriptGUI.h"

namespace vexil {
namespace {

using Type = InputEvent::Type;

// Returns a reference and not a copy, so the clip works on the event's own pointer data.
GUIPointer& PointerOf(MonoObject* event) {
    return ManagedEvent::Of(event).pointer;
}

void Push(MonoObject* event, Type type, const Rectf& rect, Vector2f scrollOffset, Vector2f renderOffset, bool reset) {
    GetGUIClip().Push(PointerOf(event), type, rect, scrollOffset, renderOffset, reset);
}

void SetMatrix(MonoObject* event, Type type, const Matrix4x4f& matrix) {
    GetGUIClip().SetMatrix(PointerOf(event), type, matrix);
}

}  // namespace

void RegisterGUIClipBindings() {
    InternalCalls calls("GUIClip");
    calls.Add("Begin", [](MonoObject* event, Type type) { GetGUIClip().Begin(PointerOf(event), type); });
    // Takes no event, unlike `Begin` and `Pop`, so it cannot touch a pointer.
    calls.Add("End", [](Type type) { GetGUIClip().End(type); });
    calls.Add("EndThroughException", [] { GetGUIClip().EndThroughException(); });
    calls.Add<Push>("INTERNAL_CALL_Push");
    calls.Add("Pop", [](MonoObject* event, Type type) { GetGUIClip().Pop(PointerOf(event), type); });
    calls.Add<SetMatrix>("INTERNAL_CALL_SetMatrix");
    calls.Add("GetMatrix", [] { return GetGUIClip().GetMatrix(); });
    // The point is both input and output: the result overwrites what the script passed in.
    calls.Add("INTERNAL_CALL_Clip_Vector2", [](Vector2f& point) { point = GetGUIClip().Clip(point); });
    calls.Add("INTERNAL_CALL_Unclip_Vector2", [](Vector2f& point) { point = GetGUIClip().Unclip(point); });
    calls.Add("INTERNAL_CALL_Unclip_Rect", [](Rectf& rect) { rect = GetGUIClip().Unclip(rect); });
    calls.Add("INTERNAL_GetAbsoluteMousePosition",
              [](Vector2f& out) { out = GetGUIClip().GetAbsoluteMousePosition(); });
    calls.Add("get_enabled", [] { return GetGUIClip().GetEnabled(); });
}

}  // namespace vexil
