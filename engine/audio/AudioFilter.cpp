/*
 * Makes a filter's effect on first use, then switches only its bypass as the component is enabled
 * or disabled.
 */
#include "engine/audio/AudioFilter.h"

#include "audio/System.h"
#include "engine/audio/AudioManager.h"

namespace vexil {

void AudioFilter::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    Update();
}

Chime::DSP* AudioFilter::GetDSP() {
    if (!m_DSP && GetAudioManager().GetSystem().createDSPByType(m_DSPType, m_DSP) == Chime::kOk) {
        // A filter made while disabled must start out unheard.
        m_DSP->setBypass(!GetEnabled());
        // Settings changed before now had no effect to go to.
        Update();
    }
    return m_DSP.get();
}

void AudioFilter::AddToManager() {
    if (!GetDSP()) return;
    Update();
    m_DSP->setBypass(false);
}

void AudioFilter::RemoveFromManager() {
    if (m_DSP) m_DSP->setBypass(true);
}

}  // namespace vexil
