#pragma once

#include <string_view>
#include <vector>

#include "base/math/Color.h"
#include "base/math/Rect.h"

namespace vexil {

/// A colour that changes from the top of a shape to its bottom.
struct Shade {
    ColorRGBA32 top;
    ColorRGBA32 bottom;
};

struct TextStyle {
    int size;  ///< Of the system font.
    ColorRGBA32 color;
};

/// A picture that overlays paint in software, in rows from the top and transparent at first. Places and sizes are
/// in points. Painting replaces what was there; the alpha only says how much of the game shows through.
class Canvas {
public:
    enum class Align { kLeft, kCenter, kRight };

    /// `sharpness` is in pixels to a point.
    Canvas(int width, int height, int sharpness = 1);

    Vector2f GetSize() const {
        return Vector2f{static_cast<float>(m_Width), static_cast<float>(m_Height)} / m_Sharpness;
    }
    int GetSharpness() const { return m_Sharpness; }

    /// In pixels.
    int GetWidth() const { return m_Width; }
    int GetHeight() const { return m_Height; }
    const std::vector<ColorRGBA32>& GetPixels() const { return m_Pixels; }
    ColorRGBA32* GetRow(int y) { return &m_Pixels[static_cast<size_t>(y) * m_Width]; }

    void Fill(const Rectf& box, ColorRGBA32 color) { Fill(box, {color, color}); }
    /// With a `lean`, the top edge lies that many points to the right of `box`.
    void Fill(const Rectf& box, const Shade& shade, float lean = 0);

    /// Stretches a picture over `box`, cut off at `clip`. Its alpha says how much of it covers what was there.
    void DrawPicture(const Canvas& picture, const Rectf& box, Rectf clip);

    /// One line of UTF-8 text that starts at `pen` on its baseline, cut off at `clip`.
    void DrawText(std::string_view text, Vector2f pen, const TextStyle& style, const Rectf& clip);
    /// One line, centred vertically in `box` and cut off at its sides.
    void DrawLabel(std::string_view text, const Rectf& box, Align align, const TextStyle& style);

    /// A leaning plate inside `box`, with a stripe on its left edge. A chosen one is gold.
    void DrawPlate(const Rectf& box, bool isChosen);
    void DrawButton(std::string_view title, const Rectf& box);

private:
    Rectf ToPixels(const Rectf& area) const;
    /// `coverage` runs from 0 to 1. A pixel outside the canvas is ignored.
    void Paint(int x, int y, ColorRGBA32 color, float coverage);

    int m_Sharpness;
    int m_Width;
    int m_Height;
    std::vector<ColorRGBA32> m_Pixels;
};

/// The look that all overlays share: gold and cream on the blues of dusk.
namespace overlay_style {
constexpr Shade kBackdrop{{22, 15, 50, 255}, {74, 42, 104, 255}};
constexpr Shade kBar{{36, 27, 76, 255}, {22, 15, 50, 255}};
constexpr Shade kPlate{{62, 50, 108, 255}, {38, 29, 80, 255}};
constexpr Shade kChosenPlate{{255, 226, 140, 255}, {255, 156, 52, 255}};
constexpr ColorRGBA32 kGold{255, 194, 71, 255};
constexpr ColorRGBA32 kScarlet{229, 67, 59, 255};
constexpr ColorRGBA32 kText{247, 230, 196, 255};
constexpr ColorRGBA32 kFaintText{168, 156, 200, 255};
constexpr ColorRGBA32 kDarkText{59, 42, 43, 255};  ///< On gold and on cream.

constexpr int kTitleSize = 22;
constexpr int kLabelSize = 17;
constexpr int kSmallSize = 13;
}  // namespace overlay_style

}  // namespace vexil
