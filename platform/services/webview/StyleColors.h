#pragma once

#include <string>

#include "base/math/Color.h"

namespace vexil {

/// Stands for a colour that the page leaves to the browser, or that is written in an unknown way.
inline constexpr ColorRGBA32 kUnknownColor{1, 2, 3, 0};

/// The HTML renderer reads names, `#rgb`, `#rrggbb`, `rgb(r, g, b)` and `rgba(r, g, b, a)`, and takes all other colours
/// for black or for clear. This rewrites those with an opacity, such as `#rrggbbaa` and `rgb(r g b / a)`, in a style
/// sheet or in a page with styles.
std::string SimplifyStyleColors(const std::string& text);

/// One that the renderer knows in place of an `hsl()`, a gradient or any other word that may stand for a colour.
std::string ResolveStyleColor(const std::string& value);

}  // namespace vexil
