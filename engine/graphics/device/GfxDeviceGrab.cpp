#include "base/math/Vector2.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/device/RenderSurface.h"
#include "platform/GL.h"

namespace vexil {
namespace {

constexpr Vector2f kCorners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
constexpr int kCornerCount = std::size(kCorners);

/// Makes each pixel the mean of the `sharpness` x `sharpness` texels around its centre. `texelSize` is in texture
/// coordinates.
void SampleMean(GfxDevice& device, TextureID texture, Vector2f texelSize, int sharpness) {
    // One linear sample is the mean of up to 2 x 2 texels. Four of them, `reach` texels off the centre, weigh
    // 3 x 3 or 4 x 4 texels evenly.
    const int sampleCount = sharpness > 2 && gGraphicsCaps.textureUnitCount >= kCornerCount ? kCornerCount : 1;
    const float reach = sampleCount == 1 ? 0 : sharpness == 3 ? 2.0f / 3 : 1;

    // The running mean takes 1 / n of the nth sample.
    constexpr CombinerWord kBlendIn{CombinerOperation::kLerp, kCombineTexture, kCombinePrevious, 1, kCombineConstant};
    for (int unit = 0; unit < sampleCount; ++unit) {
        const Vector2f offset = (kCorners[unit] * 2 - Vector2f{1, 1}) * reach;
        device.SetTexture(unit, texture);
        device.SetTextureTransform(unit, TexGenMode::kNone,
                                   Matrix4x4f().SetTranslate({offset.x * texelSize.x, offset.y * texelSize.y, 0}));
        device.SetTextureConstantColor(unit, {0, 0, 0, 1 / static_cast<float>(unit + 1)});
        device.SetTextureCombiners(unit, kBlendIn, kBlendIn.OfAlphas());
    }
    device.DisableTextureUnits(sampleCount);
}

/// Overwrites the viewport with what the texture units give, turned clockwise.
void FillViewport(GfxDevice& device, int quarterTurns) {
    device.SetProjectionMatrix(Matrix4x4f().SetOrtho(0, 1, 0, 1, -1, 1));
    device.SetViewMatrix(Matrix4x4f::kIdentity);
    device.SetScissorEnabled(false);
    device.SetBlendState(GfxDevice::CreateBlendState({}), 0);
    device.SetDepthState(GfxDevice::CreateDepthState({.write = false, .test = CompareFunction::kAlways}));
    device.SetRasterState(GfxDevice::CreateRasterState({.cull = CullMode::kOff}));
    device.DisableFog();

    device.ImmediateBegin(Topology::kQuads);
    for (int corner = 0; corner < kCornerCount; ++corner) {
        const Vector2f source = kCorners[(corner + quarterTurns) % kCornerCount];
        device.ImmediateTexCoordAll(source.x, source.y);
        device.ImmediateVertex(kCorners[corner].x, kCorners[corner].y, 0);
    }
    device.ImmediateEnd();
}

}  // namespace

void GfxDevice::GrabIntoRenderSurface(const RenderSurface& color, const RenderSurface& depth, const PixelRect& rect) {
    const GLFramebufferTarget target = DescribeTarget(GetFramebuffer(), color, depth);
    if (!m_ActiveColor && m_Screen.ResolveMSAARenderTarget(target)) return;
    if (target.colorTexture == 0 || !TargetHasColor()) return;

    const ScreenOrientation orientation = GetTargetOrientation();
    const int sharpness = GetTargetSharpness();
    const bool hasAlpha = GetCurrentTargetFormat() != RenderTextureFormat::kRGB565;
    const bool lacksChannel = !hasAlpha && color.format != RenderTextureFormat::kRGB565;
    if (orientation == ScreenOrientation::kPortrait && sharpness == 1 && !lacksChannel) {
        BindTextureForEditing(target.colorTexture);
        gl.CopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, rect.x, rect.y, rect.width, rect.height);
        return;
    }

    // A copy in OpenGL ES can neither turn, nor shrink, nor add a channel, so a plain one is drawn into the surface.
    const auto [x, y, width, height] = (IsLandscape(orientation) ? rect.Transposed() : rect).Scaled(sharpness);
    BindTextureForEditing(m_GrabScratch);
    SampleBoundTexture(GL_LINEAR);
    gl.CopyTexImage2D(GL_TEXTURE_2D, 0, hasAlpha ? GL_RGBA : GL_RGB, x, y, width, height, 0);

    const Placement placement = GetPlacement();
    const auto [sourceColor, sourceDepth] = std::pair(m_ActiveColor, m_ActiveDepth);
    SetRenderTargets(&color, &depth);
    SetViewport({0, 0, rect.width, rect.height});
    SampleMean(*this, m_GrabScratch, {1 / static_cast<float>(width), 1 / static_cast<float>(height)}, sharpness);
    FillViewport(*this, GetQuarterTurns(orientation));

    DeleteTexture(m_GrabScratch);
    SetRenderTargets(sourceColor, sourceDepth);
    SetPlacement(placement);
}

}  // namespace vexil
