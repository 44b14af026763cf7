#pragma once

#include "engine/gui/DrawGUITexture.h"
#include "engine/gui/GUIElement.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// A picture on the screen. It is centred on its position and as large as its scale, both in fractions of the viewport;
/// the pixel inset is then added to that rectangle.
class GUITexture final : public GUIElement {
    VEXIL_CLASS(GUITexture, GUIElement)
    VEXIL_DECLARE_TRANSFER()

public:
    /// The colour that shows the texture as it is.
    static constexpr ColorRGBAf kNeutralColor = {0.5f, 0.5f, 0.5f, 0.5f};

    void Reset() override;
    void RenderGUIElement(Camera& camera) override;
    Rectf GetScreenRect(Camera* camera) override;

    Texture* GetTexture() const;
    /// Without a texture nothing is drawn, but the rectangle can still be hit.
    void SetTexture(Texture* texture);
    const ColorRGBAf& GetColor() const { return m_Color; }
    void SetColor(const ColorRGBAf& color) { m_Color = color; }
    const Rectf& GetPixelInset() const { return m_PixelInset; }
    void SetPixelInset(const Rectf& inset) { m_PixelInset = inset; }
    void SetBorders(const GUIBorders& borders) { m_Borders = borders; }

private:
    PPtr<Texture> m_Texture;
    ColorRGBAf m_Color = kNeutralColor;
    Rectf m_PixelInset;
    GUIBorders m_Borders;
};

}  // namespace vexil
