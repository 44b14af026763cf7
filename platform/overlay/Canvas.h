#pragma once

#include <string_view>
#include <vector>

#include "base/math/Color.h"
#include "base/math/Rect.h"

namespace vexil {

/// A picture that overlays paint in software: one pixel to a point, rows from the top, transparent at first.
/// Painting replaces what was there; the alpha only says how much of the game shows through.
class Canvas {
public:
    Canvas(int width, int height);

    int GetWidth() const { return m_Width; }
    int GetHeight() const { return m_Height; }
    Vector2f GetSize() const { return {static_cast<float>(m_Width), static_cast<float>(m_Height)}; }
    const std::vector<ColorRGBA32>& GetPixels() const { return m_Pixels; }

    void Fill(Rectf area, ColorRGBA32 color);

    /// One line of UTF-8 text from its top left corner, `zoom` times the font's size, cut off at `clip`.
    void DrawText(std::string_view text, Vector2f corner, int zoom, ColorRGBA32 color, const Rectf& clip);

    enum class Align { kLeft, kCenter, kRight };

    /// One line, centred vertically in `box` and cut off at it.
    void DrawLabel(std::string_view text, const Rectf& box, Align align, int zoom, ColorRGBA32 color);

    void DrawButton(std::string_view title, const Rectf& box);

private:
    int m_Width;
    int m_Height;
    std::vector<ColorRGBA32> m_Pixels;
};

/// The colours that all overlays share.
namespace overlay_colors {
constexpr ColorRGBA32 kPanel{20, 22, 38, 245};
constexpr ColorRGBA32 kBar{40, 44, 72, 255};
constexpr ColorRGBA32 kRow{30, 33, 55, 255};
constexpr ColorRGBA32 kButton{52, 104, 190, 255};
constexpr ColorRGBA32 kText{236, 238, 248, 255};
constexpr ColorRGBA32 kFaintText{136, 141, 172, 255};
constexpr ColorRGBA32 kHighlight{255, 204, 84, 255};
}  // namespace overlay_colors

}  // namespace vexil
