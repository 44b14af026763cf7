/*
 * Holds the description of a render target and creates its device surfaces on demand. SetActive
 * and GrabPixels call Create, which fits the description to the device and then builds a colour
 * and a depth surface. The colour surface's existence is the created state that locks most
 * setters. gActive records the selected texture and is shared by SetActive and Release, so a
 * texture should be deselected before it is released.
 */
#include "engine/graphics/texture/RenderTexture.h"

#include <algorithm>
#include <bit>

#include "base/Log.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/device/RenderSurface.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

constexpr int kSmallestShrunkSide = 4;
constexpr int kLargestPowerOfTwo = 1 << 30;
constexpr const char* kResizeRefusal = "Resizing of render texture that is loaded not supported!";

RenderTexture* gActive = nullptr;

bool IsPowerOfTwoSide(int side) {
    return std::has_single_bit(static_cast<uint32_t>(side));
}

/// Ties go up.
int NearestPowerOfTwo(int side) {
    // For 300 the candidates are 512 and 256, and 256 is nearer; 384 lies midway and becomes 512.
    // The cap keeps bit_ceil within the range of int.
    const auto above = static_cast<int>(std::bit_ceil(static_cast<uint32_t>(std::min(side, kLargestPowerOfTwo))));
    const int below = above / 2;
    return side - below < above - side ? below : above;
}

}  // namespace

RenderTexture::RenderTexture() {
    m_TextureSettings.m_WrapMode = TextureWrapMode::kClamp;
}

RenderTexture::~RenderTexture() {
    Release();
}

template <class Pass>
void RenderTexture::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Width, "m_Width");
    transfer.Transfer(m_Height, "m_Height");
    transfer.Transfer(m_DepthFormat, "m_DepthFormat");
    transfer.Transfer(m_ColorFormat, "m_ColorFormat");
    transfer.Transfer(m_IsPowerOfTwo, "m_IsPowerOfTwo", kMetaNotEditable);
    transfer.Transfer(m_IsCubemap, "m_IsCubemap");
    transfer.Transfer(m_MipMap, "m_MipMap");
    transfer.Align();
    transfer.Transfer(m_TextureSettings, "m_TextureSettings");
}
VEXIL_DEFINE_TRANSFER(RenderTexture)

void RenderTexture::AwakeAfterLoad(AwakeMode) {
    // Sides are raised to at least 1 before rounding, so zero or negative loaded values still give
    // a usable size.
    for (int32_t* side : {&m_Width, &m_Height}) {
        *side = std::max(*side, 1);
        if (m_IsPowerOfTwo) *side = NearestPowerOfTwo(*side);
    }
    // The width decides for a cube map, and whatever height was set is lost.
    if (m_IsCubemap) m_Height = m_Width;
    if (IsDepthRTFormat(m_ColorFormat)) m_MipMap = false;
    // Only a power-of-two texture with a colour format keeps a wrap mode other than clamp.
    if (IsDepthRTFormat(m_ColorFormat) || !m_IsPowerOfTwo) m_TextureSettings.m_WrapMode = TextureWrapMode::kClamp;
}

bool RenderTexture::IsSupported() {
    return gGfxDevice && gGraphicsCaps.hasFramebufferObjects;
}

bool RenderTexture::SetActive(RenderTexture* texture, Viewport viewport) {
    // Remembered before Create, after which a new texture could no longer be told from an old one.
    const bool isNew = texture && !texture->IsCreated();
    if (isNew && !texture->Create()) texture = nullptr;

    GfxDevice& device = GetGfxDevice();
    const bool switched = texture
                              ? device.SetRenderTargets(texture->m_ColorSurface.get(), texture->m_DepthSurface.get())
                              : device.SetRenderTargets(nullptr, nullptr);
    // Leaves gActive and the viewport as they were.
    if (!switched) return false;

    gActive = texture;
    // The driver may give it any memory, and a camera that keeps the former picture never clears it.
    if (isNew && texture) device.Clear(kClearAll, {0, 0, 0, 0});
    if (viewport == Viewport::kWholeTarget) device.SetViewport(device.GetTargetRect());
    return true;
}

RenderTexture* RenderTexture::GetActive() {
    return gActive;
}

void RenderTexture::ReleaseAll() {
    if (!gGfxDevice) return;
    // Deselects first, since Release reports an error for a texture that is still active.
    SetActive(nullptr);
    for (Object* texture : FindObjectsOfClass(kClassID)) static_cast<RenderTexture*>(texture)->Release();
}

bool RenderTexture::Create() {
    if (!IsSupported()) return false;
    // The old surfaces go first, so the description may change below. If a later step fails, the
    // texture is left with no surfaces at all.
    Release();

    if (const char* problem = FitToDevice()) {
        LogError(std::string("RenderTexture.Create failed: ") + problem, GetInstanceID());
        return false;
    }
    CreateSurfaces();
    if (!IsCreated()) {
        LogError("RenderTexture.Create failed", GetInstanceID());
        return false;
    }
    ApplySettings();
    return true;
}

// The first failed check decides the message, so a power-of-two texture with a zero side is
// reported as not being a power of two.
const char* RenderTexture::FitToDevice() {
    if (m_IsPowerOfTwo && !(IsPowerOfTwoSide(m_Width) && IsPowerOfTwoSide(m_Height))) {
        return "width or height is not a power of two";
    }
    if (m_Width <= 0 || m_Height <= 0) return "width & height must be larger than 0";
    if (m_IsCubemap && !(m_IsPowerOfTwo && m_Width == m_Height)) {
        return "cube maps must be power of two and width must match height";
    }
    // Both sides are halved together to keep the proportions: with a limit of 2048, 8192 x 1024
    // becomes 4096 x 512 and then 2048 x 256. A side stops shrinking at 4, or at its own size if
    // smaller, so 8192 x 2 keeps its 2.
    while (std::max(m_Width, m_Height) > gGraphicsCaps.maxRenderTextureSize) {
        if (!m_IsPowerOfTwo) return "requested size is too large.";
        // Without this the loop would never end, because sides stop at 4 and could not get below a
        // smaller limit.
        if (gGraphicsCaps.maxRenderTextureSize < kSmallestShrunkSide) return "maxRenderTextureSize is too small";
        for (int32_t* side : {&m_Width, &m_Height}) *side = std::max(*side / 2, std::min(*side, kSmallestShrunkSide));
    }
    return gGraphicsCaps.Supports(m_ColorFormat) ? nullptr : "format unsupported.";
}

void RenderTexture::CreateSurfaces() {
    RenderSurfaceDesc color{GetMainTextureID(), m_Width, m_Height, m_IsPowerOfTwo, m_IsCubemap, m_MipMap};
    RenderSurfaceDesc depth{0, m_Width, m_Height, m_IsPowerOfTwo};
    // A texture with a depth format samples the depth surface.
    if (IsDepthRTFormat(m_ColorFormat) && gGraphicsCaps.hasDepthTextures) std::swap(color.texture, depth.texture);

    m_ColorSurface = GetGfxDevice().CreateRenderColorSurface(color, m_ColorFormat);
    if (!m_ColorSurface) return;
    m_DepthSurface = GetGfxDevice().CreateRenderDepthSurface(depth, m_DepthFormat);
    // Keeps the surfaces paired: IsCreated looks at the colour surface alone, yet GrabPixels
    // dereferences both. A null depth surface therefore counts as failure, even for kNoDepth.
    if (!m_DepthSurface) Release();
}

void RenderTexture::Release() {
    // Makes repeated calls harmless, including the one from the destructor.
    if (!IsCreated()) return;
    if (gActive == this) {
        LogError("Releasing render texture that is set to be RenderTexture.active!", GetInstanceID());
        // Keeps GetActive from returning a texture that may be about to be destroyed.
        gActive = nullptr;
    }
    GetGfxDevice().DestroyRenderSurface(std::move(m_ColorSurface));
    GetGfxDevice().DestroyRenderSurface(std::move(m_DepthSurface));
}

void RenderTexture::GrabPixels(PixelRect rect) {
    if (!IsCreated() && !Create()) return;

    // The part left of or above the origin is cut off: x = -10 with width 100 becomes x = 0 with
    // width 90. The sizes must be computed first, while x and y still hold their negative values.
    rect.width = std::min(rect.width + std::min(rect.x, 0), m_Width);
    rect.height = std::min(rect.height + std::min(rect.y, 0), m_Height);
    rect.x = std::max(rect.x, 0);
    rect.y = std::max(rect.y, 0);
    if (rect.width > 0 && rect.height > 0) GetGfxDevice().GrabIntoRenderSurface(*m_ColorSurface, *m_DepthSurface, rect);
}

ShaderLang::TexEnv& RenderTexture::SetGlobalShaderProperty(FastPropertyName name) {
    ShaderLang::TexEnv& slot = ShaderLang::GetShaderGlobals().properties.SetTexture(name, this);
    slot.SetMatrix(Matrix4x4f::kIdentity);
    return slot;
}

Vector2f RenderTexture::GetTexelSize() const {
    const Vector2f size = Super::GetTexelSize();
    return {size.x, m_IsUpsideDown ? -size.y : size.y};
}

bool RenderTexture::HasMipMap() const {
    // Before creation this is the request; afterwards the surface tells what the device really
    // made.
    return IsCreated() ? m_ColorSurface->hasMipMaps : m_MipMap;
}

void RenderTexture::ApplySettingsToDevice() {
    // Repeated here because callers can change the settings through GetSettings after the format
    // was chosen.
    if (IsDepthRTFormat(m_ColorFormat)) m_TextureSettings.m_Aniso = 0;
    Super::ApplySettingsToDevice();
}

// True means that the change may go ahead; otherwise the message is logged and the setter leaves
// its field alone.
bool RenderTexture::CheckUnlocked(const char* message) const {
    if (IsCreated()) LogError(message, GetInstanceID());
    return !IsCreated();
}

void RenderTexture::SetWidth(int width) {
    if (CheckUnlocked(kResizeRefusal)) m_Width = width;
}

void RenderTexture::SetHeight(int height) {
    if (CheckUnlocked(kResizeRefusal)) m_Height = height;
}

void RenderTexture::SetColorFormat(RenderTextureFormat format) {
    if (!CheckUnlocked("Changing format of render texture that is loaded not supported!")) return;
    // The default is resolved once, at this call, so a later change of target does not alter the
    // texture's format.
    m_ColorFormat = format == RenderTextureFormat::kDefault ? GetGfxDevice().GetCurrentTargetFormat() : format;
    if (IsDepthRTFormat(m_ColorFormat)) m_TextureSettings.m_Aniso = 0;
}

void RenderTexture::SetDepthFormat(DepthBufferFormat format) {
    if (CheckUnlocked("Setting depth of render texture that is loaded not supported!")) m_DepthFormat = format;
}

void RenderTexture::SetIsCubemap(bool isCubemap) {
    if (CheckUnlocked("Setting cubemap mode of render texture that is loaded not supported!")) m_IsCubemap = isCubemap;
}

void RenderTexture::SetIsPowerOfTwo(bool isPowerOfTwo) {
    // The flag is stored before Create runs, since the size checks and surface descriptions read
    // it. Setting the same value again keeps the surfaces and their contents.
    if (std::exchange(m_IsPowerOfTwo, isPowerOfTwo) != isPowerOfTwo && IsCreated()) Create();
}

}  // namespace vexil
