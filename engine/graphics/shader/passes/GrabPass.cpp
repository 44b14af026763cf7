#include "engine/graphics/shader/passes/GrabPass.h"

#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/CameraView.h"
#include "engine/graphics/texture/RenderBufferManager.h"

namespace vexil::ShaderLang {
namespace {

/// Borrowed from the pool until the next grab.
PPtr<RenderTexture> gGrabTexture;

/// The camera's part of the target must fill the texture, because its projection is what finds the texels.
RenderTexture* ReplaceGrabTexture(const PixelRect& part) {
    GetRenderBufferManager().ReleaseTempBuffer(gGrabTexture.GetIfLoaded());
    RenderTexture* texture =
        GetRenderBufferManager().GetTempBuffer({part.width, part.height, DepthBufferFormat::kDepth24});
    gGrabTexture = texture;
    return texture;
}

}  // namespace

void ReleaseGrabTexture() {
    gGrabTexture = nullptr;
}

bool GrabPass::IsSupported(const PropertySheet&) const {
    return gGraphicsCaps.CanRenderToAnySize();
}

const ChannelAssigns* GrabPass::ApplyPass(const PropertySheet*) const {
    static const FastPropertyName kGrabTexture("_GrabTexture");
    constexpr Vector3f kHalf = {0.5f, 0.5f, 0.5f};

    const std::optional<CameraView> camera = GetCurrentCameraView();
    RenderTexture* texture = camera ? ReplaceGrabTexture(camera->targetRect) : nullptr;
    if (!texture) return nullptr;
    texture->GrabPixels(camera->targetRect);

    // Eye-space positions go through the projection, and from clip space to texture space.
    TexEnv& slot = texture->SetGlobalShaderProperty(kGrabTexture);
    slot.SetMatrix(Matrix4x4f().SetScale(kHalf).SetPosition(kHalf) * camera->projection);
    slot.SetTexGen(TexGenMode::kEyeLinear);
    return nullptr;
}

}  // namespace vexil::ShaderLang
