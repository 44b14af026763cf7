#pragma once

#include "base/math/Rect.h"

// The GUI is cut by a texture, which unlike the scissor follows a GUI matrix that turns. It is opaque but for its rim,
// and the GUI materials lay it over whatever they draw so that the inside covers the clip rectangle.

namespace vexil {

class Material;

/// In the coordinates that are drawn in. Nothing shows through an empty one.
void SetGUIClipRect(const Rectf& rect);
const Rectf& GetGUIClipRect();

/// Makes the texture and gives it to the shaders, unless that is done.
void InitializeGUIClipTexture();

// The materials that obey the clip rectangle. Null without the built-in resources.

/// Blends a picture, tinted by the vertex colour.
Material* GetGUIClipMaterial();
/// The same, but opaque.
Material* GetGUIBlitMaterial();
/// Blends the alpha of a font's picture in the colour "_Color".
Material* GetGUIClipTextMaterial();

}  // namespace vexil
