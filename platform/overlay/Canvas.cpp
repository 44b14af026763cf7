/*
 * Paints shapes, pictures and text into an array of pixels on the CPU. Callers give points, which
 * the drawing methods scale by the sharpness before they hand single pixels to Paint. Paint drops
 * what lies outside the canvas and blends the rest by coverage. Labels, plates and buttons are put
 * together from Fill and DrawText.
 */
#include "platform/overlay/Canvas.h"

#include "platform/overlay/SystemFont.h"

namespace vexil {
namespace {

using namespace overlay_style;

/// Points to the right for each point upwards.
constexpr float kPlateLean = 0.25f;
constexpr float kStripeWidth = 4;

// A weight of 0.5 becomes 128 of 256. Full weight yields `to` itself, with no rounding.
ColorRGBA32 Mix(ColorRGBA32 from, ColorRGBA32 to, float weight) {
    return weight >= 1 ? to : ColorRGBA32::Lerp(from, to, FloorToInt(weight * 256));
}

/// The two pixels of a row or column between whose centres a place lies.
struct Neighbours {
    // Pixel centres lie at halves: place 2.25 of 4 pixels gives index 1.75, so pixels 1 and 2 with
    // a weight of 192. Beyond the outermost centres the edge pixel is repeated. `count` must be at
    // least 1.
    Neighbours(float place, int count) {
        const float index = std::clamp(place - 0.5f, 0.0f, count - 1.0f);
        first = FloorToInt(index);
        second = std::min(first + 1, count - 1);
        weight = FloorToInt((index - first) * 256);
    }

    ColorRGBA32 Mix(ColorRGBA32 a, ColorRGBA32 b) const { return ColorRGBA32::Lerp(a, b, weight); }
    ColorRGBA32 Mix(const ColorRGBA32* pixels) const { return Mix(pixels[first], pixels[second]); }

    int first, second;
    int weight;  ///< Of the second, in 256ths.
};

}  // namespace

Canvas::Canvas(int width, int height, int sharpness)
    : m_Sharpness(sharpness),
      m_Width(width * sharpness),
      m_Height(height * sharpness),
      m_Pixels(static_cast<size_t>(m_Width) * m_Height) {}

Rectf Canvas::ToPixels(const Rectf& area) const {
    return {area.x * m_Sharpness, area.y * m_Sharpness, area.width * m_Sharpness, area.height * m_Sharpness};
}

void Canvas::Paint(int x, int y, ColorRGBA32 color, float coverage) {
    if (x < 0 || x >= m_Width || y < 0 || y >= m_Height) return;
    ColorRGBA32& pixel = m_Pixels[y * m_Width + x];
    pixel = Mix(pixel, color, coverage);
}

// Only the left and right edges are smoothed; the top and bottom snap to whole rows. A row from
// 3.25 to 5.25 covers pixel 3 by 0.75, pixel 4 fully and pixel 5 by 0.25.
void Canvas::Fill(const Rectf& box, const Shade& shade, float lean) {
    const Rectf area = ToPixels(box);
    for (int y = FloorToInt(area.y); y < FloorToInt(area.GetYMax()); ++y) {
        const float down = Clamp01((y + 0.5f - area.y) / area.height);
        const ColorRGBA32 color = Mix(shade.top, shade.bottom, down);
        const float left = area.x + lean * m_Sharpness * (1 - down);
        const float right = left + area.width;
        for (int x = FloorToInt(left); x < right; ++x) {
            Paint(x, y, color, std::min<float>(x + 1, right) - std::max<float>(x, left));
        }
    }
}

void Canvas::DrawPicture(const Canvas& picture, const Rectf& box, Rectf clip) {
    clip.Clip(box);
    clip.Clip({0, 0, GetSize().x, GetSize().y});
    clip = ToPixels(clip);
    const Rectf area = ToPixels(box);
    // Pixels of the picture for each pixel of the canvas. At 0.5, canvas column 3 has its centre
    // at 1.75 in the picture and mixes columns 1 and 2, the latter with 64 of 256.
    const Vector2f step{picture.m_Width / area.width, picture.m_Height / area.height};
    const int left = RoundToInt(clip.x);
    // All rows take the same columns. To find them anew would take longer than all else.
    std::vector<Neighbours> columns;
    for (int x = left; x < RoundToInt(clip.GetXMax()); ++x)
        columns.emplace_back((x + 0.5f - area.x) * step.x, picture.m_Width);

    for (int y = RoundToInt(clip.y); y < RoundToInt(clip.GetYMax()); ++y) {
        const Neighbours rows((y + 0.5f - area.y) * step.y, picture.m_Height);
        const ColorRGBA32* upper = &picture.m_Pixels[rows.first * picture.m_Width];
        const ColorRGBA32* lower = &picture.m_Pixels[rows.second * picture.m_Width];
        for (int x = left; const Neighbours& column : columns) {
            const auto [r, g, b, a] = rows.Mix(column.Mix(upper), column.Mix(lower));
            // The alpha serves as coverage, and the colour goes in as opaque, so that the alpha
            // does not count twice.
            Paint(x++, y, {r, g, b, UINT8_MAX}, a / 255.0f);
        }
    }
}

void Canvas::DrawText(std::string_view text, Vector2f pen, const TextStyle& style, const Rectf& clip) {
    const Rectf visible = ToPixels(clip);
    const auto [r, g, b, a] = style.color;
    pen = pen * m_Sharpness;
    for (const std::string_view character : SplitCharacters(text)) {
        const SystemGlyph& glyph = GetSystemGlyph(character, style.size * m_Sharpness);
        for (int row = 0; row < glyph.height; ++row) {
            for (int column = 0; column < glyph.width; ++column) {
                const Vector2f point{pen.x + glyph.left + column, pen.y - glyph.ascent + row};
                // Both factors run to 255: half coverage, 128, at an alpha of 128 gives about
                // 0.25.
                const float coverage = glyph.coverage[row * glyph.width + column] * a / (255.0f * 255);
                if (visible.Contains(point))
                    Paint(FloorToInt(point.x), FloorToInt(point.y), {r, g, b, UINT8_MAX}, coverage);
            }
        }
        // The glyph is drawn at the sharp size, but the pen moves by the advance of the plain
        // size. This keeps the text as wide in points at every sharpness.
        pen.x += GetSystemGlyph(character, style.size).advance * m_Sharpness;
    }
}

void Canvas::DrawLabel(std::string_view text, const Rectf& box, Align align, const TextStyle& style) {
    const float spare = box.width - MeasureText(text, style.size);
    const float indent = align == Align::kLeft ? 0 : align == Align::kCenter ? spare / 2 : spare;
    const int capitalHeight = GetSystemGlyph("H", style.size).ascent;
    // Centres the capitals: in a box 30 high, capitals of 12 put the baseline at 21, with 9 free
    // above and below. The clip spans the canvas from top to bottom, so that letters reaching
    // below the baseline stay whole.
    DrawText(text, {box.x + indent, box.y + (box.height + capitalHeight) / 2}, style,
             {box.x, 0, box.width, GetSize().y});
}

void Canvas::DrawPlate(const Rectf& box, bool isChosen) {
    // The plate gives up as much width as it leans, or its top would leave the box. At 200 by 40
    // it leans by 10 and is 190 wide, so the top edge ends at about 200.
    const float lean = box.height * kPlateLean;
    const ColorRGBA32 stripe = isChosen ? kScarlet : kGold;
    Fill({box.x, box.y, box.width - lean, box.height}, isChosen ? kChosenPlate : kPlate, lean);
    // Painted after the plate, which would otherwise cover it, and with the same lean to follow
    // its edge.
    Fill({box.x, box.y, kStripeWidth, box.height}, {stripe, stripe}, lean);
}

void Canvas::DrawButton(std::string_view title, const Rectf& box) {
    DrawPlate(box, false);
    DrawLabel(title, {box.x + kStripeWidth, box.y, box.width - kStripeWidth, box.height}, Align::kCenter,
              {kSmallSize, kText});
}

}  // namespace vexil
