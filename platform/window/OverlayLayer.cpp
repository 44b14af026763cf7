/*
 * Paints the presented overlays on a canvas in memory and uploads that as one texture, again only
 * when the overlay revision, the size or the sharpness differs from the last time.
 */
#include "platform/window/OverlayLayer.h"

#include <algorithm>
#include <utility>

#include "platform/GL.h"
#include "platform/overlay/Canvas.h"
#include "platform/overlay/Overlay.h"

namespace vexil {
namespace {

/// Of overlays that change in every frame. Movies are decoded for it.
constexpr int kHighestAnimatedSharpness = 2;

}  // namespace

OverlayLayer::OverlayLayer() : m_Texture(ReserveTextureName()) {}

void OverlayLayer::Bind(Vector2f size, int sharpness) {
    gl.BindTexture(GL_TEXTURE_2D, m_Texture);
    if (std::ranges::any_of(Overlay::GetPresented(), &Overlay::IsAnimated))
        sharpness = std::min(sharpness, kHighestAnimatedSharpness);
    const Source source{Overlay::GetRevision(), size, sharpness};
    // The new source is stored as it is compared, so the next call with equal values stops here
    // with the texture bound.
    if (std::exchange(m_Painted, source) == source) return;

    Canvas canvas(RoundToInt(size.x), RoundToInt(size.y), sharpness);
    for (const Overlay* overlay : Overlay::GetPresented()) overlay->Draw(canvas);
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, canvas.GetWidth(), canvas.GetHeight(), 0, GL_RGBA, GL_UNSIGNED_BYTE,
                  canvas.GetPixels().data());
}

}  // namespace vexil
