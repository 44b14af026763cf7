/*
 * Connects each managed `GUIStyle` to a native one that measures and draws. `Init` creates the
 * native style, `Internal_ApplyToCache` copies the managed fields into it, and the drawing and
 * measuring calls then use that copy alone. A change to a managed field therefore has no effect on
 * drawing until it is applied again. `Cleanup` gives the native style up. The fields are read
 * straight from managed memory, at offsets found by name.
 */
#include <algorithm>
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
    // The image may be absent, in which case the content carries a null texture.
    GUIContent GetContent() const { return {GetStringUnits(text), ManagedToNativeOrNull<Texture>(image)}; }

    // The order and types of the fields must match the managed side, since its memory is read as
    // this struct.
    MonoString* text;
    MonoObject* image;
    Rectf position;
};

/// The name of a field, as a template argument.
template <size_t kSize>
struct FieldName {
    // Not explicit, so that a plain string literal can stand as the template argument. The size
    // includes the final zero: "m_Font" gives 7.
    constexpr FieldName(const char (&name)[kSize]) { std::ranges::copy(name, text); }

    // Public, because a class type can be a template argument only if it has no private members.
    char text[kSize];
};

/// Looks the field up once. No two of the classes read here have a field of the same name.
template <class T, FieldName kName>
T Read(MonoObject* owner) {
    // There is one offset for each pair of type and name, taken from the class of the first owner.
    // The initialization of a local static is thread-safe, which counts here because the loading
    // thread reads too.
    static const uint32_t offset = GetMonoFieldOffset(mono_object_get_class(owner), kName.text);
    return FieldAt<T>(owner, offset);
}

template <class T, FieldName kName>
PPtr<T> ReadReference(MonoObject* owner) {
    // Takes just the ID from the wrapper, so the asset need not be loaded yet.
    return PPtr<T>(GetWrapperInstanceID(Read<MonoObject*, kName>(owner)));
}

template <FieldName kName>
StyleState ReadState(MonoObject* style) {
    // The state is a managed object of its own, so its fields are read from there and not from the
    // style.
    MonoObject* state = Read<MonoObject*, kName>(style);
    return {ReadReference<Texture, "m_Background">(state), Read<ColorRGBAf, "m_TextColor">(state)};
}

template <FieldName kName>
EdgeOffsets ReadOffsets(MonoObject* style) {
    MonoObject* edges = Read<MonoObject*, kName>(style);
    // The order is left, right, top, bottom.
    return {{Read<int32_t, "m_Left">(edges), Read<int32_t, "m_Right">(edges), Read<int32_t, "m_Top">(edges),
             Read<int32_t, "m_Bottom">(edges)}};
}

/// Also runs on the loading thread, so it follows no reference.
void ApplyToCache(Style self) {
    MonoObject* style = self.GetHolder();
    // Overwrites the whole native style, so nothing from an earlier call remains. Fonts and
    // backgrounds are stored as references to be resolved later. Clipping is a number on the
    // managed side, and every value but 0 turns it on.
    self.Get() = {
        .off = {ReadState<"m_Normal">(style), ReadState<"m_Hover">(style), ReadState<"m_Active">(style),
                ReadState<"m_Focused">(style)},
        .on = {ReadState<"m_OnNormal">(style), ReadState<"m_OnHover">(style), ReadState<"m_OnActive">(style),
               ReadState<"m_OnFocused">(style)},
        .border = ReadOffsets<"m_Border">(style),
        .padding = ReadOffsets<"m_Padding">(style),
        .overflow = ReadOffsets<"m_Overflow">(style),
        .font = ReadReference<Font, "m_Font">(style),
        .fontSize = Read<int32_t, "m_FontSize">(style),
        .fontStyle = Read<int32_t, "m_FontStyle">(style),
        .alignment = static_cast<TextAnchor>(Read<int32_t, "m_Alignment">(style)),
        .imagePosition = Read<ImagePosition, "m_ImagePosition">(style),
        .wordWrap = Read<MonoBoolean, "m_WordWrap">(style) != 0,
        .clipping = Read<int32_t, "m_Clipping">(style) != 0,
        .contentOffset = Read<Vector2f, "m_ContentOffset">(style),
        .clipOffset = Read<Vector2f, "m_ClipOffset">(style),
        .fixedWidth = Read<float, "m_FixedWidth">(style),
        .fixedHeight = Read<float, "m_FixedHeight">(style),
    };
}

void Draw(Style self, const DrawArguments& what, bool isHover, bool isActive, bool on, bool hasKeyboardFocus) {
    // The order of the flags differs from none of the parameters above: hover, active, on, focus.
    // All are bools, so the compiler would not notice a swap.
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

// The way back from `GetCursorPixelPosition`: from a pixel to an index in the text.
int GetCursorStringIndex(Style self, const DrawArguments& what, Vector2f pixel) {
    return self.Get().GetCursorStringIndex(what.position, what.GetContent(), pixel);
}

}  // namespace

void RegisterGUIStyleBindings() {
    InternalCalls calls("GUIStyle");
    // Goes into the shared draw state and not into a style.
    calls.Add("SetDefaultFont", [](Font* font) { GetGUIDrawState().defaultFont = font; });

    calls.Add<Draw>("Internal_Draw");
    calls.Add<DrawWithTextSelection>("Internal_DrawWithTextSelection");
    calls.Add<DrawCursor>("INTERNAL_CALL_Internal_DrawCursor");
    calls.Add<GetCursorPixelPosition>("INTERNAL_CALL_Internal_GetCursorPixelPosition");
    calls.Add<GetCursorStringIndex>("INTERNAL_CALL_Internal_GetCursorStringIndex");
    // Needs no position, so text and image come as separate arguments instead of `DrawArguments`.
    calls.Add("Internal_CalcSize", [](Style self, MonoString* text, Texture* image) {
        return self.Get().CalcSize({GetStringUnits(text), image});
    });
    calls.Add("Internal_GetLineHeight", [](Style self) { return self.Get().GetLineHeight(); });
    calls.Add("Internal_GetCursorFlashOffset", [] { return GetGUIManager().GetLastInputEventTime(); });

    calls.AllowInConstructors();
    // The managed object holds the only pointer to this style until `Cleanup`.
    calls.Add("Init", [](Style self) { self.Set(new GUIStyle); });
    // Finalizers run on a thread of their own, so the deletion is left to the main thread.
    calls.Add("Cleanup", [](Style self) { self.ReleaseOnMainThread(std::default_delete<GUIStyle>()); });
    calls.Add<ApplyToCache>("Internal_ApplyToCache");
}

}  // namespace vexil
