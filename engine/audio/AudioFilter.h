#pragma once

#include <memory>

#include "audio/core/mixing/DSP.h"
#include "engine/scene/Behaviour.h"

namespace vexil {

/// A component that owns one effect. The source or listener beside it puts that effect in the path of its sound;
/// while the filter is disabled the effect stays there, bypassed. A subclass's `Update` hands over its settings.
class AudioFilter : public Behaviour {
    VEXIL_ABSTRACT_CLASS(AudioFilter, Behaviour)

public:
    void AwakeAfterLoad(AwakeMode mode) override;

    /// Made on first use. Null if the sound engine cannot make it.
    Chime::DSP* GetDSP();
    void ReleaseDSP() { m_DSP.reset(); }

protected:
    explicit AudioFilter(CHIME_DSP_TYPE type) : m_DSPType(type) {}

    std::unique_ptr<Chime::DSP> m_DSP;

private:
    void AddToManager() override;
    void RemoveFromManager() override;

    CHIME_DSP_TYPE m_DSPType;
};

}  // namespace vexil
