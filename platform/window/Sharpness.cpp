#include "platform/window/Sharpness.h"

#include <algorithm>

#include "base/text/Strings.h"
#include "platform/Device.h"

namespace vexil {
namespace {

/// Drawing that takes less than this share of its room leaves some for more pixels.
constexpr double kEasyLoad = 0.55;
/// How many pixels a smooth picture has for each of a sharp one.
constexpr int kSmoothingCost = 4;
/// Where scripts and physics leave less of the period than this, frames are late anyway, and drawing may take this
/// much.
constexpr double kLeastRoom = 0.25;
/// Loading a level makes a few frames late however small the picture is.
constexpr int kForgivenFrames = Sharpness::kFramesPerBatch / 3;
constexpr int kMostPatience = 64;

}  // namespace

std::optional<int> Sharpness::GetSetting() {
    const int setting = StringToInt(GetHostSetting("VEXIL_SHARPNESS"));
    return setting > 0 ? std::optional(std::min(setting, kHighest)) : std::nullopt;
}

int Sharpness::Choose(int fitting) {
    m_Fitting = std::clamp(fitting, 1, kHighest);
    const int sharpness = std::min(m_Fitting, m_Affordable);
    return m_Setting.value_or(m_IsSmooth ? 2 * sharpness : sharpness);
}

void Sharpness::NoteFrame(double drawing, double others) {
    const double load = drawing / std::max(1 - others, kLeastRoom);
    m_LateFrames += load > 1;
    const bool isSharp = m_Affordable >= m_Fitting;
    m_EasyFrames += load < (isSharp ? kEasyLoad / kSmoothingCost : kEasyLoad);
    if (++m_Frames < kFramesPerBatch) return;
    JudgeBatch();
    m_Frames = m_LateFrames = m_EasyFrames = 0;
}

void Sharpness::JudgeBatch() {
    const int current = std::min(m_Fitting, m_Affordable);
    m_EasyBatches = m_Frames - m_EasyFrames <= kForgivenFrames ? m_EasyBatches + 1 : 0;

    if (m_LateFrames > kForgivenFrames && (m_IsSmooth || current > 1)) {
        if (!m_IsSmooth) m_Affordable = current - 1;
        m_IsSmooth = false;
        m_Patience = std::min(2 * m_Patience, kMostPatience);
    } else if (m_EasyBatches >= m_Patience) {
        m_IsSmooth = current == m_Fitting;
        if (!m_IsSmooth) m_Affordable = current + 1;
        m_EasyBatches = 0;
    }
}

}  // namespace vexil
