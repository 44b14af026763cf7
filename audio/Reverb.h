#pragma once

#include <cstdint>
#include <memory>

#include "audio/core/mixing/Spatializer.h"
#include "base/containers/List.h"

/// The character of a room; see `SFXReverbDSP::Parameter`. The defaults are no room at all.
struct CHIME_REVERB_PROPERTIES {
    int32_t room = -10000;
    int32_t roomHF = -10000;
    float decayTime = 1;
    float decayHFRatio = 1;
    int32_t reflections = -2602;
    float reflectionsDelay = 0.007f;
    int32_t reverb = 200;
    float reverbDelay = 0.011f;
    float diffusion = 0;
    float density = 0;
    int32_t roomLF = 0;
    float hfReference = 5000;
    float lfReference = 250;
    float roomRolloffFactor = 0;
};

namespace Chime {

class DSP;

/// A room as a sphere in space. A listener hears all of it within the minimum distance, and none beyond the maximum.
class Reverb {
public:
    void setActive(bool active) { m_IsActive = active; }
    void setProperties(const CHIME_REVERB_PROPERTIES& properties) { m_Properties = properties; }
    void set3DAttributes(const CHIME_VECTOR& position, float minDistance, float maxDistance);

    const CHIME_REVERB_PROPERTIES& getProperties() const { return m_Properties; }
    /// From 0 to 1.
    float getWeight(const CHIME_VECTOR& listener) const;

    /// For the system's list.
    vexil::ListNode<Reverb> node{this};

private:
    CHIME_REVERB_PROPERTIES m_Properties;
    CHIME_VECTOR m_Position;
    float m_MinDistance = 0;
    float m_MaxDistance = 0;
    bool m_IsActive = true;
};

/// Sets an SFX reverb to the mean of the rooms around the listener, without any dry signal. Where their weights add up
/// to less than 1, it is that much quieter. False if the listener is in none.
bool blendReverbs(const vexil::List<Reverb>& reverbs, const CHIME_VECTOR& listener, DSP& effect);

}  // namespace Chime
