#pragma once

#include <algorithm>

#include "audio/core/mixing/DSP.h"
#include "audio/effects/FilterTuning.h"

namespace Chime {

/// What the resonant filters have in common: a cutoff and a resonance, which glide to their new values.
class CutoffFilter : public Effect {
public:
    enum Parameter { kCutoff, kResonance };

    explicit CutoffFilter(const MixFormat& format)
        : m_Rate(static_cast<float>(format.rate)), m_MaxCutoff(m_Rate / 2 - 10) {}

    void setParameter(int index, float value) final {
        if (index == kCutoff) m_Target.cutoff = std::min(value, m_MaxCutoff);
        if (index == kResonance) m_Target.resonance = value;
    }

    float getParameter(int index) const final { return index == kCutoff ? m_Target.cutoff : m_Target.resonance; }

    void settle() final {
        m_Current = m_Target;
        tune();
    }

    bool isGliding() const { return m_Current != m_Target; }

protected:
    /// Fits the filter to `m_Current`.
    virtual void tune() = 0;

    void glide() {
        m_Current.glideTowards(m_Target);
        tune();
    }

    float m_Rate;
    float m_MaxCutoff;  ///< From here on a filter lets everything through, or nothing.
    FilterTuning m_Current;

private:
    FilterTuning m_Target;
};

}  // namespace Chime
