#pragma once

#include <string>
#include <string_view>

#include "base/math/Color.h"

namespace vexil {

/// Stands for a colour that the page leaves to the browser, or that is written in an unknown way.
inline constexpr ColorRGBA32 kUnknownColor{1, 2, 3, 0};

/// Follows the address of a background's picture, before the opacity at which the background's colour lies over it.
inline constexpr std::string_view kTintMark = "#tint=";

/// Follows the address of a background's picture, before the opacity of the empty box that it fills.
inline constexpr std::string_view kFadeMark = "#fade=";

/// Starts an address that holds the picture itself, in place of "data:image/png;base64,".
inline constexpr std::string_view kEmbeddedPicture = "data:image/png/base64,";

/// Marks what was a flexible box or a grid. The renderer itself makes nothing of it.
inline constexpr const char* kFlexibleMark = "flex-flow: wrap; ";

std::string_view Trim(std::string_view text);

/// How far it is to one of these marks, outside of quotes, parentheses and braces; to the end if there is none.
size_t FindMark(std::string_view text, std::string_view marks);

/// Writes rules that are nested in others one after another. The renderer would pass over them and over the rule behind
/// them.
std::string UnnestRules(const std::string& sheet);

/// Rewrites what the HTML renderer would misread in a style sheet, or in a page with styles:
/// - It takes a colour with an opacity, such as `#rrggbbaa` or `rgb(r g b / a)`, for black or for clear.
/// - It takes every kind of display that it does not know for the one at hand, so all pages would look as at night.
/// - It takes a gradient for a colour, but not for a picture, and cannot fill letters with either.
/// - It takes the size of a background's picture, and whatever follows a comma there, for the colour.
/// - It ends a background at the semicolon in the address of a picture that the page itself holds.
/// - It knows no value that is clamped, nor one with which a variable is registered.
/// - It takes a flexible box or a grid for a piece of a line, and draws it over its neighbours.
/// - It ends an import at the semicolon in the address of a web font, and passes over the rule behind it.
/// - It adds no texts before and after elements that are in single quotes, and takes none back.
/// - It passes over the rules for `:is()`, `:where()` and `:checked`, and over lengths that are products.
/// - It takes a condition such as `(width >= 48rem)` for met.
/// - It knows no sides that depend on the direction of text, nor `inset`.
/// - It lays what sticks to the edge of the view over the text that follows.
std::string SimplifyStyles(const std::string& text);

/// Turns shares of the view's width into pixels. The renderer would take a picture of `100vw`, and a padding of `5vw`,
/// for that many pixels.
std::string MeasureInPixels(const std::string& text, int viewWidth);

/// Works out sums and products of numbers with one unit, as in `hsl(calc(220 + 180) 70% 50%)`.
std::string ComputeTerms(std::string value);

/// A colour as the renderer knows it, for an `RGB()` in capitals, an `hsl()`, a gradient or any other word that may
/// stand for one.
std::string ResolveStyleColor(const std::string& value);

}  // namespace vexil
