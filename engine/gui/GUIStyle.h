#pragma once

#include <string_view>

#include "base/math/Color.h"
#include "base/math/Rect.h"
#include "engine/gui/DrawGUITexture.h"
#include "engine/object/PPtr.h"
#include "engine/text/TextGeometry.h"

namespace vexil {

class Font;
class TextMeshGenerator2;
class Texture;

/// What the `GUI` class sets for everything that is drawn after it.
struct GUIDrawState {
    ColorRGBAf tint;
    ColorRGBAf backgroundTint;
    ColorRGBAf contentTint;
    bool enabled = true;     ///< Disabled controls are drawn at half their alpha, and without a cursor.
    PPtr<Font> defaultFont;  ///< For styles that name none; without it they use the built-in font.
};

GUIDrawState& GetGUIDrawState();

/// Distances from the four edges of a rectangle, in pixels.
struct EdgeOffsets : GUIBorders {
    Rectf Remove(const Rectf& r) const {
        return {r.x + left, r.y + top, r.width - left - right, r.height - top - bottom};
    }
    Rectf Add(const Rectf& r) const { return {r.x - left, r.y - top, r.width + left + right, r.height + top + bottom}; }
};

/// One look of a control. Without a background it counts as not set.
struct StyleState {
    PPtr<Texture> background;
    ColorRGBAf textColor = ColorRGBAf::kBlack;
};

/// The looks of a control that is off, or of one that is on.
struct StyleStates {
    StyleState normal, hover, active, focused;
};

struct GUIContent {
    std::u16string_view text;
    Texture* image = nullptr;
};

struct ControlFlags {
    bool isHover = false;
    bool isActive = false;
    bool on = false;
    bool hasKeyboardFocus = false;
};

/// Equal ends make it a cursor. Scripts see the same bytes.
struct TextSelection {
    int32_t first = 0;
    int32_t last = 0;
    ColorRGBAf cursorColor;
    ColorRGBAf selectionColor;
};

enum class ImagePosition : int32_t { kImageLeft = 0, kImageAbove = 1, kImageOnly = 2, kTextOnly = 3 };

/// The engine's copy of a script's style. It measures and draws controls, in pixels with y down.
struct GUIStyle {
    /// With the padding.
    Vector2f CalcSize(const GUIContent& content) const;
    float GetLineHeight() const;

    /// The top of a cursor in front of a character, and the character nearest to a point.
    Vector2f GetCursorPixelPosition(const Rectf& rect, const GUIContent& content, int index) const;
    int GetCursorStringIndex(const Rectf& rect, const GUIContent& content, Vector2f pixel) const;

    const StyleState& GetStateForDraw(ControlFlags flags) const;

    void Draw(const Rectf& rect, const GUIContent& content, ControlFlags flags) const;
    /// The selection shows only with the keyboard focus. As a composition it is underlined, with the cursor at its end.
    void DrawWithTextSelection(const Rectf& rect, const GUIContent& content, ControlFlags flags,
                               TextSelection selection, bool asComposition) const;
    void DrawCursor(const Rectf& rect, const GUIContent& content, int index, const ColorRGBAf& color) const;

    StyleStates off, on;
    EdgeOffsets border;    ///< The parts of a background that keep their size.
    EdgeOffsets padding;   ///< Inwards, to the content.
    EdgeOffsets overflow;  ///< Outwards, to the edges of the background.
    PPtr<Font> font;
    int32_t fontSize = 0;
    int32_t fontStyle = 0;
    TextAnchor alignment = TextAnchor::kUpperLeft;
    ImagePosition imagePosition = ImagePosition::kImageLeft;
    bool wordWrap = false;
    bool clipping = false;  ///< Cuts off what does not fit inside the padding.
    Vector2f contentOffset;
    Vector2f clipOffset;    ///< Moves the cut and the cursor positions further.
    float fixedWidth = 0;   ///< 0 if it is not fixed.
    float fixedHeight = 0;  ///< Likewise.

private:
    Font* GetFont() const;
    /// Null for a wrapping style that shows only images.
    TextMeshGenerator2* GetGenerator(const Rectf& rect, const GUIContent& content) const;
    Vector2f GetTextSize(const Rectf& rect, const GUIContent& content) const;
    Vector2f GetImageSize(const GUIContent& content) const;
    Vector2f GetContentSize(Vector2f text, Vector2f image) const;
    Vector2f FitImage(Vector2f image, Vector2f text, const Rectf& room) const;
    Rectf ApplyFixedSize(const Rectf& rect) const;

    void DrawBackground(const Rectf& rect, const StyleState& state) const;
    /// `shift` moves what is drawn by less than a pixel.
    void DrawContent(const Rectf& rect, const GUIContent& content, const StyleState& state, Vector2f shift = {}) const;

    /// The padded rectangle, cut and moved as the clipping of a selection is.
    Rectf GetSelectionExtent(const Rectf& rect) const;
    /// Where the cursor is drawn, as opposed to where scripts are told it is.
    Vector2f GetCursorDrawPosition(const Rectf& rect, const GUIContent& content, int index) const;
    void DrawTextSelection(const Rectf& rect, const Rectf& extent, const GUIContent& content,
                           const TextSelection& selection) const;
    void DrawCompositionUnderline(const Rectf& rect, const Rectf& extent, const GUIContent& content,
                                  const TextSelection& selection, const StyleState& state) const;
};

}  // namespace vexil
