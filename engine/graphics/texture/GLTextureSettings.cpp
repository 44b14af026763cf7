/*
 * Brings sampling settings into their valid ranges and combines a texture's anisotropy with the
 * limits of the quality level.
 */
#include "engine/graphics/texture/GLTextureSettings.h"

#include <algorithm>

namespace vexil {

AnisotropyLimits AnisotropyLimits::Of(AnisotropicFilteringMode mode) {
    constexpr int kLeastForced = 9;
    if (mode == AnisotropicFilteringMode::kDisabled) return {};
    return {mode == AnisotropicFilteringMode::kForced ? kLeastForced : 1, kMost};
}

void GLTextureSettings::CheckConsistency() {
    m_FilterMode = std::clamp(m_FilterMode, FilterMode::kPoint, FilterMode::kTrilinear);
    m_WrapMode = std::clamp(m_WrapMode, TextureWrapMode::kRepeat, TextureWrapMode::kClamp);
}

// With forced limits of 9 to 16, a request for 2 becomes 9 and one for 20 becomes 16. Zero and
// point filtering bypass the limits.
int GLTextureSettings::GetEffectiveAnisotropy(AnisotropyLimits limits) const {
    if (m_Aniso == 0 || m_FilterMode == FilterMode::kPoint) return 1;
    return m_Aniso < limits.min ? limits.min : std::min(m_Aniso, limits.max);
}

}  // namespace vexil
