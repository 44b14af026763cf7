/*
 * Measures and draws a control from its style. `Draw` settles the rectangle, picks a state, paints
 * the background and leaves the rest to `DrawContent`, which places text and image inside the
 * padding. Measuring, cursor positions and drawing all get their text from `GetGenerator`, so they
 * agree on the layout. `DrawWithTextSelection` puts the selection or cursor between background and
 * content. Tints and the enabled flag come from the shared `GUIDrawState`, and the clip rectangle
 * is narrowed for a scope where content must be cut.
 */
#include "engine/gui/GUIStyle.h"

#include <optional>

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/BuiltinTextures.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/gui/DrawGUITexture.h"
#include "engine/gui/GUIClipMask.h"
#include "engine/text/Font.h"
#include "engine/text/TextMeshGenerator2.h"

namespace vexil {
namespace {

using enum ImagePosition;

constexpr float kTabPixels = 16;
constexpr float kImageToTextGap = 1;
constexpr float kDisabledAlpha = 0.5f;

// The underline of a composition, in line heights.
constexpr float kUnderlineThickness = 0.03f;
constexpr float kUnderlineBottom = 0.95f;

Rectf RectAt(Vector2f corner, Vector2f size) {
    return {corner.x, corner.y, size.x, size.y};
}

Rectf Rounded(const Rectf& rect) {
    return {RoundToPixel(rect.x), RoundToPixel(rect.y), RoundToPixel(rect.width), RoundToPixel(rect.height)};
}

Rectf Moved(const Rectf& rect, Vector2f offset) {
    return {rect.x + offset.x, rect.y + offset.y, rect.width, rect.height};
}

ColorRGBAf Tinted(const ColorRGBAf& color) {
    ColorRGBAf result = color * GetGUIDrawState().tint;
    // Applied on top of the tint: an alpha of 0.8 becomes 0.4.
    if (!GetGUIDrawState().enabled) result.a *= kDisabledAlpha;
    return result;
}

// A state without a background picture counts as not set, even if it has a text colour of its own.
bool IsUsable(const StyleState& state) {
    return state.background.Dereference() != nullptr;
}

/// Replaces the clip rectangle for a scope.
class ScopedClipRect {
public:
    // Saves a copy, because `GetGUIClipRect` returns a reference to the very rectangle that is
    // replaced here. Scopes must end in the reverse order of their start.
    explicit ScopedClipRect(const Rectf& rect) : m_Saved(GetGUIClipRect()) { SetGUIClipRect(rect); }
    ~ScopedClipRect() { SetGUIClipRect(m_Saved); }

private:
    Rectf m_Saved;
};

Rectf CutToClipRect(Rectf rect) {
    rect.Clip(GetGUIClipRect());
    return rect;
}

/// Most lines of a long list are not.
bool IsInSight(const Rectf& rect, float margin = 0) {
    const Rectf& clip = GetGUIClipRect();
    // The comparisons are strict, so a rectangle that merely touches the edge is skipped. A
    // positive `margin` widens the rectangle on all four sides.
    return rect.x - margin < clip.GetXMax() && rect.GetXMax() + margin > clip.x && rect.y - margin < clip.GetYMax() &&
           rect.GetYMax() + margin > clip.y;
}

void DrawImage(const Rectf& rect, Texture* image, const ColorRGBAf& color, const GUIBorders& border = {}) {
    if (!IsInSight(rect)) return;
    DrawGUITexture({rect, image, color.ToColorRGBA32(), border}, GetGUIClipMaterial());
}

// Tints the colour itself, so callers pass it untinted; otherwise the tint and the fading of a
// disabled control would count twice.
void Fill(const Rectf& rect, const ColorRGBAf& color) {
    DrawImage(rect, GetWhiteTexture(), Tinted(color));
}

void DrawText(const Rectf& rect, Vector2f shift, TextMeshGenerator2& text, Font& font, const ColorRGBAf& color) {
    static const FastPropertyName kColor("_Color");
    static const FastPropertyName kMainTexture("_MainTex");
    Material* material = GetGUIClipTextMaterial();
    // A glyph may lean out of the text's box.
    if (!material || !IsInSight(rect, font.GetLineSpacing())) return;
    material->SetColor(kColor, color);
    material->SetTexture(kMainTexture, font.GetTexture());

    GfxDevice& device = GetGfxDevice();
    // Both matrices are put back at the end, so that whatever is drawn next is again in GUI
    // coordinates.
    const Matrix4x4f view = device.GetViewMatrix();
    const Matrix4x4f world = device.GetWorldMatrix();
    const Vector2f offset = text.GetRawTextOffset(rect) + shift;
    // With a pixel scale of 2 the glyphs are drawn at half the size of their mesh.
    const float scale = 1 / font.GetPixelScale();
    // The scale applies to the mesh before the translation, so `offset` stays in GUI units. The
    // clip rectangle and the GUI matrix are not touched, as neither is kept in the view matrix.
    device.SetViewMatrix(Matrix4x4f().SetTranslate({offset.x, offset.y, 0}).Scale({scale, scale, 1}));
    for (int pass = 0; pass < material->GetPassCount(); ++pass) {
        if (const ChannelAssigns* bindings = material->SetPass(pass)) text.Render(*bindings);
    }
    device.SetViewMatrix(view);
    device.SetWorldMatrix(world);
}

}  // namespace

GUIDrawState& GetGUIDrawState() {
    static GUIDrawState state;
    return state;
}

// Tries the style's own font, then the one in the draw state, then the built-in one. The result
// can be null, which `GetLineHeight` turns into a height of 0.
Font* GUIStyle::GetFont() const {
    if (Font* own = font.Dereference()) return own;
    if (Font* ofSkin = GetGUIDrawState().defaultFont.Dereference()) return ofSkin;
    Font* builtin = Font::GetDefault();
    if (!builtin) LogInfo("Couldn't load default font or font material!");
    return builtin;
}

float GUIStyle::GetLineHeight() const {
    const Font* used = GetFont();
    return used ? used->GetLineSpacing(fontSize) : 0;
}

// Null only for a wrapping style that shows nothing but the image. `GetTextSize` rules that case
// out before it calls, and the cursor methods check for it. The caller does not own the result.
TextMeshGenerator2* GUIStyle::GetGenerator(const Rectf& rect, const GUIContent& content) const {
    WrapSettings settings{.anchor = alignment, .tabSize = kTabPixels, .fontOverride = {fontSize, fontStyle}};
    if (wordWrap) {
        if (imagePosition == kImageOnly) return nullptr;
        const Rectf room = padding.Remove(rect);
        settings.wrapWidth = room.width;
        // The image is fitted as if there were no text, since the text's size depends on the width
        // found here. In a room of 200 by 20, an image of 40 by 40 shrinks to 20 by 20 and leaves
        // 180 for the lines.
        if (imagePosition == kImageLeft) settings.wrapWidth -= FitImage(GetImageSize(content), {}, room).x;
        if (!font.Dereference()) settings.fontOverride = {};
    }
    return &TextMeshGenerator2::Get(content.text, GetFont(), settings);
}

Vector2f GUIStyle::GetTextSize(const Rectf& rect, const GUIContent& content) const {
    if (content.text.empty() || imagePosition == kImageOnly) return {};
    const Rectf& extent = GetGenerator(rect, content)->GetExtent();
    return {extent.width, extent.height};
}

Vector2f GUIStyle::GetImageSize(const GUIContent& content) const {
    // An image that the style does not show takes no room.
    if (!content.image || imagePosition == kTextOnly) return {};
    return {static_cast<float>(content.image->GetDataWidth()), static_cast<float>(content.image->GetDataHeight())};
}

Vector2f GUIStyle::GetContentSize(Vector2f text, Vector2f image) const {
    // Sizes add up along the direction in which image and text follow each other; across it the
    // larger one counts.
    if (imagePosition == kImageAbove) return {std::max(text.x, image.x), text.y + image.y};
    return {text.x + image.x, std::max(text.y, image.y)};
}

/// Shrinks the image to the room that the text leaves, but never enlarges it.
Vector2f GUIStyle::FitImage(Vector2f image, Vector2f text, const Rectf& room) const {
    // Also guards the divisions below against an empty image.
    if (image.x <= 0 || image.y <= 0) return {};
    const Vector2f taken = imagePosition == kImageAbove ? Vector2f{0, text.y} : Vector2f{text.x, 0};
    // The tighter direction decides, so the proportions stay. Beside text 20 wide, in a room of
    // 100 by 50, an image of 200 by 50 gets min(80 / 200, 50 / 50) = 0.4 and becomes 80 by 20.
    // Text that is wider than the room makes the value negative, and the clamp then leaves no
    // image.
    const float scale = Clamp01(std::min((room.width - taken.x) / image.x, (room.height - taken.y) / image.y));
    return {RoundToPixel(scale * image.x), RoundToPixel(scale * image.y)};
}

Rectf GUIStyle::ApplyFixedSize(const Rectf& rect) const {
    // A fixed size of 0 means that the rectangle's own size holds.
    return {rect.x, rect.y, fixedWidth != 0 ? fixedWidth : rect.width, fixedHeight != 0 ? fixedHeight : rect.height};
}

Vector2f GUIStyle::CalcSize(const GUIContent& content) const {
    // With both sizes fixed nothing needs to be measured, and no font is asked for.
    if (fixedWidth != 0 && fixedHeight != 0) return {fixedWidth, fixedHeight};

    Vector2f size = GetContentSize(GetTextSize({}, content), GetImageSize(content));
    // Without this, a control with no content would be only as high as its padding.
    if (!content.image && content.text.empty() && imagePosition != kImageOnly) size.y = GetLineHeight();
    // The fixed size replaces the sum of content and padding: a `fixedWidth` of 100 gives 100,
    // whatever the padding.
    const Rectf whole = ApplyFixedSize(padding.Add(RectAt({}, size)));
    return {whole.width, whole.height};
}

Vector2f GUIStyle::GetCursorPixelPosition(const Rectf& rect, const GUIContent& content, int index) const {
    const TextMeshGenerator2* text = GetGenerator(rect, content);
    // Adds the same two offsets that `GetCursorStringIndex` takes off. The two must change
    // together, or a click would no longer find the character under it.
    return text ? text->GetCursorPosition(padding.Remove(rect), index) + contentOffset + clipOffset : Vector2f{};
}

int GUIStyle::GetCursorStringIndex(const Rectf& rect, const GUIContent& content, Vector2f pixel) const {
    const TextMeshGenerator2* text = GetGenerator(rect, content);
    return text ? text->GetCursorIndexAtPosition(padding.Remove(rect), pixel - contentOffset - clipOffset) : 0;
}

// Goes from the most specific state to the plainest and takes the first that has a background. A
// disabled control skips straight to the normal states.
const StyleState& GUIStyle::GetStateForDraw(ControlFlags flags) const {
    const StyleStates& states = flags.on ? on : off;
    if (GetGUIDrawState().enabled) {
        // Being active is not enough: once the mouse has left a held control, it looks like one
        // that is not pressed.
        if (flags.isActive && flags.isHover && IsUsable(states.active)) return states.active;
        if (flags.hasKeyboardFocus && IsUsable(states.focused)) return states.focused;
        // A focused control whose style has no focused background borrows the hover look.
        if ((flags.isHover || flags.hasKeyboardFocus) && IsUsable(states.hover)) return states.hover;
    }
    // The last resort is returned even without a background, as its text colour is still needed.
    return flags.on && IsUsable(on.normal) ? on.normal : off.normal;
}

void GUIStyle::Draw(const Rectf& rect, const GUIContent& content, ControlFlags flags) const {
    // The content is laid out in whole pixels, or it would tremble within a control that moves, and goes along with it.
    const Rectf exact = ApplyFixedSize(rect);
    const Rectf snapped = Rounded(exact);
    const GfxDevice& device = GetGfxDevice();
    // How far the device's pixel lies from the rounded corner. If `SnapToPixel` gives 10.5 where
    // the rounding gives 10, the content is laid out at 10 and drawn 0.5 further on.
    const Vector2f shift{device.SnapToPixel(exact.x) - snapped.x, device.SnapToPixel(exact.y) - snapped.y};
    const StyleState& state = GetStateForDraw(flags);
    DrawBackground(exact, state);
    DrawContent(snapped, content, state, shift);
}

void GUIStyle::DrawBackground(const Rectf& rect, const StyleState& state) const {
    if (Texture* background = state.background.Dereference()) {
        // `overflow` widens only the picture; the content is still placed by the control's own
        // rectangle.
        DrawImage(overflow.Add(rect), background, Tinted(GetGUIDrawState().backgroundTint), border);
    }
}

void GUIStyle::DrawContent(const Rectf& rect, const GUIContent& content, const StyleState& state,
                           Vector2f shift) const {
    const Rectf room = padding.Remove(rect);
    // The text is measured first and the image gets what is left, so a lack of room shrinks the
    // image and not the text.
    const Vector2f text = GetTextSize(rect, content);
    const Vector2f image = FitImage(GetImageSize(content), text, room);
    const Vector2f size = GetContentSize(text, image);
    const Vector2f anchor = GetAnchorFraction(alignment);
    // The anchor shares out the free space: with 100 of room, 40 of content and a fraction of 0.5,
    // the content starts 30 in. Content of 140 starts at -20 and sticks out equally on both sides.
    const Vector2f corner{RoundToPixel(room.x + (room.width - size.x) * anchor.x + contentOffset.x),
                          RoundToPixel(room.y + (room.height - size.y) * anchor.y + contentOffset.y)};

    // Each of the two is centred across the direction in which they follow each other.
    Vector2f imageOffset{0, (size.y - image.y) / 2};
    Vector2f textOffset{image.x > 0 ? image.x + kImageToTextGap : 0, (size.y - text.y) / 2};
    if (imagePosition == kImageAbove) {
        imageOffset = {RoundToPixel((size.x - image.x) / 2), 0};
        textOffset = {RoundToPixel((size.x - text.x) / 2), image.y};
    }

    // Declared out here so that a narrowed rectangle lasts until both text and image are drawn. It
    // stays empty when the content fits.
    std::optional<ScopedClipRect> clip;
    if (clipping && (size.x > room.width || size.y > room.height)) {
        // Cut to the present rectangle, so that a style can narrow the clipping around it but not
        // widen it.
        clip.emplace(CutToClipRect(Moved(room, contentOffset + clipOffset + shift)));
    }
    const ColorRGBAf color = Tinted(GetGUIDrawState().contentTint);
    // A width above 0 also means that `GetGenerator` does not return null, because a style that
    // shows only the image has no text size.
    if (Font* used = text.x > 0 ? GetFont() : nullptr) {
        // The text takes `shift` separately, so that its box stays on whole pixels; the image
        // below has it added to its corner.
        DrawText(RectAt(corner + textOffset, text), shift, *GetGenerator(rect, content), *used,
                 state.textColor * color);
    }
    if (image.x > 0) DrawImage(RectAt(corner + imageOffset + shift, image), content.image, color);
}

void GUIStyle::DrawWithTextSelection(const Rectf& rect, const GUIContent& content, ControlFlags flags,
                                     TextSelection selection, bool asComposition) const {
    const Rectf snapped = Rounded(ApplyFixedSize(rect));
    const StyleState& state = GetStateForDraw(flags);
    DrawBackground(snapped, state);

    if (flags.hasKeyboardFocus && GetGUIDrawState().enabled) {
        const Rectf extent = GetSelectionExtent(snapped);
        // Without clipping this sets the present rectangle once more, which changes nothing. The
        // scope ends before the content is drawn.
        const ScopedClipRect clip(clipping ? extent : GetGUIClipRect());
        if (asComposition) {
            DrawCompositionUnderline(snapped, extent, content, selection, state);
            // Collapses the selection to its end, so that the call below draws a cursor there
            // instead of marking the composition. `selection` is a copy, and the caller's stays as
            // it was.
            selection.first = selection.last;
        }
        DrawTextSelection(snapped, extent, content, selection);
    }
    DrawContent(snapped, content, state);
}

void GUIStyle::DrawCursor(const Rectf& rect, const GUIContent& content, int index, const ColorRGBAf& color) const {
    if (GetGUIDrawState().enabled) {
        Fill(RectAt(GetCursorDrawPosition(rect, content, index), {1, GetLineHeight()}), color);
    }
}

Rectf GUIStyle::GetSelectionExtent(const Rectf& rect) const {
    const Rectf room = padding.Remove(rect);
    // The result serves both as the clip rectangle and as the left and right ends of the lines in
    // a selection.
    return clipping ? Moved(CutToClipRect(room), contentOffset + clipOffset) : room;
}

Vector2f GUIStyle::GetCursorDrawPosition(const Rectf& rect, const GUIContent& content, int index) const {
    // Takes off the `clipOffset` that `GetCursorPixelPosition` has added; `contentOffset` stays
    // in.
    return GetCursorPixelPosition(rect, content, index) - clipOffset;
}

void GUIStyle::DrawTextSelection(const Rectf& rect, const Rectf& extent, const GUIContent& content,
                                 const TextSelection& selection) const {
    const float line = GetLineHeight();
    // The selection may have been made backwards, so the smaller index is looked up as the start.
    Vector2f from = GetCursorDrawPosition(rect, content, std::min(selection.first, selection.last));
    if (selection.first == selection.last) {
        // After the last character of a full field it would fall just outside.
        if (selection.first == std::ssize(content.text) && from.x >= rect.GetXMax()) from.x -= 1;
        return Fill(RectAt(from, {1, line}), selection.cursorColor);
    }

    const Vector2f to = GetCursorDrawPosition(rect, content, std::max(selection.first, selection.last));
    const ColorRGBAf& color = selection.selectionColor;
    if (from.y == to.y) return Fill(RectAt(from, {to.x - from.x + 1, line}), color);

    // Over several lines the selection has three parts: the first line to the right edge, a block
    // of full lines, and the last line up to the end. With lines of 16, from y = 0 to y = 48, the
    // block starts at 16 and is 32 high; for two adjacent lines its height is 0.
    Fill(RectAt(from, {extent.GetXMax() - from.x, line}), color);
    Fill({extent.x, from.y + line, extent.width, to.y - from.y - line}, color);
    // A selection that ends at the very start of a line marks nothing there.
    if (to.x != extent.x) Fill({extent.x, to.y, to.x - extent.x + 1, line}, color);
}

void GUIStyle::DrawCompositionUnderline(const Rectf& rect, const Rectf& extent, const GUIContent& content,
                                        const TextSelection& selection, const StyleState& state) const {
    const float line = GetLineHeight();
    // A line height of 20 would give 0.6 and is raised to 1; a height of 100 gives 3.
    const float thickness = std::max(line * kUnderlineThickness, 1.0f);
    const auto underline = [&](Vector2f start, float endX) {
        // The lower edge lies at 0.95 of the line: for a height of 100, the stroke runs from 92 to
        // 95. The content tint is multiplied in here, and `Fill` adds the general one.
        Fill({start.x, start.y + line * kUnderlineBottom - thickness, endX - start.x + 1, thickness},
             state.textColor * GetGUIDrawState().contentTint);
    };

    Vector2f from = GetCursorDrawPosition(rect, content, std::min(selection.first, selection.last));
    const Vector2f to = GetCursorDrawPosition(rect, content, std::max(selection.first, selection.last));
    // Underlines each line before the last to the right edge. Without a font `line` is 0 and
    // `from` would not advance, so the first condition keeps the loop from running forever.
    for (; line > 0 && from.y < to.y; from = {extent.x, from.y + std::ceil(line)}) underline(from, extent.GetXMax());
    underline(from, to.x);
}

}  // namespace vexil
