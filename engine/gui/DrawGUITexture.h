#pragma once

#include "base/math/Color.h"
#include "base/math/Rect.h"

namespace vexil {

class Material;
class Texture;

/// The rim of a picture that keeps its size when the picture is stretched, in pixels.
struct GUIBorders {
    int32_t left = 0, right = 0, top = 0, bottom = 0;

    bool operator==(const GUIBorders&) const = default;
};

/// A texture stretched over a rectangle, whose edges are rounded to whole pixels.
struct GUIPicture {
    /// Which way y runs in the current matrices. Either way the picture stands upright.
    enum class YAxis { kDown, kUp };

    Rectf screenRect;
    Texture* texture;
    ColorRGBA32 color;  ///< The built-in material doubles it.
    GUIBorders borders{};
    Rectf sourceRect = {0, 0, 1, 1};  ///< In texture coordinates.
    YAxis yAxis = YAxis::kDown;
};

/// Draws with the current matrices, after putting the texture into the material's "_MainTex". Without a material it
/// uses the built-in one.
void DrawGUITexture(const GUIPicture& picture, Material* material = nullptr);

}  // namespace vexil
