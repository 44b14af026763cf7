#pragma once

#include <memory>

#include "engine/graphics/texture/Texture.h"

namespace vexil {

class FastPropertyName;
struct RenderSurface;

/// A texture that can be drawn into. It only describes its surfaces until it is first made active; while they exist,
/// its size and formats are locked.
class RenderTexture final : public Texture {
    VEXIL_CLASS(RenderTexture, Texture)
    VEXIL_DECLARE_TRANSFER()

public:
    enum class Viewport { kWholeTarget, kKeep };

    RenderTexture();
    ~RenderTexture() override;

    /// Brings the description in line with itself, for example by rounding to powers of two.
    void AwakeAfterLoad(AwakeMode mode) override;

    static bool IsSupported();
    /// Makes `texture` the render target; null, or a texture that cannot be created, selects the screen. False when
    /// that was the target already.
    static bool SetActive(RenderTexture* texture, Viewport viewport = Viewport::kWholeTarget);
    /// Null for the screen.
    static RenderTexture* GetActive();
    /// Selects the screen and releases the surfaces of every render texture.
    static void ReleaseAll();

    /// Makes the surfaces anew, or reports why not.
    bool Create();
    void Release();
    bool IsCreated() const { return m_ColorSurface != nullptr; }

    /// Copies a rectangle of the current target to this texture's corner, as far as it fits.
    void GrabPixels(PixelRect rect);
    /// Makes it the global texture of that name, unscaled and unmoved, and gives the slot.
    ShaderLang::TexEnv& SetGlobalShaderProperty(FastPropertyName name);

    /// For a picture that was drawn with its top row first. Its texel height is then negative, which tells blits and
    /// shaders to turn it over.
    void SetIsUpsideDown(bool isUpsideDown) { m_IsUpsideDown = isUpsideDown; }
    Vector2f GetTexelSize() const override;

    void SetWidth(int width);
    void SetHeight(int height);
    void SetColorFormat(RenderTextureFormat format);
    void SetDepthFormat(DepthBufferFormat format);
    void SetIsCubemap(bool isCubemap);
    /// Not locked: existing surfaces are made anew.
    void SetIsPowerOfTwo(bool isPowerOfTwo);

    RenderTextureFormat GetColorFormat() const { return m_ColorFormat; }
    DepthBufferFormat GetDepthFormat() const { return m_DepthFormat; }
    bool IsCubemap() const { return m_IsCubemap; }
    bool IsPowerOfTwo() const { return m_IsPowerOfTwo; }

    TextureDimension GetDimension() const override {
        return m_IsCubemap ? TextureDimension::kCube : TextureDimension::k2D;
    }
    /// The object alone, without its picture.
    size_t GetRuntimeMemorySize() const override { return sizeof(*this); }
    int GetDataWidth() const override { return m_Width; }
    int GetDataHeight() const override { return m_Height; }
    /// Only if the device could make the levels.
    bool HasMipMap() const override;
    /// The pixels exist only in the device, so this always fails.
    bool ExtractImage(const ImageView&, int) const override { return false; }

private:
    void ApplySettingsToDevice() override;

    bool CheckUnlocked(const char* message) const;
    /// Why the description cannot be created; null if it can. May shrink it to what the device allows.
    const char* FitToDevice();
    void CreateSurfaces();

    int32_t m_Width = 256;
    int32_t m_Height = 256;
    RenderTextureFormat m_ColorFormat = RenderTextureFormat::kARGB32;
    DepthBufferFormat m_DepthFormat = DepthBufferFormat::kDepth24;
    bool m_IsPowerOfTwo = false;
    bool m_IsCubemap = false;
    bool m_MipMap = false;
    bool m_IsUpsideDown = false;

    std::unique_ptr<RenderSurface> m_ColorSurface;
    std::unique_ptr<RenderSurface> m_DepthSurface;
};

}  // namespace vexil
