/*
 * Draws a texture into the rectangle that it also reports as its screen area, so what is seen and
 * what is measured come from one calculation. The rectangle is worked out anew on each call from
 * the transform, the viewport and the pixel inset.
 */
#include "engine/gui/GUITexture.h"

#include "engine/graphics/texture/Texture.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/camera/DeviceMatrices.h"
#include "engine/scene/Transform.h"

namespace vexil {

template <class TransferFunction>
void GUITexture::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Texture, "m_Texture", kMetaSimple);
    transfer.Transfer(m_Color, "m_Color", kMetaSimple);
    transfer.Transfer(m_PixelInset, "m_PixelInset");
    transfer.Transfer(m_Borders.left, "m_LeftBorder");
    transfer.Transfer(m_Borders.right, "m_RightBorder");
    transfer.Transfer(m_Borders.top, "m_TopBorder");
    transfer.Transfer(m_Borders.bottom, "m_BottomBorder");
}
VEXIL_DEFINE_TRANSFER(GUITexture)

void GUITexture::Reset() {
    // The texture is not touched, so it survives a reset.
    m_Color = kNeutralColor;
    m_PixelInset = {};
    m_Borders = {};
}

Texture* GUITexture::GetTexture() const {
    return m_Texture.Dereference();
}

void GUITexture::SetTexture(Texture* texture) {
    m_Texture = texture;
}

// With a viewport 800 wide, position 0.5, scale 0.25 and an inset of x 10 and width 20, the left
// edge is 10 + 0.375 * 800 = 310 and the width 20 + 200 = 220. At scale 0 the inset alone gives
// the size.
Rectf GUITexture::GetScreenRect(Camera* camera) {
    const Vector2f viewport = GetViewportSize(camera);
    const Vector3f position = GetTransform().GetPosition();
    const Vector3f scale = GetTransform().GetLossyScale();
    return {m_PixelInset.x + (position.x - scale.x / 2) * viewport.x,
            m_PixelInset.y + (position.y - scale.y / 2) * viewport.y, m_PixelInset.width + scale.x * viewport.x,
            m_PixelInset.height + scale.y * viewport.y};
}

void GUITexture::RenderGUIElement(Camera& camera) {
    Texture* texture = GetTexture();
    if (!texture) return;

    const DeviceMatricesScope savedMatrices;
    const Vector2f viewport = GetViewportSize(&camera);
    LoadPixelMatrix({0, 0, viewport.x, viewport.y});
    DrawGUITexture({.screenRect = GetScreenRect(&camera),
                    .texture = texture,
                    .color = m_Color.ToColorRGBA32(),
                    .borders = m_Borders,
                    .yAxis = GUIPicture::YAxis::kUp});
}

}  // namespace vexil
