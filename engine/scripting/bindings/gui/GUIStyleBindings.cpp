#include <memory>

#include "engine/graphics/texture/Texture.h"
#include "engine/gui/GUIManager.h"
#include "engine/gui/GUIStyle.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/text/Font.h"

namespace vexil {
namespace {

using Style = NativeRecord<GUIStyle>;

/// Mirrors the managed `GUIStyle.DrawArguments`.
struct DrawArguments {
    GUIContent GetContent() const { return {GetStringUnits(text), ManagedToNativeOrNull<Texture>(image)}; }

    MonoString* text;
    MonoObject* image;
    Rectf position;
};

template <class T>
PPtr<T> ReadReference(MonoObject* owner, const char* field) {
    return PPtr<T>(GetWrapperInstanceID(FieldNamed<MonoObject*>(owner, field)));
}

StyleState ReadState(MonoObject* style, const std::string& field) {
    MonoObject* state = FieldNamed<MonoObject*>(style, field.c_str());
    return {ReadReference<Texture>(state, "m_Background"), FieldNamed<ColorRGBAf>(state, "m_TextColor")};
}

StyleStates ReadStates(MonoObject* style, const std::string& prefix) {
    return {ReadState(style, prefix + "Normal"), ReadState(style, prefix + "Hover"),
            ReadState(style, prefix + "Active"), ReadState(style, prefix + "Focused")};
}

EdgeOffsets ReadOffsets(MonoObject* style, const char* field) {
    const auto edge = [offsets = FieldNamed<MonoObject*>(style, field)](const char* name) {
        return FieldNamed<int32_t>(offsets, name);
    };
    return {{edge("m_Left"), edge("m_Right"), edge("m_Top"), edge("m_Bottom")}};
}

/// Also runs on the loading thread, so it follows no reference.
void ApplyToCache(Style self) {
    MonoObject* style = self.GetHolder();
    self.Get() = {
        .off = ReadStates(style, "m_"),
        .on = ReadStates(style, "m_On"),
        .border = ReadOffsets(style, "m_Border"),
        .padding = ReadOffsets(style, "m_Padding"),
        .overflow = ReadOffsets(style, "m_Overflow"),
        .font = ReadReference<Font>(style, "m_Font"),
        .fontSize = FieldNamed<int32_t>(style, "m_FontSize"),
        .fontStyle = FieldNamed<int32_t>(style, "m_FontStyle"),
        .alignment = static_cast<TextAnchor>(FieldNamed<int32_t>(style, "m_Alignment")),
        .imagePosition = FieldNamed<ImagePosition>(style, "m_ImagePosition"),
        .wordWrap = FieldNamed<MonoBoolean>(style, "m_WordWrap") != 0,
        .clipping = FieldNamed<int32_t>(style, "m_Clipping") != 0,
        .contentOffset = FieldNamed<Vector2f>(style, "m_ContentOffset"),
        .clipOffset = FieldNamed<Vector2f>(style, "m_ClipOffset"),
        .fixedWidth = FieldNamed<float>(style, "m_FixedWidth"),
        .fixedHeight = FieldNamed<float>(style, "m_FixedHeight"),
    };
}

void Draw(Style self, const DrawArguments& what, bool isHover, bool isActive, bool on, bool hasKeyboardFocus) {
    self.Get().Draw(what.position, what.GetContent(), {isHover, isActive, on, hasKeyboardFocus});
}

void DrawWithTextSelection(Style self, const DrawArguments& what, const TextSelection& selection, bool isHover,
                           bool isActive, bool on, bool hasKeyboardFocus, bool asComposition) {
    self.Get().DrawWithTextSelection(what.position, what.GetContent(), {isHover, isActive, on, hasKeyboardFocus},
                                     selection, asComposition);
}

void DrawCursor(Style self, const DrawArguments& what, int index, const ColorRGBAf& color) {
    self.Get().DrawCursor(what.position, what.GetContent(), index, color);
}

Vector2f GetCursorPixelPosition(Style self, const DrawArguments& what, int index) {
    return self.Get().GetCursorPixelPosition(what.position, what.GetContent(), index);
}

int GetCursorStringIndex(Style self, const DrawArguments& what, Vector2f pixel) {
    return self.Get().GetCursorStringIndex(what.position, what.GetContent(), pixel);
}

}  // namespace

void RegisterGUIStyleBindings() {
    InternalCalls calls("GUIStyle");
    calls.Add("Init", [](Style self) { self.Set(new GUIStyle); });
    calls.Add("Cleanup", [](Style self) { self.ReleaseOnMainThread(std::default_delete<GUIStyle>()); });
    calls.Add<ApplyToCache>("Internal_ApplyToCache");
    calls.Add("SetDefaultFont", [](Font* font) { GetGUIDrawState().defaultFont = font; });

    calls.Add<Draw>("Internal_Draw");
    calls.Add<DrawWithTextSelection>("Internal_DrawWithTextSelection");
    calls.Add<DrawCursor>("INTERNAL_CALL_Internal_DrawCursor");
    calls.Add<GetCursorPixelPosition>("INTERNAL_CALL_Internal_GetCursorPixelPosition");
    calls.Add<GetCursorStringIndex>("INTERNAL_CALL_Internal_GetCursorStringIndex");
    calls.Add("Internal_CalcSize", [](Style self, MonoString* text, Texture* image) {
        return self.Get().CalcSize({GetStringUnits(text), image});
    });
    calls.Add("Internal_GetLineHeight", [](Style self) { return self.Get().GetLineHeight(); });
    calls.Add("Internal_GetCursorFlashOffset", [] { return GetGUIManager().GetLastInputEventTime(); });
}

}  // namespace vexil
