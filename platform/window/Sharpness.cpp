#include "platform/window/Sharpness.h"

#include <algorithm>

#include "base/text/Strings.h"
#include "platform/Device.h"

namespace vexil {
namespace {

/// A frame that takes less than this share of its period leaves room for more pixels.
constexpr double kEasyLoad = 0.55;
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
    return m_Setting.value_or(std::min(m_Fitting, m_Affordable));
}

void Sharpness::NoteFrame(double load) {
    m_LateFrames += load > 1;
    m_EasyFrames += load < kEasyLoad;
    if (++m_Frames < kFramesPerBatch) return;
    JudgeBatch();
    m_Frames = m_LateFrames = m_EasyFrames = 0;
}

void Sharpness::JudgeBatch() {
    const int current = std::min(m_Fitting, m_Affordable);
    m_EasyBatches = m_Frames - m_EasyFrames <= kForgivenFrames ? m_EasyBatches + 1 : 0;

    if (m_LateFrames > kForgivenFrames && current > 1) {
        m_Affordable = current - 1;
        m_Patience = std::min(2 * m_Patience, kMostPatience);
    } else if (m_EasyBatches >= m_Patience && current < m_Fitting) {
        m_Affordable = current + 1;
        m_EasyBatches = 0;
    }
}

}  // namespace vexil
