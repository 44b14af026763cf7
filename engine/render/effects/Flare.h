#pragma once

#include "base/math/Color.h"
#include "base/math/Rect.h"
#include "base/math/Vector3.h"
#include "engine/graphics/texture/Texture.h"
#include "engine/object/PPtr.h"

namespace vexil {

class ChannelAssigns;

/// One of the quads that a lens flare is made of.
struct FlareElement {
    static const char* GetTypeString() { return "FlareElement"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    uint32_t m_ImageIndex = 0;
    float m_Position = 0;  ///< 0 at the light, 1 at the centre of the view.
    float m_Size = 0.5f;   ///< Half its side, in hundredths of its distance from the camera.
    ColorRGBAf m_Color = {1, 1, 1, 0};
    bool m_UseLightColor = true;
    bool m_Rotate = false;  ///< Turns with the line from the centre of the view to the light.
    bool m_Zoom = true;     ///< Grows with the brightness.
    bool m_Fade = true;     ///< Dims with the brightness; an element that ignores the light's colour always does.
};

/// What a lens flare looks like: pictures from one texture, strung along the line from a light through the centre of
/// the view.
class Flare final : public NamedObject {
    VEXIL_CLASS(Flare, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    /// How the pictures lie in the texture. The values from kGrid on are grids of 1, 2 x 2, 3 x 3 and so on.
    enum TextureLayout : int32_t { kOneLargeFourSmall, kOneLargeTwoMediumEightSmall, kGrid };

    void Reset() override;

    Texture* GetTexture() const { return m_FlareTexture.Dereference(); }
    void SetTexture(PPtr<Texture> texture, int32_t layout);
    std::vector<FlareElement>& GetElements() { return m_Elements; }

    /// Where a picture lies in the texture, with y counted from the top, clear of its neighbours by half a texel.
    Rectf GetCell(uint32_t imageIndex) const;
    /// Draws the flare of a light at a camera-space point, with the pass and texture that are set.
    void DrawElements(const Vector3f& point, float brightness, const ColorRGBAf& lightColor,
                      const ChannelAssigns& bindings) const;

private:
    PPtr<Texture> m_FlareTexture;
    int32_t m_TextureLayout = kOneLargeFourSmall;
    std::vector<FlareElement> m_Elements;
    bool m_UseFog = true;
};

}  // namespace vexil
