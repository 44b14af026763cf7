#include "engine/graphics/texture/GLTextureSettings.h"

#include <algorithm>

namespace vexil {

void GLTextureSettings::CheckConsistency() {
    m_FilterMode = std::clamp(m_FilterMode, FilterMode::kPoint, FilterMode::kTrilinear);
    m_WrapMode = std::clamp(m_WrapMode, TextureWrapMode::kRepeat, TextureWrapMode::kClamp);
}

int GLTextureSettings::GetEffectiveAnisotropy(AnisotropicFilteringMode mode) const {
    constexpr int kLeastForced = 9;
    constexpr int kMost = 16;
    if (m_Aniso == 0 || m_FilterMode == FilterMode::kPoint || mode == AnisotropicFilteringMode::kDisabled) return 1;
    return std::clamp(m_Aniso, mode == AnisotropicFilteringMode::kForced ? kLeastForced : 1, kMost);
}

}  // namespace vexil
