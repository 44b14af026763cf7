#pragma once

#include <memory>

#include "audio/Reverb.h"
#include "engine/scene/Behaviour.h"

namespace vexil {

/// Gives 3D sounds the echo of a room while the listener is near its game object.
class AudioReverbZone final : public Behaviour {
    VEXIL_CLASS(AudioReverbZone, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    /// Presets count from 0, which is no room at all. From this number on, the zone's own properties apply.
    static constexpr int32_t kUserPreset = 27;

    AudioReverbZone() { ApplyPreset(); }

    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    /// Moves the room with the game object. The audio manager calls it.
    void Update() override;

    const CHIME_REVERB_PROPERTIES& GetReverbProperties() const { return m_Properties; }
    void SetReverbPreset(int32_t preset);
    /// Makes it a user zone.
    void SetReverbProperties(const CHIME_REVERB_PROPERTIES& properties);

    // For the audio manager, around a restart.
    void CreateReverb();
    void ReleaseReverb() { m_Reverb.reset(); }

private:
    void AddToManager() override;
    void RemoveFromManager() override;
    void ApplyPreset();
    void UpdateReverb();

    float m_MinDistance = 10;  ///< Within this the room is heard in full.
    float m_MaxDistance = 15;
    int32_t m_ReverbPreset = 1;
    CHIME_REVERB_PROPERTIES m_Properties;

    std::unique_ptr<Chime::Reverb> m_Reverb;
    ListNode<AudioReverbZone> m_Node{this};
};

}  // namespace vexil
