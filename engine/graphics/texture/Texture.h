#pragma once

#include "base/containers/List.h"
#include "base/math/Vector2.h"
#include "engine/graphics/texture/GLTextureSettings.h"
#include "engine/object/NamedObject.h"

namespace vexil {

class ImageView;
namespace ShaderLang {
class TexEnv;
}

/// Anything that a material, a GUI element or a camera can sample.
class Texture : public NamedObject {
    VEXIL_ABSTRACT_CLASS(Texture, NamedObject)

public:
    Texture();
    ~Texture() override;

    static void CleanupClass();
    void CheckConsistency() override { m_TextureSettings.CheckConsistency(); }
    bool IgnoresReferenceTracking() const override { return true; }

    virtual TextureDimension GetDimension() const = 0;
    /// The size of the picture, in pixels.
    virtual int GetDataWidth() const = 0;
    virtual int GetDataHeight() const = 0;
    /// The size of the device's copy.
    virtual int GetGLWidth() const { return GetDataWidth(); }
    virtual int GetGLHeight() const { return GetDataHeight(); }
    /// The size of a texel of the device's copy, in texture coordinates.
    virtual Vector2f GetTexelSize() const;
    virtual bool HasMipMap() const = 0;

    /// The copy that materials bind: coordinates from 0 to 1 cover the whole picture.
    TextureID GetMainTextureID() const { return m_TextureID; }
    /// The copy for pixel-exact drawing: the picture fills only data size / GL size of it.
    virtual TextureID GetTextureID() const { return m_TextureID; }

    /// Reads one of the texture's images, resampled to the size of `destination`.
    virtual bool ExtractImage(const ImageView& destination, int imageIndex = 0) const = 0;

    /// Changes reach the device with ApplySettings.
    GLTextureSettings& GetSettings() { return m_TextureSettings; }
    void ApplySettings();
    void SetFilterMode(FilterMode mode);
    void SetWrapMode(TextureWrapMode mode);

    /// Keeps a texture slot informed of the mip bias, until the slot or the texture goes.
    void AddUser(ListNode<ShaderLang::TexEnv>& slot) { m_Users.push_back(slot); }

    // Set by the quality level. A change reaches every texture at once.

    static void SetAnisotropicFilteringMode(AnisotropicFilteringMode mode);
    /// A range other than the mode's, for the settings that are applied from now on. One beyond 1 to 16 is reported.
    static void SetAnisoLimits(AnisotropyLimits limits);
    /// How many of the largest mip levels stay out of the device.
    static void SetMasterTextureLimit(int limit);
    static int GetMasterTextureLimit();

protected:
    /// Calls ApplySettingsTo for each device texture of the object.
    virtual void ApplySettingsToDevice() { ApplySettingsTo(m_TextureID); }
    /// Does nothing for a name that the device does not hold yet.
    void ApplySettingsTo(TextureID texture) const;
    virtual void ReloadToGfxDevice() {}

    GLTextureSettings m_TextureSettings;

private:
    const TextureID m_TextureID;
    List<ShaderLang::TexEnv> m_Users;
};

}  // namespace vexil
