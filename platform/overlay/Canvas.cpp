#include "platform/overlay/Canvas.h"

#include "platform/overlay/PixelFont.h"

namespace vexil {

Canvas::Canvas(int width, int height)
    : m_Width(width), m_Height(height), m_Pixels(static_cast<size_t>(width) * height) {}

void Canvas::Fill(Rectf area, ColorRGBA32 color) {
    area.Clip({0, 0, static_cast<float>(m_Width), static_cast<float>(m_Height)});
    for (int y = FloorToInt(area.y); y < FloorToInt(area.GetYMax()); ++y) {
        for (int x = FloorToInt(area.x); x < FloorToInt(area.GetXMax()); ++x) m_Pixels[y * m_Width + x] = color;
    }
}

void Canvas::DrawText(std::string_view text, Vector2f corner, int zoom, ColorRGBA32 color, const Rectf& clip) {
    const auto dot = static_cast<float>(zoom);
    for (const std::string_view character : SplitCharacters(text)) {
        for (int row = 0; row < kGlyphHeight; ++row) {
            for (int column = 0; column < kGlyphWidth; ++column) {
                Rectf square{corner.x + column * dot, corner.y + row * dot, dot, dot};
                square.Clip(clip);
                if (IsGlyphDotSet(character, column, row)) Fill(square, color);
            }
        }
        corner.x += kGlyphAdvance * dot;
    }
}

void Canvas::DrawLabel(std::string_view text, const Rectf& box, Align align, int zoom, ColorRGBA32 color) {
    const float spare = box.width - MeasureText(text) * zoom;
    const float indent = align == Align::kLeft ? 0 : align == Align::kCenter ? spare / 2 : spare;
    DrawText(text, {box.x + indent, box.y + (box.height - kCapitalHeight * zoom) / 2}, zoom, color, box);
}

void Canvas::DrawButton(std::string_view title, const Rectf& box) {
    // Two rectangles that leave out the corners.
    Fill({box.x + 1, box.y, box.width - 2, box.height}, overlay_colors::kButton);
    Fill({box.x, box.y + 1, box.width, box.height - 2}, overlay_colors::kButton);
    DrawLabel(title, box, Align::kCenter, 1, overlay_colors::kText);
}

}  // namespace vexil
