#pragma once

#include "engine/gui/GUIElement.h"
#include "engine/text/TextGenerationParams.h"

namespace vexil {

struct GUITextSettings {
    std::string text;         ///< UTF-8.
    PPtr<Font> font;          ///< Null: the default font.
    PPtr<Material> material;  ///< Null: the font's. It gives the text its colour.
    FontOverride fontOverride;
    TextAnchor anchor = TextAnchor::kUpperLeft;
    TextAlignment alignment = TextAlignment::kLeft;
    Vector2f pixelOffset;
    float lineSpacing = 1;
    float tabSize = 4;  ///< In tab units of the font.
    /// Draws the font texel for pixel. Otherwise the size follows the transform's scale and the viewport.
    bool pixelCorrect = true;
};

/// A text on the screen. It is laid out anew whenever it is drawn or measured.
class GUIText final : public GUIElement {
    VEXIL_CLASS(GUIText, GUIElement)
    VEXIL_DECLARE_TRANSFER()

public:
    /// Restores the layout. The text, the font and the material stay.
    void Reset() override;
    void RenderGUIElement(Camera& camera) override;
    Rectf GetScreenRect(Camera* camera) override;

    GUITextSettings& GetSettings() { return m_Settings; }
    /// The defaults stand in for a font or material that is not set. Either may be null.
    std::pair<Font*, Material*> GetFontAndMaterial() const;

private:
    /// The result is valid until the next call.
    TextGenerationParams FillTextParams(const Font& font);
    /// From the layout's units to the pixels of a viewport of this size.
    Matrix4x4f GetTextToPixelMatrix(const Font& font, Vector2f viewport) const;

    GUITextSettings m_Settings;

    // Of the last layout, and kept only for their memory.
    std::u16string m_Units;
    TextGeometry m_Geometry;
};

}  // namespace vexil
