#include "platform/services/webview/PageStyles.h"

#include <litehtml.h>

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <regex>
#include <string_view>
#include <utility>
#include <vector>

#include "base/text/Strings.h"

namespace vexil {
namespace {

constexpr const char* kNeverTrue = "(max-width: 0px)";  ///< As the condition of an @media rule.
/// For what sticks to an edge of the view: its distance from there would move it.
constexpr const char* kInPlace =
    "top: auto !important; right: auto !important; bottom: auto !important; left: auto !important; position: relative";
constexpr std::string_view kGradient = "gradient(";
/// The name that a gradient over a picture gets. It counts as opaque, unless it is weaker than `kLeastCover`.
constexpr std::string_view kTint = "tint-gradient(";
constexpr float kLeastCover = 0.25f;
/// Of a gradient that fades to nothing. It lets the picture below be seen, and still carries the text on it.
constexpr float kFadeCover = 0.6f;
/// For text that a background shines through.
constexpr const char* kPlainText = "background: none !important; color: inherit !important";

std::string WriteColor(ColorRGBA32 color) {
    return Format("rgba(%d,%d,%d,%.3f)", color.r, color.g, color.b, color.a / 255.0);
}

/// From four or eight digits.
ColorRGBA32 ReadHex(const std::string& digits) {
    const bool isShort = digits.size() == 4;
    const auto channel = [&](int index) {
        const std::string text = isShort ? std::string(2, digits[index]) : digits.substr(2 * index, 2);
        return static_cast<uint8_t>(std::stoi(text, nullptr, 16));
    };
    return {channel(0), channel(1), channel(2), channel(3)};
}

/// `hue` is in degrees, `saturation` and `lightness` are percentages.
ColorRGBAf FromHSL(float hue, float saturation, float lightness, float alpha) {
    const float swing = saturation * std::min(lightness, 100 - lightness) / 100;
    const auto channel = [=](float offset) {
        const float place = offset + hue / 30 - 12 * std::floor((offset + hue / 30) / 12);
        return (lightness - swing * std::clamp(std::min(place - 3, 9 - place), -1.0f, 1.0f)) / 100;
    };
    return {channel(0), channel(8), channel(4), alpha};
}

/// From the perceived lightness and colourfulness, from 0 to 1 and to about 0.4, and the hue in degrees.
ColorRGBAf FromOKLCH(float lightness, float chroma, float hue, float alpha) {
    const float a = chroma * std::cos(Deg2Rad(hue)), b = chroma * std::sin(Deg2Rad(hue));
    const float l = std::pow(lightness + 0.3963378f * a + 0.2158038f * b, 3.0f);
    const float m = std::pow(lightness - 0.1055613f * a - 0.0638542f * b, 3.0f);
    const float s = std::pow(lightness - 0.0894842f * a - 1.2914855f * b, 3.0f);
    const auto encode = [](float light) {
        return light < 0.0031308f ? std::max(12.92f * light, 0.0f) : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
    };
    return {encode(4.0767417f * l - 3.3077116f * m + 0.2309699f * s),
            encode(-1.2684380f * l + 2.6097574f * m - 0.3413194f * s),
            encode(-0.0041961f * l - 0.7034186f * m + 1.7076147f * s), alpha};
}

/// `replace` makes a text of each match.
template <class Replace>
std::string ReplaceEach(const std::string& text, const std::regex& pattern, Replace replace) {
    std::string result;
    auto rest = text.begin();
    for (std::sregex_iterator match(rest, text.end(), pattern), end; match != end; ++match) {
        result.append(rest, (*match)[0].first) += replace(*match);
        rest = (*match)[0].second;
    }
    return result.append(rest, text.end());
}

/// Turns each `clamp(least, wanted, most)` into the least, since the view is as narrow as a phone, and what is computed
/// from several lengths into the first fixed one. The renderer would take a heading of that size for plain text, and
/// draw a button without a margin around its label.
std::string ChooseLeast(const std::string& text) {
    static const std::regex pattern(
        R"re(\bcalc\(\s{0,4}([\d.]{1,9}(?:px|r?em))\s{0,4}[-+][^(){};"]{0,60}\))re"
        R"re(|(?:clamp|(font-size\s{0,4}:\s{0,4})(?:calc|min|max))\(\s{0,4}(?:[\d.]{1,9}vw\s{0,4}[+,]\s{0,4})?)re"
        R"re(([\d.]{1,9}[a-z%]{0,4})\s{0,4}(?=[-+,)])[^;{}"]{0,100}?\)(?=\s{0,4}[;}!"']))re",
        std::regex::icase | std::regex::optimize);
    return std::regex_replace(text, pattern, "$1$2$3");
}

/// Keeps the rule at the head of a style sheet. The renderer would pass over it behind the address of a web font with
/// several weights, as the semicolon in there ends the import for it, and behind the mark that hides styles from the
/// first browsers.
std::string KeepFirstRule(const std::string& original) {
    static const std::regex hiding(R"re((<style[^<>]{0,100}>\s{0,9})<!--)re", std::regex::icase | std::regex::optimize);
    static const std::regex import(R"re(@import\s{1,4}(?:url\(\s{0,4}["']?|["'])[^"'()\s]{1,500})re",
                                   std::regex::icase | std::regex::optimize);
    return ReplaceEach(std::regex_replace(original, hiding, "$1"), import, [](const std::smatch& match) {
        std::string address;
        for (const char c : match.str()) address += c == ';' ? "%3B" : std::string(1, c);
        return address;
    });
}

/// Each of the selectors in the list `inner`, as it counts within a rule for those in `outer`.
std::string JoinSelectors(std::string_view outer, std::string_view inner) {
    constexpr size_t kLongest = 2000;
    std::string result;
    while (!inner.empty()) {
        const std::string_view own = inner.substr(0, FindMark(inner, ","));
        inner.remove_prefix(std::min(own.size() + 1, inner.size()));
        for (std::string_view rest = outer; !rest.empty() && result.size() < kLongest;) {
            const std::string_view listed = rest.substr(0, FindMark(rest, ","));
            rest.remove_prefix(std::min(listed.size() + 1, rest.size()));
            const std::string_view parent = Trim(listed);
            std::string selector(Trim(own));
            if (selector.find('&') == std::string::npos) selector.insert(0, "& ");
            for (size_t at = 0; (at = selector.find('&', at)) < kLongest; at += parent.size())
                selector.replace(at, 1, parent);
            result += (result.empty() ? "" : ", ") + selector;
        }
    }
    return result;
}

/// Writes the rules in a sheet, or in the rule for `selectors`, one after another. `isNested` tells whether any was in
/// a rule.
std::string UnfoldRules(std::string_view rules, const std::string& selectors, bool& isNested, int depth = 0) {
    constexpr int kDeepest = 20;
    std::string styles, result;
    const auto endStyles = [&] {
        if (!selectors.empty() && !Trim(styles).empty()) result += selectors + " { " + styles + " }\n";
        if (selectors.empty()) result += styles;
        styles.clear();
    };
    while (!rules.empty() && depth < kDeepest) {
        const size_t start = FindMark(rules, ";{");
        if (start == rules.size() || rules[start] == ';') {
            styles += rules.substr(0, start + 1);
            rules.remove_prefix(std::min(start + 1, rules.size()));
            continue;
        }
        const std::string_view head = Trim(rules.substr(0, start));
        rules.remove_prefix(start + 1);
        const std::string_view body = rules.substr(0, FindMark(rules, "}"));
        rules.remove_prefix(std::min(body.size() + 1, rules.size()));
        endStyles();
        isNested |= !selectors.empty();
        const bool isGroup = head.starts_with("@media") || head.starts_with("@layer") || head.starts_with("@supports");
        if (isGroup) {
            result += std::string(head) + " {\n" + UnfoldRules(body, selectors, isNested, depth + 1) + "}\n";
        } else if (head.starts_with('@')) {
            result += std::string(head) + " {" + std::string(body) + "}\n";
        } else {
            const std::string own = selectors.empty() ? std::string(head) : JoinSelectors(selectors, head);
            result += UnfoldRules(body, own, isNested, depth + 1);
        }
    }
    endStyles();
    return result;
}

/// Gives the page the values with which variables are registered. The renderer passes over these.
std::string SetRegistered(const std::string& text) {
    static const std::regex pattern(
        R"re(@property\s{1,4}(--[\w-]{1,60})\s{0,4}\{[^{}]{0,200}?initial-value(:[^;{}]{1,60})[^{}]{0,200}\})re",
        std::regex::icase | std::regex::optimize);
    return std::regex_replace(text, pattern, "html { $1$2 }");
}

/// Lets the rules in a layer count as all others. The renderer would pass over them.
std::string OpenLayers(const std::string& text) {
    static const std::regex pattern(R"re(@layer\b[^;{}]{0,100}(?=\{))re", std::regex::icase | std::regex::optimize);
    return std::regex_replace(text, pattern, "@media all");
}

/// Takes `:is()` and `:where()` off the selectors in them, where these mean the same without. The renderer would pass
/// over the rule.
std::string OpenSelectors(const std::string& text) {
    static const std::regex whole(R"re(([{},;>/\s]):(?:is|where)\(([^(){}<]{1,300})\)(?=\s{0,4}[,{]))re",
                                  std::regex::optimize);
    static const std::regex single(R"re(:(?:is|where)\(\s{0,4}([.#:\[][^(){}<>,\s]{1,100})\s{0,4}\))re",
                                   std::regex::optimize);
    return std::regex_replace(std::regex_replace(text, single, "$1"), whole, "$1$2");
}

/// Selects boxes that are ticked from the start, and what is switched off, by their attribute. The renderer would never
/// show the first of several tabs.
std::string SpellOutStates(const std::string& text) {
    static const std::regex pattern(R"re(:(checked|disabled)(?![\w-]))re", std::regex::optimize);
    return std::regex_replace(text, pattern, "[$1]");
}

/// Selects classes such as `.w-1\/2` by their attribute. The renderer takes the backslash for a part of the name.
/// It also takes the attribute for less than a class, which `:not(_)`, true of all, makes up for.
std::string SpellOutClasses(const std::string& text) {
    static const std::regex pattern(R"re(\.((?:[\w-]{0,60}\\[^\w\s"'<>]){1,9}[\w-]{0,60}))re", std::regex::optimize);
    return ReplaceEach(text, pattern, [](const std::smatch& match) {
        std::string name = match[1];
        std::erase(name, '\\');
        return "[class~=" + name + "]:not(_)";
    });
}

/// Selects all from the third child on, or the first three, in the way that the renderer knows. It would take
/// `:nth-child(n + 3)` and `:nth-child(-n + 3)` for the third alone.
std::string SpellOutPlaces(const std::string& text) {
    static const std::regex pattern(R"re((:nth-[a-z-]{5,12}\()\s{0,4}(-)?n\s{0,4}\+\s{0,4}(\d{1,4})\s{0,4}\))re",
                                    std::regex::icase | std::regex::optimize);
    return ReplaceEach(text, pattern, [](const std::smatch& match) {
        const bool isFirst = match[2].matched;
        const std::string behind = match.str(1) + "1n+" + std::to_string(std::stoi(match.str(3)) + isFirst) + ')';
        return isFirst ? ":not(" + behind + ')' : behind;
    });
}

/// Writes what a rule asks of the view's size in the way that the renderer knows. It would take `(width >= 48rem)` for
/// met, and show on a phone what is meant for a wide screen, and take `100dvh`, as high as the view, for 100 pixels.
std::string SpellOutSizes(std::string text) {
    static const std::pair<std::regex, const char*> replacements[] = {
        {std::regex(R"re(\(\s{0,4}([\d.]{1,9}r?[a-z]{2})\s{0,4}<=?\s{0,4}(width|height)\b)re"), "(min-$2: $1) and ($2"},
        {std::regex(R"re(\(\s{0,4}(width|height)\s{0,4}>=?)re"), "(min-$1:"},
        {std::regex(R"re(\(\s{0,4}(width|height)\s{0,4}<=?)re"), "(max-$1:"},
        {std::regex(R"re((\(\s{0,4}m(?:in|ax)-(?:width|height)\s{0,4}:\s{0,4}[\d.]{1,9})rem\b)re"), "$1em"},
        {std::regex(R"re((:[^:;{}"'<]{0,40}\d)[dls](v[hw])\b)re"), "$1$2"},
        {std::regex(R"re(\binline-size(?=\s{0,4}:))re"), "width"},
        {std::regex(R"re(\bblock-size(?=\s{0,4}:))re"), "height"}};
    for (const auto& [pattern, replacement] : replacements) text = std::regex_replace(text, pattern, replacement);
    return text;
}

/// The parts of a value such as `0 var(--gap, 1em)`.
std::vector<std::string> SplitValue(const std::string& value) {
    std::vector<std::string> parts(1);
    int depth = 0;
    for (const char c : value) {
        depth += (c == '(') - (c == ')');
        if (depth > 0 || !std::isspace(static_cast<uint8_t>(c))) {
            parts.back() += c;
        } else if (!parts.back().empty()) {
            parts.emplace_back();
        }
    }
    if (parts.size() > 1 && parts.back().empty()) parts.pop_back();
    return parts;
}

/// Names the sides of a box, where a style goes by the direction of text, or gives all distances from the edges or all
/// colours of the border at once. The renderer knows neither of the first, and ends a colour at a blank.
std::string NameSides(const std::string& text) {
    static const std::regex pattern(
        R"re(([;{"'\s])(?:(margin-|padding-|inset-)(?:(inline)|block)(?:(-start)|(-end))?|inset|(border-color))\s{0,4}:)re"
        R"re(([^;{}"'<>!]{1,120})(\s{0,4}!\s{0,4}important)?(?=[;}"']))re",
        std::regex::icase | std::regex::optimize);
    return ReplaceEach(text, pattern, [](const std::smatch& match) {
        const bool isAll = !match[2].matched, isInline = match[3].matched, isColor = match[6].matched;
        std::string property = isAll || ToLowerString(match.str(2)) == "inset-" ? "" : match.str(2);
        if (isColor) property = "border-";
        const std::vector<std::string> values = SplitValue(match.str(7));
        std::vector<const char*> sides{"top", "right", "bottom", "left"};
        if (!isAll) sides = isInline ? std::vector{"left", "right"} : std::vector{"top", "bottom"};
        std::string styles = match.str(1);
        for (size_t side = 0; side < sides.size(); ++side) {
            if (match[side == 0 ? 5 : 4].matched) continue;
            // A side that is left out is as wide as the one across.
            const size_t across = side == 3 && values.size() > 1 ? 1 : 0;
            styles += property + sides[side] + (isColor ? "-color: " : ": ") +
                      values[side < values.size() ? side : across] + match.str(8) + "; ";
        }
        return styles;
    });
}

std::string MarkEmbeddedPictures(std::string text) {
    for (const char* kind : {"png", "jpeg", "jpg", "webp", "gif"}) {
        const std::string written = Format("data:image/%s;base64,", kind);
        for (size_t at = 0; (at = text.find(written, at)) != std::string::npos;)
            text.replace(at, written.size(), kEmbeddedPicture);
    }
    return text;
}

/// Puts the text that is to stand before or after an element into the quotes that the renderer knows.
std::string QuoteContent(const std::string& text) {
    static const std::regex pattern(R"re((\bcontent\s{0,4}:\s{0,4})'([^'"<>{}]{0,100})'(?=\s{0,4}[;}!]))re",
                                    std::regex::icase | std::regex::optimize);
    return std::regex_replace(text, pattern, "$1\"$2\"");
}

/// Leaves out the separator that the first or last item of a list does without. The renderer would keep the text that
/// a rule for all items has given it.
std::string TakeBackSeparators(const std::string& text) {
    static const std::regex pattern(
        R"re(((?:first|last)-child\s{0,4}::?(?:before|after)\s{0,4}\{\s{0,9})content\s{0,4}:\s{0,4}(?:""|none)(?=\s{0,4}[;}]))re",
        std::regex::icase | std::regex::optimize);
    return std::regex_replace(text, pattern, "$1display: none");
}

/// Measures in `em` what is to be as wide as some digits, each about half as wide as high. The renderer would take
/// their number for pixels.
std::string MeasureInLetters(const std::string& text) {
    static const std::regex pattern(R"re((:\s{0,4})([\d.]{1,9})ch(?=\s{0,4}[;}!"']))re",
                                    std::regex::icase | std::regex::optimize);
    return ReplaceEach(text, pattern, [](const std::smatch& match) {
        return match.str(1) + Format("%gem", std::strtod(match.str(2).c_str(), nullptr) / 2);
    });
}

/// How many characters at the start of this text belong to a property's value.
size_t MeasureValue(std::string_view text) {
    int depth = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        depth += (text[at] == '(') - (text[at] == ')');
        if (std::string_view(depth > 0 ? "{}<" : "{}<;\"'").find(text[at]) != std::string_view::npos) return at;
    }
    return text.size();
}

/// The length of a text such as `url(x)`, which may hold a drawing with parentheses of its own.
size_t MeasureCall(std::string_view text) {
    int depth = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        depth += (text[at] == '(') - (text[at] == ')');
        if (text[at] == ')' && depth == 0) return at + 1;
    }
    return text.size();
}

/// The opacity of the strongest colour in a gradient, or what stands for all of one that fades.
float FindOpacity(const std::string& gradient) {
    static const std::regex pattern(R"re(#([0-9a-f]{3,8})|((?:rgba?|hsla?|oklch)\([^()]{0,60}))re"
                                    R"re(|[(,]\s{0,4}(?!rgb|hsl|oklch|transparent|circle|ellipse)[a-z]{3,20})re",
                                    std::regex::icase | std::regex::optimize);
    float strongest = 0, weakest = gradient.find("transparent") == std::string::npos ? 1 : 0;
    for (std::sregex_iterator match(gradient.begin(), gradient.end(), pattern), end; match != end; ++match) {
        const std::string digits = (*match)[1], function = (*match)[2];
        float opacity = 1;
        char unit = 0;
        if (digits.size() == 4 || digits.size() == 8) opacity = ReadHex(digits).a / 255.0f;
        std::sscanf(function.c_str(), "%*[a-z(]%*f%*[^0-9.]%*f%*[^0-9.]%*f%*[^0-9.]%f%c", &opacity, &unit);
        if (unit == '%') opacity /= 100;
        strongest = std::max(strongest, opacity);
        weakest = std::min(weakest, opacity);
    }
    return weakest == 0 ? std::min(strongest, kFadeCover) : strongest;
}

/// Whether little of the colour below a background picture is seen, or a picture in it needs its tint.
bool CoversColor(const std::string& picture) {
    return picture.find("var(") < picture.find("gradient(") || picture.find("url(") != std::string::npos ||
           FindOpacity(picture) > kFadeCover;
}

/// Gives the size of a picture, as in `url(x) center/cover`, a property of its own, and puts all layers into one.
std::string SplitBackground(const std::string& value) {
    static const std::regex pattern(
        R"re(/\s{0,4}((?:cover|contain|auto|[\d.]{1,9}[a-z%]{0,4})(?:\s{1,4}(?:auto|[\d.]{1,9}[a-z%]{0,4}))?))re",
        std::regex::icase | std::regex::optimize);
    std::string result, size;
    int depth = 0;
    for (auto at = value.begin(); at != value.end(); ++at) {
        depth += (*at == '(') - (*at == ')');
        std::smatch match;
        if (depth == 0 && *at == '/' &&
            std::regex_search(at, value.end(), match, pattern, std::regex_constants::match_continuous)) {
            size = ";background-size:" + match.str(1);
            at = match[0].second - 1;
        } else {
            result += depth == 0 && *at == ',' ? ' ' : *at;
        }
    }
    // The last colour counts, so a gloss goes before the colour below it.
    const size_t gloss = result.find(kGradient);
    if (gloss != std::string::npos && result.find("url(") == std::string::npos) {
        const size_t start = result.find_last_of(" \t\r\n", gloss) + 1;
        const std::string gradient = result.substr(start, MeasureCall({result.begin() + start, result.end()}));
        if (FindOpacity(gradient) < 1) result = gradient + ' ' + result.erase(start, gradient.size());
    }
    // The picture would lie over its tint, and hide it. While the picture is missing, its tint has to carry the text.
    const size_t tint = result.find(kGradient);
    const size_t picture = tint == std::string::npos ? tint : result.find("url(", tint);
    if (picture != std::string::npos) {
        const size_t length = MeasureCall({result.begin() + picture, result.end()});
        std::string address = result.substr(picture, length);
        const float opacity = FindOpacity(result.substr(tint, picture - tint));
        address.insert(address.find_last_not_of(" )\"'") + 1, std::string(kTintMark) + Format("%g", opacity));
        const bool isDrawing = address.find("data:") != std::string::npos;
        result.replace(picture, length, isDrawing ? "" : address);
        result.replace(tint, kGradient.size(), kTint);
    }
    return result + size;
}

/// The same for each `background` in a sheet or page.
std::string SplitBackgrounds(const std::string& text) {
    static const std::regex pattern(R"re([;{"'\s]background\s{0,4}:)re", std::regex::icase | std::regex::optimize);
    std::string result;
    auto rest = text.begin();
    for (std::smatch match; std::regex_search(rest, text.end(), match, pattern);) {
        result.append(rest, match[0].second);
        rest = match[0].second;
        const std::string value(rest, rest + MeasureValue({rest, text.end()}));
        // Prose has no pictures. A drawing that is written out in the value ends it too early.
        const bool hasPicture = value.find("url(") != std::string::npos || value.find("gradient(") != std::string::npos;
        const bool isWhole = std::ranges::count(value, '(') == std::ranges::count(value, ')');
        result += hasPicture && isWhole ? SplitBackground(value) : value;
        rest += value.size();
    }
    return result.append(rest, text.end());
}

/// Turns a fixed height in the rule around this place into the least one: what stood side by side is now stacked, and
/// higher.
std::string LoosenHeight(std::string_view text, size_t place) {
    static const std::regex pattern(R"re([;{"'\s]height\s{0,4}:\s{0,4}([\d.]{1,9}(?:px|r?em)))re",
                                    std::regex::icase | std::regex::optimize);
    constexpr size_t kReach = 200;
    const size_t start = place - std::min(place, kReach);
    std::string_view rule = text.substr(start, 2 * kReach);
    const size_t opening = rule.find_last_of("{\"'", place - start);
    if (opening != std::string_view::npos) rule.remove_prefix(opening);
    rule = rule.substr(0, rule.find_first_of("}\"'", 1));
    std::cmatch height;
    const bool isFixed = std::regex_search(rule.data(), rule.data() + rule.size(), height, pattern);
    return "height: auto !important; " + (isFixed ? "min-height: " + height.str(1) + "; " : "");
}

/// What stands between the commas in a call such as `color-mix(in srgb, red 20%, blue)`.
std::vector<std::string> SplitArguments(const std::string& call) {
    std::vector<std::string> parts(1);
    int depth = 0;
    for (size_t at = call.find('(') + 1; at < call.size() && depth >= 0; ++at) {
        depth += (call[at] == '(') - (call[at] == ')');
        if (call[at] == ',' && depth == 0) {
            parts.emplace_back();
        } else if (depth >= 0 && (!parts.back().empty() || call[at] != ' ')) {
            parts.back() += call[at];
        }
    }
    return parts;
}

/// Whether a colour in small letters is one such as `#rgba` or `#rrggbbaa`.
bool IsHexWithOpacity(const std::string& color) {
    return color[0] == '#' && (color.size() == 5 || color.size() == 9) &&
           color.find_first_not_of("0123456789abcdef", 1) == std::string::npos;
}

/// Nothing for a colour that depends on the text around it, or that is written in an unknown way.
std::optional<ColorRGBAf> ReadColor(const std::string& text) {
    if (IsHexWithOpacity(text)) return ColorRGBAf::FromColorRGBA32(ReadHex(text.substr(1)));
    if (text == "currentcolor") return {};
    const std::string known = text.find('(') == std::string::npos ? text : ResolveStyleColor(text);
    const litehtml::web_color color = litehtml::web_color::from_string(known.c_str(), nullptr);
    const ColorRGBA32 result{color.red, color.green, color.blue, color.alpha};
    return result == kUnknownColor ? std::nullopt : std::optional(ColorRGBAf::FromColorRGBA32(result));
}

/// `arguments` are a way to mix, which makes little difference, and two colours, each of which may have its share.
ColorRGBA32 MixColors(const std::vector<std::string>& arguments) {
    static const std::regex share(R"re(\s{0,4}\b([\d.]{1,9})%\s{0,4}$)re", std::regex::optimize);
    if (arguments.size() != 3) return kUnknownColor;
    std::optional<ColorRGBAf> colors[2];
    std::optional<float> shares[2];
    for (int i = 0; i < 2; ++i) {
        std::string color = arguments[i + 1];
        if (std::smatch match; std::regex_search(color, match, share)) {
            shares[i] = std::strtof(match.str(1).c_str(), nullptr) / 100;
            color = match.prefix();
        }
        colors[i] = ReadColor(color);
        if (!colors[i]) return kUnknownColor;
    }
    const float first = shares[0].value_or(1 - shares[1].value_or(0.5f)), second = shares[1].value_or(1 - first);
    const float opacity = first * colors[0]->a + second * colors[1]->a;
    if (opacity <= 0) return {};
    ColorRGBAf mixed = *colors[0] * (first * colors[0]->a / opacity) + *colors[1] * (second * colors[1]->a / opacity);
    mixed.a = opacity / std::max(first + second, 1.0f);
    return mixed.ToColorRGBA32();
}

}  // namespace

std::string_view Trim(std::string_view text) {
    const size_t start = std::min(text.find_first_not_of(" \t\r\n"), text.size());
    return text.substr(start, text.find_last_not_of(" \t\r\n") + 1 - start);
}

size_t FindMark(std::string_view text, std::string_view marks) {
    int depth = 0;
    char quote = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        const char c = text[at];
        if (c == '\\') {
            ++at;
        } else if (quote != 0) {
            if (c == quote || c == '\n') quote = 0;
        } else if (depth == 0 && marks.find(c) != std::string_view::npos) {
            return at;
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else if (c == '(' || c == '{') {
            ++depth;
        } else if (depth > 0 && (c == ')' || c == '}')) {
            --depth;
        }
    }
    return text.size();
}

std::string UnnestRules(const std::string& sheet) {
    std::string text = sheet;
    for (size_t at = 0; (at = text.find("/*", at)) != std::string::npos;)
        text.erase(at, std::min(text.find("*/", at + 2), text.size() - 2) + 2 - at);
    bool isNested = false;
    std::string result = UnfoldRules(text, "", isNested);
    return isNested ? result : sheet;
}

std::string SimplifyStyles(const std::string& original) {
    // The opacity after a slash, which a variable may give; a property with its colour; a dark display; a gradient that
    // tints a photograph, which may not show, or hides the colour below it; text in the colour around it; text cut out
    // of its background; what stays in view; or a flexible box. The counts bound the search, which is recursive.
    static const std::regex pattern(
        R"re(((?:rgba?|hsla?|oklch)\((?:[^()/;{}<]|\([^()]{0,40}\)){0,40})/\s{0,4}(?:([\d.]{1,9})%)?)re"
        R"re(|((?:(?:color|background|border(?:-\w{3,6})?)\s{0,4}:|--[a-z][\w-]{0,40}\s{0,4}[:,])re"
        R"re()(?:\s{0,4}[\w.]{1,9}){0,2}\s{0,4}))re"
        R"re(#([0-9a-f]{8}|[0-9a-f]{4})\b)re"
        R"re(|\((?:prefers-color-scheme\s{0,4}:\s{0,4}dark|prefers-contrast|forced-colors)[^()]{0,40}\))re"
        R"re(|background-image(?=\s{0,4}:\s{0,4}(?:var\(--[\w-]{0,40}grad|[a-z-]{6,25}gradient\()))re"
        R"re(|([;{"'\s]color\s{0,4}:\s{0,4})(?:unset\b|currentcolor\b|color-mix\([^;{}"]{0,40}currentcolor[^;{}"]{0,60}\)))re"
        R"re(|(?:-webkit-)?background-clip\s{0,4}:\s{0,4}text\b)re"
        R"re(|(?:position\s{0,4}:\s{0,4}(?:-webkit-)?sticky)re"
        R"re(|([/;{"'\s])(display\s{0,4}:\s{0,4}(?:inline-)?))re"
        R"re((?:flex|grid|-webkit-(?:box|flex)|-ms-(?:flexbox|grid)))(?=\s{0,40}[;!}"']))re",
        std::regex::icase | std::regex::optimize);
    const std::string computed = ChooseLeast(SetRegistered(KeepFirstRule(original)));
    const std::string measured = NameSides(MeasureInLetters(computed));
    const std::string spelledOut =
        SpellOutSizes(SpellOutPlaces(SpellOutStates(SpellOutClasses(OpenSelectors(OpenLayers(measured))))));
    const std::string text = MarkEmbeddedPictures(TakeBackSeparators(QuoteContent(spelledOut)));
    return SplitBackgrounds(ReplaceEach(text, pattern, [&](const std::smatch& match) -> std::string {
        const std::ssub_match &function = match[1], &percentage = match[2], &property = match[3], &digits = match[4];
        const std::ssub_match &ownColor = match[5], &beforeDisplay = match[6], &display = match[7];
        if (digits.matched) return property.str() + WriteColor(ReadHex(digits));
        if (function.matched) {
            const double percent = std::strtod(percentage.str().c_str(), nullptr);
            return function.str() + ' ' + (percentage.matched ? Format("%g", percent / 100) : "");
        }
        if (ownColor.matched) return ownColor.str() + "inherit";
        if (display.matched) {
            return beforeDisplay.str() + LoosenHeight(text, display.first - text.begin()) + kFlexibleMark +
                   display.str() + "block";
        }
        const std::string found = ToLowerString(match.str());
        if (found.starts_with('(')) return kNeverTrue;
        if (found.starts_with("position")) return kInPlace;
        if (found != "background-image") return kPlainText;
        const std::string_view behind(match[0].second, text.end());
        return CoversColor(std::string(behind.substr(0, MeasureValue(behind)))) ? "background" : found;
    }));
}

std::string MeasureInPixels(const std::string& text, int viewWidth) {
    static const std::regex pattern(R"re(([\d.]{1,9})vw\b)re", std::regex::icase | std::regex::optimize);
    std::string result;
    auto rest = text.begin();
    for (std::sregex_iterator match(rest, text.end(), pattern), end; match != end; ++match) {
        result.append(rest, (*match)[0].first);
        rest = (*match)[0].first;
        const size_t mark = result.find_last_of(":;{}<>");
        if (mark == std::string::npos || result[mark] != ':') continue;  // In a text.
        // Of a term that is not worked out, such as `max(1rem, calc(50vw - 600px))`, the renderer would take a part.
        const size_t start = rest - text.begin();
        const std::string value =
            result.substr(mark) + text.substr(start, text.find_first_of(";{}<>\"'", start) - start);
        if (value.find('(') != std::string::npos && value.find_first_of("%,") != std::string::npos) continue;
        result += Format("%gpx", std::strtod(match->str(1).c_str(), nullptr) * viewWidth / 100);
        rest = (*match)[0].second;
    }
    return result.append(rest, text.end());
}

std::string ComputeTerms(std::string value) {
    static const std::regex innermost(R"re((?:calc|([(*/+-]\s{0,4}))\(([^()]{1,60})\))re", std::regex::optimize);
    for (std::smatch match; value.find("calc(") != std::string::npos && std::regex_search(value, match, innermost);) {
        const std::string terms = match.str(2);
        float sum = 0, product = 0;
        char operation = '+';
        std::string_view unit;
        for (const char* at = terms.c_str(); *at != 0;) {
            char* end;
            const float number = std::strtof(at, &end);
            if (end == at) return value;
            if (operation == '*' || operation == '/') {
                product *= operation == '*' ? number : 1 / number;
            } else {
                sum += product;
                product = operation == '-' ? -number : number;
            }
            const char* start = end;
            while (*end == '%' || std::isalpha(static_cast<uint8_t>(*end))) ++end;
            const std::string_view own(start, end - start);
            if (!own.empty() && !unit.empty() && own != unit) return value;
            if (!own.empty()) unit = own;
            while (*end == ' ') ++end;
            operation = *end;
            at = operation == 0 ? end : end + 1;
        }
        value = match.prefix().str() + match.str(1) + Format("%g", sum + product) + std::string(unit) +
                match.suffix().str();
    }
    return value;
}

std::string ResolveStyleColor(const std::string& original) {
    std::string value = ComputeTerms(ToLowerString(original));
    if (value.starts_with("rgb")) return value;
    float hue, saturation, lightness, alpha = 1;
    if (std::sscanf(value.c_str(), "hsl%*[a(]%f%*[^0-9]%f%*[^0-9]%f%*[^0-9.]%f", &hue, &saturation, &lightness,
                    &alpha) >= 3) {
        return WriteColor(FromHSL(hue, saturation, lightness, alpha).ToColorRGBA32());
    }
    if (value.starts_with("light-dark(")) {
        const std::optional<ColorRGBAf> light = ReadColor(SplitArguments(value)[0]);
        return WriteColor(light ? light->ToColorRGBA32() : kUnknownColor);
    }
    if (value.starts_with("color-mix(")) return WriteColor(MixColors(SplitArguments(value)));
    float chroma;
    char unit;
    if (std::sscanf(value.c_str(), "oklch(%f%c%f%f%*[^0-9.]%f", &lightness, &unit, &chroma, &hue, &alpha) >= 4) {
        if (unit == '%') lightness /= 100;
        return WriteColor(FromOKLCH(lightness, chroma, hue, alpha).ToColorRGBA32());
    }
    // Text that suits a gradient can be read on any of its colours.
    static const std::regex gradientColor(
        R"re(gradient\([^]{0,80}?(#\w{3,8}|(?:rgba?|hsla?|oklch)\([^()]{0,40}\)|[a-z]{3,20}(?=[ \d.%]{0,9}\))))re");
    std::smatch match;
    if (!std::regex_search(value, match, gradientColor)) return WriteColor(kUnknownColor);
    std::string color = match.str(1);
    if (color.starts_with("oklch")) color = ResolveStyleColor(color);
    std::optional<ColorRGBAf> known = ReadColor(color);
    if (known && known->a > FindOpacity(value) && value.find(kTint) == std::string::npos) {
        known->a = FindOpacity(value);
        return WriteColor(known->ToColorRGBA32());
    }
    if (IsHexWithOpacity(color)) color = WriteColor(ReadHex(color.substr(1)));
    int red, green, blue;
    // Black text suits a picture that is hardly darkened, and white text one that is hardly lightened.
    const bool isTint = value.find(kTint) != std::string::npos && FindOpacity(value) >= kLeastCover &&
                        std::sscanf(color.c_str(), "rgb%*[a(]%d%*[ ,]%d%*[ ,]%d", &red, &green, &blue) == 3;
    return isTint ? Format("rgb(%d,%d,%d)", red, green, blue) : color;
}

}  // namespace vexil
