#pragma once

#include "engine/graphics/device/GfxTypes.h"

namespace vexil {

/// How the quality level treats the anisotropy that textures ask for.
enum class AnisotropicFilteringMode { kDisabled, kPerTexture, kForced };

/// The range into which the anisotropy of every texture that asks for some is brought.
struct AnisotropyLimits {
    static constexpr int kMost = 16;

    static AnisotropyLimits Of(AnisotropicFilteringMode mode);

    int min = 1;
    int max = 1;
};

/// How a texture is sampled.
struct GLTextureSettings {
    static const char* GetTypeString() { return "GLTextureSettings"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_FilterMode, "m_FilterMode");
        transfer.Transfer(m_Aniso, "m_Aniso");
        transfer.Transfer(m_MipBias, "m_MipBias");
        transfer.Transfer(m_WrapMode, "m_WrapMode");
    }

    void CheckConsistency();
    int GetEffectiveAnisotropy(AnisotropyLimits limits) const;

    FilterMode m_FilterMode = FilterMode::kBilinear;
    int32_t m_Aniso = 1;  ///< 0: never anisotropic, not even when the quality level forces it.
    float m_MipBias = 0;  ///< Belongs to the texture unit in GL, so it travels through the texture's slots.
    TextureWrapMode m_WrapMode = TextureWrapMode::kRepeat;
};

}  // namespace vexil
