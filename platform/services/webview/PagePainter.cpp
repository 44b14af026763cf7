/*
 * Draws a page for litehtml, which lays it out and calls back for fonts, style sheets, pictures
 * and drawing. For some tags create_element puts in elements defined here, which change how
 * litehtml lays out or draws them. Photo::draw hands its fit and opacity to draw_background
 * through photoFit and photoOpacity, which hold only during that call. What is drawn is cut to the
 * canvas and to the clips in m_Clips.
 */
#include "platform/services/webview/PagePainter.h"

#include <litehtml/el_image.h>
#include <litehtml/el_table.h>
#include <litehtml/el_tr.h>

#include <algorithm>
#include <cmath>

#include "base/text/Strings.h"
#include "platform/overlay/SystemFont.h"
#include "platform/services/web/URL.h"
#include "platform/services/webview/PageRoot.h"
#include "platform/services/webview/PageStyles.h"

namespace vexil {
namespace {

constexpr int kSmallestFont = 4;
constexpr int kLargestFont = 128;
constexpr int kPixelsPerInch = 96;
constexpr int kPointsPerInch = 72;

// What a font handle points to. create_font allocates it, and it lives until litehtml gives the
// handle back to delete_font.
struct PageFont {
    int size;
    int ascent;
    bool isUnderlined;
    bool isStruckOut;
};

Canvas& AsCanvas(litehtml::uint_ptr handle) {
    return *reinterpret_cast<Canvas*>(handle);
}

const PageFont& AsFont(litehtml::uint_ptr handle) {
    return *reinterpret_cast<const PageFont*>(handle);
}

/// What has no known colour is drawn in black, but leaves its background as it is.
litehtml::web_color GetInk(litehtml::web_color color) {
    const bool isUnknown = ColorRGBA32{color.red, color.green, color.blue, color.alpha} == kUnknownColor;
    return isUnknown ? litehtml::web_color() : color;
}

/// The opacity that follows this mark in the address of a background's picture.
float GetMarked(const std::string& address, std::string_view mark, float otherwise) {
    // The number ends at the first character that cannot belong to it, so another mark may follow.
    // A mark at the very end of the address reads as 0.
    const size_t at = address.find(mark);
    return at == std::string::npos ? otherwise : Clamp01(std::strtof(&address[at + mark.size()], nullptr));
}

Rectf ToRect(const litehtml::position& box) {
    return {static_cast<float>(box.x), static_cast<float>(box.y), static_cast<float>(box.width),
            static_cast<float>(box.height)};
}

/// A table of data that is wider than its contents. Left to itself, litehtml gives all the room that is left to the
/// last column, or to the only one with more than a word in a cell.
class Table final : public litehtml::el_table {
public:
    using el_table::el_table;

    // Lays the table out once to learn its widths and, if there is room to spare, a second time
    // with that room shared out. Columns with a width of their own keep it and count in neither
    // sum.
    int render(int x, int y, int maxWidth, bool isSecondPass) override {
        const int width = el_table::render(x, y, maxWidth, isSecondPass);
        std::vector<litehtml::table_column*> columns;  // Those that do not say how wide they are.
        for (int i = 0; m_grid && i < m_grid->cols_count(); ++i) {
            if (m_grid->column(i).css_width.is_predefined()) columns.push_back(&m_grid->column(i));
        }
        int taken = 0;
        int wanted = 0;
        for (const litehtml::table_column* column : columns) {
            taken += column->width;
            wanted += column->max_width;
        }
        // Tables that hold others lay out a page, and each would double the time that those within it take.
        if (taken <= wanted || wanted == 0 || select_all("table").size() > 1) return width;

        // Each column gets its share by what its contents want: with 100 and 300 wanted and 800
        // taken, they become 200 and 600.
        for (litehtml::table_column* column : columns)
            column->css_width.set_value(static_cast<float>(taken) * column->max_width / wanted, litehtml::css_units_px);
        const int evenWidth = el_table::render(x, y, maxWidth, isSecondPass);
        // They must be automatic again, or the next layout, perhaps for another width, would take
        // these numbers for the page's own and leave them.
        for (litehtml::table_column* column : columns) column->css_width.predef(0);
        return evenWidth;
    }
};

/// A row without a background has that of its `thead` or `tbody`, which litehtml does not paint.
class Row final : public litehtml::el_tr {
public:
    using el_tr::el_tr;

    const litehtml::background* get_background(bool isOwn) override {
        const litehtml::background* own = el_tr::get_background(isOwn);
        return own || !parent() ? own : parent()->get_background(true);
    }
};

/// A picture that may be faded, and keep its shape in its place. litehtml knows neither `opacity` nor `object-fit`.
class Photo final : public litehtml::el_image {
public:
    using el_image::el_image;

    // el_image::draw calls draw_background, which reads both values. They are reset afterwards, or
    // the backgrounds drawn next would be fitted and faded like this picture.
    void draw(litehtml::uint_ptr canvas, int x, int y, const litehtml::position* clip) override {
        auto& painter = static_cast<PagePainter&>(*get_document()->container());
        painter.photoFit = get_style_property("object-fit", false, "");
        for (const litehtml::element* box = this; box; box = box->parent().get()) {
            // Asked for without inheritance, since each box fades all that is in it: a photo at
            // 0.5 in a box at 0.5 is drawn at 0.25.
            const float opacity = std::strtof(box->get_style_property("opacity", false, "1"), nullptr);
            if (opacity > 0 && opacity < 1) painter.photoOpacity *= opacity;  // A script would show what has none.
        }
        el_image::draw(canvas, x, y, clip);
        painter.photoFit.clear();
        painter.photoOpacity = 1;
    }
};

/// Lets the picture cover its whole place, or keep within it.
void FitPicture(litehtml::background_paint& place, Vector2f picture, const std::string& fit) {
    if (fit != "cover" && fit != "contain" && fit != "scale-down") return;
    // A picture of 200 by 100 in a place of 100 by 100 has the scales 0.5 and 1. To cover, it
    // stays 200 by 100 and moves 50 to the left, and the clip to the box cuts off both sides. To
    // be contained, it shrinks to 100 by 50 and moves 25 down.
    const float across = place.image_size.width / picture.x, down = place.image_size.height / picture.y;
    const float scale = fit == "cover" ? std::max(across, down) : std::min(across, down);
    const int width = RoundToInt(picture.x * scale), height = RoundToInt(picture.y * scale);
    place.position_x += (place.image_size.width - width) / 2;
    place.position_y += (place.image_size.height - height) / 2;
    place.image_size.width = width;
    place.image_size.height = height;
}

}  // namespace

// Null leaves the tag to litehtml's own element.
litehtml::element::ptr PagePainter::create_element(Text tag, const litehtml::string_map&,
                                                   const litehtml::document::ptr& document) {
    if (std::string_view(tag) == "html") return std::make_shared<PageRoot>(document);
    if (std::string_view(tag) == "img") return std::make_shared<Photo>(document);
    if (std::string_view(tag) == "tr") return std::make_shared<Row>(document);
    return std::string_view(tag) == "table" ? std::make_shared<Table>(document) : nullptr;
}

// Text

PagePainter::Handle PagePainter::create_font(Text, int size, int, litehtml::font_style, unsigned decoration,
                                             litehtml::font_metrics* metrics) {
    // Clamped before anything is derived from it, so that metrics, measuring and drawing agree. A
    // size of 16 gives a line of 20, with 16 above the baseline and 4 below.
    size = std::clamp(size, kSmallestFont, kLargestFont);
    const bool isUnderlined = decoration & litehtml::font_decoration_underline;
    const bool isStruckOut = decoration & litehtml::font_decoration_linethrough;
    metrics->ascent = size;
    metrics->descent = size / 4;
    metrics->height = metrics->ascent + metrics->descent;
    metrics->x_height = GetSystemGlyph("x", size).ascent;
    // litehtml leaves out spaces unless told otherwise, and then a line under several words would
    // have gaps.
    metrics->draw_spaces = isUnderlined || isStruckOut;
    return reinterpret_cast<Handle>(new PageFont{size, metrics->ascent, isUnderlined, isStruckOut});
}

void PagePainter::delete_font(Handle font) {
    delete &AsFont(font);
}

int PagePainter::text_width(Text text, Handle font) {
    return RoundToInt(MeasureText(text, AsFont(font).size));
}

// 12 points are 16 pixels. A page may name a huge number, so the product is formed as a double,
// where it cannot overflow.
int PagePainter::pt_to_px(int points) const {
    return SaturatingCast<int>(static_cast<double>(points) * kPixelsPerInch / kPointsPerInch);
}

std::string PagePainter::resolve_color(const std::string& name) const {
    return ResolveStyleColor(name);
}

void PagePainter::transform_text(std::string& text, litehtml::text_transform transform) {
    if (transform == litehtml::text_transform_uppercase) text = ToUpperString(text);
    if (transform == litehtml::text_transform_lowercase) text = ToLowerString(text);
    if (transform == litehtml::text_transform_capitalize && !text.empty()) text.front() = ToUpper(text.front());
}

// Resources

std::string PagePainter::Resolve(const std::string& link, Text baseURL) const {
    return ResolveURL(baseURL && *baseURL ? baseURL : m_BaseURL, link);
}

void PagePainter::set_base_url(Text url) {
    // Resolved against the base so far, so that a relative one works too.
    if (url && *url) m_BaseURL = Resolve(url, nullptr);
}

// Replaces `text` with the sheet and `baseURL` with the sheet's address, against which its own
// relative addresses are then resolved. Lengths are converted with the present width of the view,
// so the result belongs to that width.
void PagePainter::import_css(std::string& text, const std::string& url, std::string& baseURL) {
    // An import may have its quotes still on.
    const size_t start = url.find_first_not_of("\"'");
    // For "a.css" in quotes, start is 1 and five characters remain. With nothing but quotes, start
    // is npos and the length wraps round to 1, which at the end of the string still yields an
    // empty one.
    baseURL =
        Resolve(url.substr(std::min(start, url.size()), url.find_last_not_of("\"'") + 1 - start), baseURL.c_str());
    // Each sheet counts once, or one that imports itself would never end.
    if (m_ImportedSheets.insert(baseURL).second)
        text = MeasureInPixels(SimplifyStyles(UnnestRules(m_Resources.GetText(baseURL))), viewSize.width);
}

// The marks are no part of the real address, so the picture is looked up without them. Measuring
// and drawing both come through here and thus ask for the same one.
std::string PagePainter::FindPicture(const std::string& source, Text baseURL) const {
    const std::string address = source.substr(0, std::min(source.find(kTintMark), source.find(kFadeMark)));
    return address.empty() || address.starts_with(kEmbeddedPicture) ? address : Resolve(address, baseURL);
}

void PagePainter::get_image_size(Text source, Text baseURL, litehtml::size& size) {
    const Vector2f found = m_Resources.GetPictureSize(FindPicture(source, baseURL));
    size.width = RoundToInt(found.x);
    size.height = RoundToInt(found.y);
}

void PagePainter::on_anchor_click(Text url, const litehtml::element::ptr&) {
    clickedURL = Resolve(url, nullptr);
}

// Drawing

Rectf PagePainter::Clip(const Canvas& canvas, Rectf area) const {
    area.Clip({0, 0, canvas.GetSize().x, canvas.GetSize().y});
    for (const Rectf& clip : m_Clips) area.Clip(clip);
    return area;
}

void PagePainter::set_clip(const litehtml::position& box, const litehtml::border_radiuses&, bool, bool) {
    // litehtml would also cut off what lies over the padding, such as badges and the titles of cards.
    litehtml::position area = box;
    for (const auto& [place, padding, isFixed] : clippedBoxes) {
        // The boxes are noted in the page's coordinates, while litehtml draws in the view's: with
        // viewTop at 300, a box at 500 is met at 200. Fixed ones do not scroll. If no box agrees
        // in all four numbers, the clip stays as litehtml gave it.
        const int top = place.y - (isFixed ? 0 : viewTop);
        const bool isIt = place.x == box.x && top == box.y && place.width == box.width && place.height == box.height;
        if (!isIt) continue;
        area += padding;
        break;
    }
    m_Clips.push_back(ToRect(area));
}

void PagePainter::Fill(Canvas& canvas, const Rectf& area, litehtml::web_color color) const {
    if (color.alpha == 0) return;
    // A single pixel stretched over the area, so that colours take the same way through
    // DrawPicture and the clips as pictures do.
    Canvas dot(1, 1);
    *dot.GetRow(0) = {color.red, color.green, color.blue, color.alpha};
    canvas.DrawPicture(dot, area, Clip(canvas, area));
}

void PagePainter::draw_text(Handle canvas, Text text, Handle fontHandle, litehtml::web_color color,
                            const litehtml::position& box) {
    const PageFont& font = AsFont(fontHandle);
    color = GetInk(color);
    const Rectf area = ToRect(box);
    // The pen stands on the baseline: in a box at 100 with a size of 16, that is 116. An underline
    // then lies at 117, and a strike at 111, since 16 / 3 is 5 in integers.
    const Vector2f pen{area.x, area.y + font.ascent};
    Canvas& target = AsCanvas(canvas);
    const Rectf clip = Clip(target, {0, 0, target.GetSize().x, target.GetSize().y});
    target.DrawText(text, pen, {font.size, {color.red, color.green, color.blue, color.alpha}}, clip);
    if (font.isUnderlined) Fill(target, {pen.x, pen.y + 1, area.width, 1}, color);
    if (font.isStruckOut) Fill(target, {pen.x, pen.y - font.size / 3, area.width, 1}, color);
}

void PagePainter::draw_list_marker(Handle canvas, const litehtml::list_marker& marker) {
    Fill(AsCanvas(canvas), ToRect(marker.pos), GetInk(marker.color));
}

// Paints the colour, then the picture, then a tint of the same colour over it. While there is no
// picture, only the plain colour shows. The root's background fills the whole canvas, even where
// the page is shorter.
void PagePainter::draw_background(Handle canvas, const litehtml::background_paint& background) {
    Canvas& target = AsCanvas(canvas);
    const Rectf box =
        background.is_root ? Rectf{0, 0, target.GetSize().x, target.GetSize().y} : ToRect(background.clip_box);
    Fill(target, box, background.color);
    const bool hasSize = background.image_size.width > 0 && background.image_size.height > 0;
    const std::string address = FindPicture(background.image, background.baseurl.c_str());
    if (const Canvas* picture = hasSize ? m_Resources.GetPicture(address) : nullptr) {
        litehtml::background_paint place = background;
        FitPicture(place, picture->GetSize(), photoFit);
        const float opacity = photoOpacity * GetMarked(background.image, kFadeMark, 1);
        DrawTiles(target, *picture, place, Clip(target, box), opacity);
        litehtml::web_color color = background.color;
        // A tint of 0.5 over a picture at full strength gives an alpha of 127. Without the mark it
        // is 0, and Fill does nothing.
        color.alpha = static_cast<uint8_t>(255 * opacity * GetMarked(background.image, kTintMark, 0));
        Fill(target, box, color);
    }
}

void PagePainter::DrawTiles(Canvas& canvas, const Canvas& picture, const litehtml::background_paint& background,
                            const Rectf& area, float opacity) {
    const auto [width, height] = background.image_size;
    const litehtml::background_repeat repeat = background.repeat;
    const bool repeatsAcross =
        repeat == litehtml::background_repeat_repeat || repeat == litehtml::background_repeat_repeat_x;
    const bool repeatsDown =
        repeat == litehtml::background_repeat_repeat || repeat == litehtml::background_repeat_repeat_y;
    // Repetition starts with the last tile that begins at or before the area: from 10, with a
    // width of 100 and an area at 250, that is 210. So the work depends on the visible area and
    // not on the length of the page.
    float left = background.position_x, top = background.position_y;
    if (repeatsAcross) left += std::floor((area.x - left) / width) * width;
    if (repeatsDown) top += std::floor((area.y - top) / height) * height;
    const float right = repeatsAcross ? area.GetXMax() : left + 1;
    const float bottom = repeatsDown ? area.GetYMax() : top + 1;
    for (float y = top; y < bottom; y += height) {
        for (float x = left; x < right; x += width) {
            canvas.DrawPicture(picture, {x, y, static_cast<float>(width), static_cast<float>(height)}, area, opacity);
        }
    }
}

void PagePainter::draw_borders(Handle canvas, const litehtml::borders& borders, const litehtml::position& position,
                               bool) {
    // Each visible style, dotted or double ones too, becomes a solid bar.
    const auto draw = [&](const litehtml::border& border, const Rectf& area) {
        if (border.width > 0 && border.style > litehtml::border_style_hidden)
            Fill(AsCanvas(canvas), area, GetInk(border.color));
    };
    const Rectf box = ToRect(position);
    const float left = borders.left.width, right = borders.right.width;
    const float top = borders.top.width, bottom = borders.bottom.width;
    // Top and bottom are drawn last and run the full width, so the corners take their colours.
    draw(borders.left, {box.x, box.y, left, box.height});
    draw(borders.right, {box.GetXMax() - right, box.y, right, box.height});
    draw(borders.top, {box.x, box.y, box.width, top});
    draw(borders.bottom, {box.x, box.GetYMax() - bottom, box.width, bottom});
}

// The view

void PagePainter::get_client_rect(litehtml::position& client) const {
    client = {0, 0, viewSize.width, viewSize.height};
}

// Screen and view are given the same size, so that rules for narrow screens go by the view and not
// by the real display.
void PagePainter::get_media_features(litehtml::media_features& media) const {
    media.type = litehtml::media_type_screen;
    media.width = media.device_width = viewSize.width;
    media.height = media.device_height = viewSize.height;
    media.color = 8;
    media.resolution = kPixelsPerInch;
}

}  // namespace vexil
