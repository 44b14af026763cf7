#include "platform/services/webview/WebPage.h"

#include <litehtml.h>
#include <litehtml/el_text.h>

#include <algorithm>
#include <bit>
#include <regex>
#include <set>
#include <utility>

#include "base/text/Strings.h"
#include "base/text/Unicode.h"
#include "platform/services/webview/PagePainter.h"
#include "platform/services/webview/PageStyles.h"

namespace vexil {
namespace {

/// What is wider still is cut off, since it could not be read anyway.
constexpr int kWidestPage = 1280;

constexpr const char* kDefaultStyles = R"(
    head, title, meta, link, style, script, template, datalist, dialog, [popover], [hidden] { display: none }
    html, body, div, p, center, form, pre, blockquote, address, hr, h1, h2, h3, h4, h5, h6, ul, ol, dl, dt, dd,
    header, footer, main, nav, section, article, aside, figure, figcaption, details, summary, fieldset, legend,
    dialog[open] { display: block }
    br { display: inline-block }
    html { width: 100%; height: 100%; position: relative }
    body { margin: 8px }
    p, pre, ul, ol, dl, blockquote { margin-top: 1em; margin-bottom: 1em }
    h1, h2, h3, h4, h5, h6 { margin-top: 0.7em; margin-bottom: 0.7em }
    h1 { font-size: 2em } h2 { font-size: 1.5em } h3 { font-size: 1.17em } small { font-size: 0.83em }
    big { font-size: 1.2em }
    center, th, caption { text-align: center }
    pre { white-space: pre }
    a[href] { color: #0000ee; text-decoration: underline }
    u, ins { text-decoration: underline } s, strike, del { text-decoration: line-through }
    mark { background: #ffff00; color: black }
    sub, sup { font-size: 0.83em; position: relative; top: 0.2em } sup { top: -0.4em }
    hr { border-top: 1px solid #999; margin: 0.5em auto }
    button, select, [type=submit], [type=button] { display: inline-block; box-sizing: border-box }
    button, [type=submit], [type=button] { text-align: center }
    option { display: block } textarea { display: inline-block; white-space: pre-wrap }
    img { display: inline-block } img[align=left] { float: left } img[align=right] { float: right }
    br[clear] { clear: both } h1[align=center], h2[align=center], h3[align=center] { text-align: center }
    li > ul, li > ol { margin-top: 0; margin-bottom: 0 }
    ul, ol { padding-left: 30px } blockquote, dd { margin-left: 30px }
    li { display: list-item } ul { list-style-type: disc } ol { list-style-type: decimal }
    ol[type=a] { list-style-type: lower-alpha } ol[type=i] { list-style-type: lower-roman }
    table { display: table; border-spacing: 2px } caption { display: table-caption }
    center > table, [align=center] > table, table[align=center] { margin-left: auto; margin-right: auto }
    thead, tbody, tfoot { display: table-row-group } tr { display: table-row; vertical-align: middle }
    tr[valign=top] { vertical-align: top } tr[valign=bottom] { vertical-align: bottom }
    td, th { display: table-cell; padding: 1px; vertical-align: inherit }
    table[border], table[border] td, table[border] th { border: 1px solid #999 }
    table[border="0"], table[border="0"] td, table[border="0"] th { border: none }
)";

/// Whatever is not UTF-8 is read as Western European text, be it the whole page or a stray letter.
std::string ToUTF8(std::string_view text) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    // Windows-1252 puts these where Latin-1 has control characters.
    constexpr char16_t kFrom0x80[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                      0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                      0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                      0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
    if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
    std::string result;
    std::u16string units;
    while (!text.empty()) {
        const auto byte = static_cast<uint8_t>(text[0]);
        const std::string_view letter = text.substr(0, std::max(std::countl_one(byte), 1));
        const bool isUTF8 = ConvertUTF8toUTF16(letter, units) && !units.empty();
        const char16_t western = byte >= 0x80 && byte < 0xA0 ? kFrom0x80[byte - 0x80] : char16_t{byte};
        result += isUTF8 ? std::string(letter) : ConvertUTF16toUTF8({&western, 1});
        text.remove_prefix(isUTF8 ? letter.size() : 1);
    }
    return result;
}

std::string EscapeHTML(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        const bool isMarkup = std::string_view("&<>\"'").find(c) != std::string_view::npos;
        escaped += isMarkup ? "&#" + std::to_string(c) + ";" : std::string(1, c);
    }
    return escaped;
}

/// Spells out characters of texts and of paths, so that these are not simplified as if they were styles. The parser
/// would put a text at the end of a form behind it, but for a comment in between.
std::string ProtectTexts(const std::string& html) {
    constexpr std::pair<std::string_view, std::string_view> others[] = {
        {"<!--", "-->"}, {"<style", "</style"}, {"<script", "</script"}};
    // For paper, or for the night. The renderer lets them count always.
    static const std::regex otherMedia(
        R"re(^<style\b[^>]{0,200}\smedia\s{0,4}=\s{0,4}["']?(?:print["'\s>]|[^"'>]{0,60}dark))re",
        std::regex::icase | std::regex::optimize);
    const std::string lower = ToLowerString(html);
    std::string result;
    bool isInTag = false;
    char quote = 0;
    for (size_t i = 0; i < html.size(); ++i) {
        for (const auto& [start, finish] : others) {
            if (!std::string_view(lower).substr(i).starts_with(start)) continue;
            const size_t end = std::min(lower.find(finish, i), html.size());
            const size_t sheet = start == "<style" ? std::min(html.find('>', i) + 1, end) : end;
            const std::string tag = html.substr(i, sheet - i);
            result += tag;
            if (!std::regex_search(tag, otherMedia)) result += UnnestRules(html.substr(sheet, end - sheet));
            i = end;
            isInTag = false;
            quote = 0;
        }
        if (i == html.size()) break;
        if (std::string_view(lower).substr(i).starts_with("</form")) result += "<!---->";
        const char c = html[i];
        if (quote != 0) {
            if (c == quote) quote = 0;
        } else if (isInTag && (c == '"' || c == '\'')) {
            quote = c;
        } else {
            isInTag = isInTag ? c != '>' : c == '<';
        }
        const bool couldBeStyle = std::string_view(isInTag ? "\\" : "\\:({").find(c) != std::string_view::npos;
        result += couldBeStyle ? "&#" + std::to_string(c) + ";" : std::string(1, c);
    }
    return result;
}

/// The colours that old pages give in the tag of their body. Any style sheet may choose others.
std::string MakeBodyStyles(const std::string& html) {
    static const std::regex body(R"(<body\s[^>]{0,400})", std::regex::icase);
    static const std::regex attribute(
        R"re(\s(?:(bgcolor)|(text)|link)\s{0,4}=\s{0,4}["']?(?:#?([0-9a-f]{6})\b|([a-z]{3,20})))re", std::regex::icase);
    std::smatch tag;
    if (!std::regex_search(html, tag, body)) return {};
    std::string styles;
    for (std::sregex_iterator match(tag[0].first, tag[0].second, attribute), end; match != end; ++match) {
        const bool isBackground = (*match)[1].matched, isText = (*match)[2].matched;
        styles += isBackground ? "body { background-color: " : isText ? "body { color: " : "a[href] { color: ";
        styles += (*match)[3].matched ? '#' + match->str(3) : match->str(4);
        styles += " }\n";
    }
    return styles;
}

/// The room in the cells of tables that ask for it in their tag.
std::string MakeCellStyles(const std::string& html) {
    static const std::regex attribute(R"re(\scellpadding\s{0,4}=\s{0,4}["']?(\d{1,3})\b)re", std::regex::icase);
    std::set<std::string> paddings;
    for (std::sregex_iterator match(html.begin(), html.end(), attribute), end; match != end; ++match)
        paddings.insert(match->str(1));
    std::string styles;
    for (const std::string& padding : paddings)
        styles += "table[cellpadding=\"" + padding + "\"] > * > tr > * { padding: " + padding + "px }\n";
    return styles;
}

/// The element's own attribute counts after `style`, unless that is important.
void SetStyle(litehtml::element& element, const char* style, const std::string& baseURL = {}) {
    // Texts that a style sheet adds before and after elements would be added again.
    if (auto* tag = dynamic_cast<litehtml::html_tag*>(&element)) tag->html_tag::add_style(style, baseURL);
    element.parse_styles(true);
}

/// Leaves of each list to choose from only the entry that is chosen.
void CloseLists(litehtml::element& root) {
    for (const auto& list : root.select_all("select:not([multiple])")) {
        const litehtml::elements_vector entries = list->select_all("option");
        const auto chosen =
            std::ranges::find_if(entries, [](const auto& entry) { return entry->get_attr("selected"); });
        const size_t shown = chosen != entries.end() ? chosen - entries.begin() : 0;
        for (size_t i = 0; i < entries.size(); ++i)
            SetStyle(*entries[i], i == shown ? "display: block !important" : "display: none !important");
    }
}

/// Writes on buttons what their tag says.
void LabelButtons(const litehtml::document::ptr& document) {
    for (const char* buttons : {"input[type=submit]", "input[type=button]"}) {
        for (const auto& button : document->root()->select_all(buttons)) {
            const auto label = std::make_shared<litehtml::el_text>(button->get_attr("value", ""), document);
            button->appendChild(label);
            label->parse_styles(false);
        }
    }
}

/// Whether it takes up room. Many pages give a style to the empty texts before and after each element.
bool IsInFlow(const litehtml::element& element) {
    const bool isEmpty = element.get_display() == litehtml::display_inline && element.get_children_count() == 0 &&
                         !element.is_replaced();
    return !isEmpty && !element.is_white_space() && element.in_normal_flow() &&
           element.get_float() == litehtml::float_none;
}

/// Whether anything in it takes up room, and not only lies over it.
bool HasContent(const litehtml::element& box) {
    for (int i = 0; i < static_cast<int>(box.get_children_count()); ++i) {
        const litehtml::element::ptr child = box.get_child(i);
        if (IsInFlow(*child) && (child->get_children_count() == 0 || HasContent(*child))) return true;
    }
    return false;
}

std::string GetStyle(const litehtml::element& element, const char* property) {
    const char* value = element.get_style_property(property, false, "");
    return value ? value : "";  // A text has none.
}

/// Puts right what the renderer makes of an empty box that keeps its shape at any width, for the picture over it. It
/// knows no `aspect-ratio`, and would cut off all that lies over the padding.
void MendShape(litehtml::element& box) {
    bool isShaped = (GetStyle(box, "padding-top") + GetStyle(box, "padding-bottom")).find('%') != std::string::npos;
    float width, height = 1;
    if (GetStyle(box, "height").empty() &&
        std::sscanf(GetStyle(box, "aspect-ratio").c_str(), "%f / %f", &width, &height) > 0 && width > 0) {
        const std::string ownWidth = GetStyle(box, "width");
        char* unit = nullptr;
        const float value = std::strtof(ownWidth.c_str(), &unit);
        const std::string padding = value > 0 ? Format("%g%s", value * height / width, unit)  //
                                              : Format("%g%%", 100 * height / width);
        SetStyle(box, ("padding-bottom: " + padding).c_str());
        isShaped = true;
    }
    if (!isShaped) return;
    SetStyle(box, "height: auto !important; overflow: visible !important");
    constexpr const char* kAllOver = "position: absolute; top: 0; left: 0; width: 100%; height: 100% !important";
    for (const auto& picture : box.select_all("img")) {
        if (GetStyle(*picture, "width") != "100%") continue;
        SetStyle(*picture, kAllOver);
        if (picture->parent()->get_tagName() == std::string_view("picture")) SetStyle(*picture->parent(), kAllOver);
    }
}

/// Lets the picture below an empty box shine through, as the box is there to darken it.
void MendOpacity(litehtml::element& box) {
    const litehtml::background* background = box.get_background(true);
    float opacity;
    if (!background || std::sscanf(GetStyle(box, "opacity").c_str(), "%f", &opacity) != 1 || opacity >= 1) return;
    const litehtml::web_color& color = background->m_color;
    std::string style = Format("background-color: rgba(%d,%d,%d,%.3f) !important", color.red, color.green, color.blue,
                               color.alpha / 255.0 * opacity);
    // A script would show a picture that has none.
    if (!background->m_image.empty() && opacity > 0)
        style += "; background-image: url(\"" + background->m_image + std::string(kFadeMark) +
                 Format("%g\") !important", opacity);
    SetStyle(box, style.c_str(), std::string(background->m_baseurl));
}

/// Whether it lies unseen over the page or beyond the edge of the view, until a pointer or a script brings it in: a
/// hint, a menu or a dialogue.
bool IsWaiting(const litehtml::element& element) {
    const litehtml::element_position place = element.get_element_position();
    if (place < litehtml::element_position_absolute) return false;
    const auto isZero = [&](const char* property) {
        float value;
        return std::sscanf(GetStyle(element, property).c_str(), "%f", &value) == 1 && value == 0;
    };
    // One that fades in by itself is meant to be seen.
    if (isZero("opacity") && GetStyle(element, "animation").empty() && GetStyle(element, "animation-name").empty())
        return true;
    if (place != litehtml::element_position_fixed) return false;
    static const std::regex outside(R"re(translate(?:x|y|3d)?\([^()]{0,20}?\b1\d\d%)re",
                                    std::regex::icase | std::regex::optimize);
    // Both lengths of a box in the middle are often given, but one alone only if its left edge is there.
    static const std::regex aside(R"re(translate(?:x|y|3d)?\(-?[2-9]\d\dpx\s{0,4}(?:,\s{0,4}0|\)))re",
                                  std::regex::icase | std::regex::optimize);
    const std::string movement = GetStyle(element, "transform") + " translate(" + GetStyle(element, "translate") + ")";
    return isZero("width") || isZero("height") || std::regex_search(movement, outside) ||
           (GetStyle(element, "left") != "50%" && std::regex_search(movement, aside));
}

/// Whether it says how wide it is, and not only `auto` or `fit-content`.
bool HasOwnWidth(const litehtml::element& element) {
    return GetStyle(element, "width").find_first_of("0123456789") != std::string::npos;
}

/// Puts right the size of a picture that goes by the room around it.
void MendPicture(litehtml::element& picture) {
    if (!picture.is_replaced() || !picture.in_normal_flow()) return;
    const std::string height = GetStyle(picture, "height");
    const auto isComputed = [&](const char* property) {
        return GetStyle(picture, property).find('(') != std::string::npos;
    };
    if (isComputed("width") || isComputed("max-width")) {
        // The renderer would make it as wide as its file. A height without a unit is that of the file, too.
        const bool isOfFile = !height.empty() && std::isdigit(static_cast<uint8_t>(height.back()));
        SetStyle(picture,
                 isOfFile ? "max-width: 100% !important; height: auto !important" : "max-width: 100% !important");
    } else if (height.ends_with('%') && HasOwnWidth(picture)) {
        // Where nobody has given the height around it, or in a link, the renderer would take the share for pixels.
        litehtml::element::ptr outer = picture.parent();
        while (outer->parent() && outer->get_display() == litehtml::display_inline) outer = outer->parent();
        int whole;
        const bool isGiven = outer->get_predefined_height(whole);
        const std::string own = isGiven ? Format("%gpx", whole * std::atof(height.c_str()) / 100) : "auto";
        SetStyle(picture, ("height: " + own + " !important").c_str());
    }
}

/// Puts right what the renderer makes of an element, whatever is beside it.
void MendElement(litehtml::element& element, bool isInFlexibleBox) {
    if (!element.is_replaced() && !HasContent(element)) {
        MendShape(element);
        MendOpacity(element);
    }
    if (IsWaiting(element)) SetStyle(element, "display: none !important");
    // In a narrow view, as of `calc((100vw - 1200px) / 2)`. The text would be drawn over others.
    if (element.padding_left() < 0) SetStyle(element, "padding-left: 0 !important");
    if (element.padding_right() < 0) SetStyle(element, "padding-right: 0 !important");
    if (element.padding_top() < 0) SetStyle(element, "padding-top: 0 !important");
    if (element.padding_bottom() < 0) SetStyle(element, "padding-bottom: 0 !important");
    if (isInFlexibleBox && element.get_float() != litehtml::float_none) SetStyle(element, "float: none !important");
    // It would lie below the picture that it is to cover. Menus that slide in on phones have a `left` as well.
    const bool hasPlace = element.get_element_position() != litehtml::element_position_static;
    if (isInFlexibleBox && !hasPlace && !GetStyle(element, "z-index").empty())
        SetStyle(element,
                 "position: relative; left: auto !important; top: auto !important; right: auto !important; "
                 "bottom: auto !important");
    MendPicture(element);
}

/// Puts right what the renderer makes of all in this element: of each by itself, of breaks, of links around whole
/// blocks, and of the lines in a flexible box. Whether blocks inside break the line that the parent is in.
bool MendFlow(litehtml::element& parent) {
    litehtml::element::ptr lastBreak, lastItem;
    const bool isFlexible = !GetStyle(parent, "flex-flow").empty();
    const bool isColumn = GetStyle(parent, "flex-direction") == "column" && GetStyle(parent, "align-items").empty();
    bool isWithinLine = false, hasBlocks = false;
    for (int i = 0; i < static_cast<int>(parent.get_children_count()); ++i) {
        const litehtml::element::ptr child = parent.get_child(i);
        MendElement(*child, isFlexible);
        if (child->is_white_space()) lastItem.reset();
        if (!IsInFlow(*child)) {
            MendFlow(*child);
            continue;
        }
        const bool holdsBlocks = MendFlow(*child);
        if (child->get_display() == litehtml::display_inline) {
            // Blocks would have a border around each line, and what overflows a line is all that is in it.
            if (holdsBlocks && !isWithinLine) {
                SetStyle(*child, "display: block !important");
            } else if (isFlexible && !child->is_break()) {
                // Its padding would lie over its neighbours.
                SetStyle(*child, isColumn ? "display: block !important" : "display: inline-block !important");
            } else if (child->get_overflow() != litehtml::overflow_visible) {
                SetStyle(*child, "overflow: visible !important");
            }
        }
        const bool isInline = child->is_inline_box();
        // A break after text and before a block only ends its line. The renderer would add an empty one.
        if (!isInline && lastBreak) SetStyle(*lastBreak, "display: none !important");
        lastBreak = isWithinLine && child->is_break() ? child : nullptr;
        // The words of neighbours would run together.
        const bool hasNeighbor = isFlexible && isInline && lastItem;
        if (hasNeighbor && std::atof(GetStyle(*lastItem, "margin-right").c_str()) == 0) {
            const bool isText = lastItem->get_tagName()[0] == '\0';
            SetStyle(isText ? *child : *lastItem, isText ? "margin-left: 0.5em" : "margin-right: 0.5em !important");
        }
        lastItem = isInline ? child : nullptr;
        isWithinLine = isInline;
        hasBlocks |= !isInline || holdsBlocks;
    }
    return hasBlocks && parent.get_display() == litehtml::display_inline;
}

/// How much of what is in it is beyond its edges, or would be if it did not cut that off.
litehtml::size MeasureOverflow(litehtml::element& box) {
    litehtml::size content;
    for (int i = 0; i < static_cast<int>(box.get_children_count()); ++i) box.get_child(i)->calc_document_size(content);
    content.width -= box.get_position().width + box.padding_right();
    content.height -= box.get_position().height + box.padding_bottom();
    return content;
}

/// Puts right what is taken out of the text and says not where to, such as a caption with only a `bottom`. The renderer
/// moves it by its margin, border and padding twice. False if there is none.
bool MendPlaces(litehtml::element& root) {
    bool hasMended = false;
    for (const auto& box : root.select_all("*")) {
        if (box->get_element_position() < litehtml::element_position_absolute) continue;
        const auto mend = [&](const char* side, int margin, int edge) {
            const std::string distance = GetStyle(*box, side);
            if (margin + edge == 0 || (!distance.empty() && distance != "auto")) return;
            SetStyle(*box, Format("margin-%s: %gpx !important", side, (margin - edge) / 2.0).c_str());
            hasMended = true;
        };
        mend("left", box->margin_left(), box->padding_left() + box->border_left());
        mend("top", box->margin_top(), box->padding_top() + box->border_top());
    }
    return hasMended;
}

/// Crops photos to the most height that they may have. The renderer forgets it where the height follows from the width.
/// False if there is none.
bool CropPictures(litehtml::element& root) {
    bool hasMended = false;
    for (const auto& picture : root.select_all("img")) {
        const std::string most = GetStyle(*picture, "max-height");
        const int height = root.get_document()->cvt_units(most.c_str(), picture->get_font_size());
        if (GetStyle(*picture, "object-fit").empty() || height <= 0 || picture->get_position().height <= height)
            continue;
        SetStyle(*picture, Format("height: %dpx !important", height).c_str());
        hasMended = true;
    }
    return hasMended;
}

/// Puts right the size of boxes whose padding and border are a part of it. The renderer adds them to each height, to
/// the width of pictures, and to a share of the width if the box has a place of its own. False if there is none.
bool MendSizes(litehtml::element& root) {
    bool hasMended = false;
    const auto shrink = [&](litehtml::element& box, const char* property, int size, int excess) {
        const std::string value = GetStyle(box, property);
        char* unit = nullptr;
        const float number = std::strtof(value.c_str(), &unit);
        if (number <= 0 || excess <= 0 || size <= excess) return;
        const float rest = size - excess + 0.5f;  // The renderer cuts off fractions.
        SetStyle(box, Format("%s: %g%s !important", property, number * rest / size, unit).c_str());
        hasMended = true;
    };
    for (const auto& box : root.select_all("*")) {
        if (GetStyle(*box, "box-sizing") != "border-box") continue;
        const litehtml::position size = box->get_position();
        const litehtml::margins borders = box->get_borders();
        litehtml::size content;
        for (int i = 0; i < static_cast<int>(box->get_children_count()); ++i) {
            if (IsInFlow(*box->get_child(i))) box->get_child(i)->calc_document_size(content);
        }
        const int spare = size.height - content.height;
        shrink(*box, "height", size.height,
               std::min(box->padding_top() + box->padding_bottom() + borders.height(), spare));
        const bool isShare = box->get_element_position() >= litehtml::element_position_absolute &&
                             GetStyle(*box, "width").ends_with('%');
        if (box->is_replaced() || isShare)
            shrink(*box, "width", size.width, box->padding_left() + box->padding_right() + borders.width());
    }
    return hasMended;
}

/// Breaks the lines of a text that has a place in another box, such as a caption on a picture, at that box's edge. The
/// renderer leaves out how far in it starts. False if there is none.
bool KeepInside(litehtml::element& root) {
    constexpr int kNarrowest = 60;  // What has no more room is meant to stick out.
    bool hasMended = false;
    for (const auto& box : root.select_all("*")) {
        const bool keepsWidth = box->get_element_position() < litehtml::element_position_absolute ||
                                HasOwnWidth(*box) || box->get_white_space() == litehtml::white_space_nowrap;
        if (keepsWidth) continue;
        const bool isFixed = box->get_element_position() == litehtml::element_position_fixed;
        litehtml::element::ptr outer = box->parent();
        while (outer && outer->parent() &&
               (isFixed || outer->get_element_position() == litehtml::element_position_static))
            outer = outer->parent();
        if (!outer) continue;
        const int around = box->padding_left() + box->padding_right() + box->get_borders().width();
        const int left = box->get_placement().x - box->padding_left() - box->border_left();
        const int outerLeft = outer->get_placement().x - outer->padding_left();
        const int outerWidth = outer->get_position().width + outer->padding_left() + outer->padding_right();
        const int width = box->get_position().width + around;
        // One that is moved back later would grow by that.
        const bool isMoved = !GetStyle(*box, "transform").empty();
        int room = outerWidth;
        if (!isMoved) room = GetStyle(*box, "right").empty() ? outerLeft + outerWidth - left : left + width - outerLeft;
        if ((room >= width && !isMoved) || room < kNarrowest) continue;
        const int included = GetStyle(*box, "box-sizing") == "border-box" ? 0 : around;
        SetStyle(*box, Format("max-width: %dpx !important", room - included).c_str());
        hasMended = true;
    }
    return hasMended;
}

/// Tells how much wider than the renderer makes it a box must be to hold its lines.
class LineGauge {
public:
    static int Measure(const litehtml::element& box) {
        if (HasOwnWidth(box)) return 0;
        LineGauge gauge;
        gauge.AddContent(box);
        gauge.EndLine();
        return gauge.m_Widest;
    }

private:
    void AddContent(const litehtml::element& parent) {
        for (int i = 0; i < static_cast<int>(parent.get_children_count()); ++i) {
            const litehtml::element::ptr child = parent.get_child(i);
            const litehtml::style_display display = child->get_display();
            const bool isInline = display == litehtml::display_inline || display == litehtml::display_inline_text;
            const bool isBoxInLine = display == litehtml::display_inline_block || display == litehtml::display_table;
            if (child->is_break() || !(isInline || isBoxInLine)) EndLine();
            if (!IsInFlow(*child)) continue;
            m_Edges = 0;
            if (isInline) {
                AddContent(*child);
                m_Edges += child->margin_right() + child->padding_right() + child->border_right();
            } else if (isBoxInLine) {
                m_Boxes += Measure(*child);
            } else {
                m_Widest = std::max(m_Widest, Measure(*child));
            }
        }
    }

    void EndLine() {
        m_Widest = std::max(m_Widest, m_Boxes + m_Edges);
        m_Boxes = m_Edges = 0;
    }

    int m_Widest = 0;
    int m_Boxes = 0;  ///< What the boxes in the line lack themselves.
    int m_Edges = 0;  ///< Those of links and other inline boxes that end where the text does.
};

/// Keeps the last link of a menu in its line. The renderer leaves out the padding at the end of a line when it makes a
/// box as wide as its text. False if there is nothing to mend.
bool MendWidth(litehtml::element& box) {
    const bool isAsWideAsText = box.get_float() != litehtml::float_none ||
                                box.get_display() == litehtml::display_inline_block ||
                                box.get_element_position() >= litehtml::element_position_absolute;
    const int missing = isAsWideAsText && !box.is_replaced() ? LineGauge::Measure(box) : 0;
    if (missing == 0) return false;
    litehtml::element::ptr outer = box.parent();
    while (outer->parent() && outer->get_display() == litehtml::display_inline) outer = outer->parent();
    // A text that fills the room there is breaks anyway.
    if (box.width() + missing > outer->get_position().width) return false;
    const bool isWhole = GetStyle(box, "box-sizing") == "border-box";
    const int around = box.padding_left() + box.padding_right() + box.get_borders().width();
    const int width = box.get_position().width + missing + (isWhole ? around : 0);
    SetStyle(box, Format("width: %dpx !important", width).c_str());
    return true;
}

/// Goes only to the outermost boxes that are too narrow, as those in them can be measured when they have grown. False
/// if there is none.
bool MendWidths(litehtml::element& parent) {
    bool hasMended = false;
    for (int i = 0; i < static_cast<int>(parent.get_children_count()); ++i) {
        litehtml::element& child = *parent.get_child(i);
        hasMended |= MendWidth(child) || MendWidths(child);
    }
    return hasMended;
}

/// Lets the lines in a box break that should not.
void WrapLines(litehtml::element& box) {
    if (box.get_white_space() == litehtml::white_space_pre) SetStyle(box, "white-space: pre-wrap !important");
    if (box.get_white_space() == litehtml::white_space_nowrap) SetStyle(box, "white-space: normal !important");
}

/// Only the page can be scrolled. So a box that should be, as it holds more than it shows, and the boxes as high as the
/// view around it grow to show all. False if there is none.
bool MendScrolling(litehtml::element& root) {
    bool hasMended = false;
    std::set<litehtml::element::ptr> measured;
    for (const auto& box : root.select_all("*")) {
        const auto scrolls = [&](const char* property) {
            const std::string value = GetStyle(*box, property);
            return value.ends_with("auto") || value.ends_with("scroll");
        };
        if (!scrolls("overflow") && !scrolls("overflow-x") && !scrolls("overflow-y")) continue;
        const litehtml::size overflow = MeasureOverflow(*box);
        if (overflow.width > 0) {
            SetStyle(*box, "overflow: visible !important");
            WrapLines(*box);
            for (const auto& line : box->select_all("*")) WrapLines(*line);
        }
        bool grows = overflow.width > 0 || overflow.height > 0;
        if (grows) {
            SetStyle(*box, "height: auto !important; max-height: none !important; bottom: auto !important");
            if (GetStyle(*box, "position") == "fixed") SetStyle(*box, "position: absolute !important");
        }
        for (litehtml::element::ptr outer = box->parent(); outer; outer = outer->parent()) {
            const std::string height = GetStyle(*outer, "height");
            if (!height.ends_with("%") && !height.ends_with("vh")) continue;
            if (!grows && !measured.insert(outer).second) continue;
            grows |= MeasureOverflow(*outer).height > 0;
            if (grows) SetStyle(*outer, "height: auto !important; overflow: visible !important");
        }
        hasMended |= grows;
    }
    return hasMended;
}

/// Moves back what is to be moved by a share of its own size, such as a title in the middle of a picture. The renderer
/// knows no `transform`. False if there is nothing to move.
bool MoveByOwnSize(litehtml::element& root) {
    bool hasMoved = false;
    for (const auto& element : root.select_all("*")) {
        const std::string movement = ToLowerString(GetStyle(*element, "transform"));
        float x = 0, y = 0;
        const bool isMoved = std::sscanf(movement.c_str(), "translate%*[(3dx]%f%% , %f%%", &x, &y) > 0 ||
                             std::sscanf(movement.c_str(), "translatey(%f%%", &y) > 0;
        if (!isMoved || element->get_element_position() < litehtml::element_position_absolute) continue;
        // What is in it could not be read to the left of the page or above it.
        int left = RoundToInt(element->width() * std::min(x, 0.0f) / 100);
        int top = RoundToInt(element->height() * std::min(y, 0.0f) / 100);
        for (int i = 0; i < static_cast<int>(element->get_children_count()); ++i) {
            const litehtml::element::ptr child = element->get_child(i);
            if (!IsInFlow(*child)) continue;
            const litehtml::position place = (child->is_inline_box() ? *element : *child).get_placement();
            left = std::max(left, std::min(-place.x, 0));
            top = std::max(top, std::min(-place.y, 0));
        }
        if (!GetStyle(*element, "width").empty()) SetStyle(*element, "max-width: 100%");
        if (x != 0) SetStyle(*element, Format("margin-left: %dpx !important", left).c_str());
        if (y != 0) SetStyle(*element, Format("margin-top: %dpx !important", top).c_str());
        hasMoved = true;
    }
    return hasMoved;
}

/// The boxes that hide what is beyond them, once all is laid out.
std::vector<PagePainter::ClippedBox> FindClippedBoxes(litehtml::element& root) {
    std::vector<PagePainter::ClippedBox> boxes;
    for (const auto& box : root.select_all("*")) {
        if (box->get_overflow() == litehtml::overflow_visible) continue;
        litehtml::position place = box->get_placement();
        litehtml::element::ptr fixed = box;
        while (fixed && fixed->get_element_position() != litehtml::element_position_fixed) fixed = fixed->parent();
        // Its position is that in the view.
        if (fixed) {
            place.x += fixed->get_position().x - fixed->get_placement().x;
            place.y += fixed->get_position().y - fixed->get_placement().y;
        }
        boxes.push_back({place, box->get_paddings(), fixed != nullptr});
    }
    return boxes;
}

/// A picture in a table whose width is a share of its cell's.
struct CellPicture {
    litehtml::element::ptr element;
    const char* property;
    float share;
};

std::vector<CellPicture> FindCellPictures(litehtml::element& root) {
    std::vector<CellPicture> pictures;
    for (const auto& element : root.select_all("td img")) {
        for (const char* property : {"width", "max-width"}) {
            const std::string value = element->get_style_property(property, false, "");
            if (!value.ends_with('%')) continue;
            pictures.push_back({element, property, std::strtof(value.c_str(), nullptr) / 100});
            break;
        }
    }
    return pictures;
}

/// The renderer would make a cell as wide as such a picture, and that one as wide as the page. So each starts small,
/// and then fills the cell that it got.
void LayOutCells(litehtml::document& document, const std::vector<CellPicture>& pictures, int pageWidth) {
    const auto setWidth = [](const CellPicture& picture, int width) {
        SetStyle(*picture.element, Format("%s: %dpx !important", picture.property, width).c_str());
    };
    for (const CellPicture& picture : pictures) setWidth(picture, pageWidth / 4);
    document.render(pageWidth);
    for (const CellPicture& picture : pictures) {
        litehtml::element::ptr box = picture.element->parent();
        while (box->parent() && box->is_inline_box()) box = box->parent();
        setWidth(picture, RoundToInt(picture.share * box->get_position().width));
    }
    if (!pictures.empty()) document.render(pageWidth);
}

/// An empty element, such as an `<a name=...>` before a heading, may have no place of its own, and so seems to be at
/// the top of its parent. Then it is where the next one is.
int FindTop(const litehtml::element::ptr& element) {
    const litehtml::element::ptr parent = element->parent();
    const bool mayLackPlace = parent && element->get_position().y == 0;
    const int count = mayLackPlace ? static_cast<int>(parent->get_children_count()) : 0;
    bool isReached = false;
    for (int i = 0; i < count; ++i) {
        const litehtml::element::ptr child = parent->get_child(i);
        isReached |= child == element;
        if (isReached && !child->is_white_space() && !child->get_placement().empty()) return child->get_placement().y;
    }
    return element->get_placement().y;
}

/// Files come without a type, and servers know none for a licence or a list of changes.
bool IsPlainText(std::string_view bytes, std::string_view contentType, const std::string& url) {
    if (contentType.starts_with("text/plain")) return true;
    if (contentType.find("html") != std::string_view::npos || ToLowerString(url).find(".htm") != std::string::npos) {
        return false;
    }
    const size_t start = bytes.find_first_not_of(" \t\r\n\xEF\xBB\xBF");
    return start != std::string_view::npos && bytes[start] != '<';
}

bool IsPicture(std::string_view bytes) {
    return bytes.starts_with("\x89PNG") || bytes.starts_with("\xFF\xD8\xFF") || bytes.starts_with("GIF8") ||
           (bytes.starts_with("RIFF") && bytes.find("WEBP") == 8);
}

}  // namespace

std::string MakeErrorPage(std::string_view description) {
    return "<html><center><font size=+5 color='red'>An error occurred:<br>" + EscapeHTML(description) +
           "</font></center></html>";
}

std::string FindForwarding(const std::string& html) {
    static const std::regex pattern(
        R"re(<meta\s(?=[^>]{0,300}\brefresh\b)[^>]{0,300}?\bcontent\s{0,4}=\s{0,4}["']?\s{0,4}\d)re"
        R"re(\s{0,4}[;,]\s{0,4}url\s{0,4}=\s{0,4}["']?([^"'>\s]{1,400}))re",
        std::regex::icase | std::regex::optimize);
    std::smatch match;
    return std::regex_search(html, match, pattern) ? match.str(1) : "";
}

std::string MakePage(std::string_view bytes, std::string_view contentType, const std::string& url) {
    constexpr size_t kTellingBytes = 512;
    if (IsPicture(bytes)) return "<body style='margin: 0'><img style='display: block' src='" + EscapeHTML(url) + "'>";
    if (bytes.substr(0, kTellingBytes).find('\0') != std::string_view::npos || bytes.starts_with("%PDF")) {
        return MakeErrorPage("This kind of file cannot be shown.");
    }
    if (!IsPlainText(bytes, ToLowerString(contentType), url)) return std::string(bytes);
    return "<pre style='white-space: pre-wrap'>" + EscapeHTML(bytes) + "</pre>";
}

struct WebPage::Layout {
    PagePainter painter;
    Vector2f viewSize;
    litehtml::context context{};
    litehtml::document::ptr document{};
    float pixelsPerPoint = 1;
};

WebPage::WebPage(std::string html, std::string url) : m_HTML(std::move(html)), m_URL(std::move(url)) {}

WebPage::~WebPage() = default;

void WebPage::LayOut(Vector2f viewSize) {
    m_Picture.reset();
    m_Layout.reset(new Layout{{m_URL, m_Resources}, viewSize});
    Layout& layout = *m_Layout;
    litehtml::size& size = layout.painter.viewSize;
    size.width = std::max(RoundToInt(viewSize.x), 1);
    size.height = std::max(RoundToInt(viewSize.y), 1);

    const std::string html = MeasureInPixels(SimplifyStyles(ProtectTexts(ToUTF8(m_HTML))), size.width);
    layout.context.load_master_stylesheet((kDefaultStyles + MakeBodyStyles(html) + MakeCellStyles(html)).c_str());
    layout.document = litehtml::document::createFromUTF8(html.c_str(), &layout.painter, &layout.context);
    const litehtml::element::ptr root = layout.document->root();  // An empty page has none.
    if (root) {
        CloseLists(*root);
        LabelButtons(layout.document);
        MendFlow(*root);
        layout.document->render(size.width);
        // Each measures what those before it have left.
        for (const auto mend : {CropPictures, MendSizes, MendPlaces, KeepInside}) {
            if (mend(*root)) layout.document->render(size.width);
        }
        while (MendWidths(*root)) layout.document->render(size.width);
        for (const auto mend : {MendScrolling, MoveByOwnSize}) {
            if (mend(*root)) layout.document->render(size.width);
        }
    }
    std::vector<CellPicture> pictures;
    if (layout.document->width() > size.width) pictures = FindCellPictures(*root);
    if (!pictures.empty()) LayOutCells(*layout.document, pictures, size.width);
    if (layout.document->width() > size.width) {
        const int width = std::min(layout.document->width(), kWidestPage);
        layout.pixelsPerPoint = static_cast<float>(width) / size.width;
        size.width = width;
        size.height = RoundToInt(size.height * layout.pixelsPerPoint);
        LayOutCells(*layout.document, pictures, width);
    }
    if (root) layout.painter.clippedBoxes = FindClippedBoxes(*root);
    ScrollToPlace();
}

void WebPage::Paint(int sharpness) {
    const litehtml::position visible(0, 0, m_Layout->painter.viewSize.width, m_Layout->painter.viewSize.height);
    Canvas& picture = m_Picture.emplace(visible.width, visible.height, sharpness);
    picture.Fill({0, 0, picture.GetSize().x, picture.GetSize().y}, kPageColor);
    const int top = m_Layout->painter.viewTop = RoundToInt(m_Place.scrollOffset);
    m_Layout->document->draw(reinterpret_cast<litehtml::uint_ptr>(&picture), 0, -top, &visible);
}

const Canvas& WebPage::GetPicture(Vector2f viewSize, int sharpness) {
    if (!m_Layout || m_Layout->viewSize != viewSize) LayOut(viewSize);
    // A page that is scaled down has pixels to spare already.
    sharpness = std::max(RoundToInt(sharpness / m_Layout->pixelsPerPoint), 1);
    if (!m_Picture || m_Picture->GetSharpness() != sharpness) Paint(sharpness);
    return *m_Picture;
}

void WebPage::Scroll(float distance) {
    if (!m_Layout) return;
    m_Place.anchor.clear();
    ScrollTo(m_Place.scrollOffset + distance * m_Layout->pixelsPerPoint);
}

void WebPage::ScrollTo(float offset) {
    const int furthest = std::max(m_Layout->document->height() - m_Layout->painter.viewSize.height, 0);
    m_Place.scrollOffset = std::clamp(offset, 0.0f, static_cast<float>(furthest));
    m_Picture.reset();
}

void WebPage::GoTo(const std::string& anchor) {
    SetPlace({anchor.empty() ? 0 : m_Place.scrollOffset, anchor});
}

void WebPage::SetPlace(const Place& place) {
    if (m_Place == place) return;
    m_Place = place;
    if (m_Layout) ScrollToPlace();
}

void WebPage::ScrollToPlace() {
    ScrollTo(m_Place.scrollOffset);
    if (m_Place.anchor.empty()) return;
    for (const std::string attribute : {"id", "name"}) {
        for (const auto& element : m_Layout->document->root()->select_all("[" + attribute + "]")) {
            if (m_Place.anchor == element->get_attr(attribute.c_str(), "")) return ScrollTo(FindTop(element));
        }
    }
    if (EqualsIgnoreCase(m_Place.anchor, "top")) ScrollTo(0);
}

std::string WebPage::FindLink(Vector2f point) {
    if (!m_Layout) return {};
    const int x = FloorToInt(point.x * m_Layout->pixelsPerPoint);
    const int y = FloorToInt(point.y * m_Layout->pixelsPerPoint);
    // A press of the mouse would also give it the styles of what is pointed at, without all that is mended here.
    const litehtml::element::ptr root = m_Layout->document->root();
    const litehtml::element::ptr element =
        root ? root->get_element_by_point(x, y + RoundToInt(m_Place.scrollOffset), x, y) : nullptr;
    if (element) element->on_click();
    return std::exchange(m_Layout->painter.clickedURL, {});
}

}  // namespace vexil
