#pragma once

#include <optional>

#include "base/math/Vector3.h"
#include "engine/audio/VelocityMeter.h"
#include "engine/scene/Behaviour.h"

namespace Chime {
class ChannelGroup;
}

namespace vexil {

/// When a component tells the sound engine where it is.
enum class AudioUpdatePass { kFixedStep = 1, kFrame = 2 };

/// What sources and listeners share: they move through the scene, and the filters beside them shape their sound.
/// The audio manager, not the update queues, calls their `Update` and `FixedUpdate`.
class AudioBehaviour : public Behaviour {
    VEXIL_ABSTRACT_CLASS(AudioBehaviour, Behaviour)

public:
    void Update() final { RunPass(AudioUpdatePass::kFrame); }
    void FixedUpdate() final { RunPass(AudioUpdatePass::kFixedStep); }

    /// In world space, as of the last 3D update.
    const Vector3f& GetLastPosition() const { return m_LastPosition; }

    /// The filters make new DSPs when they are next applied.
    void ReleaseFilterDSPs();

protected:
    /// Runs once in every fixed step for what physics moves, and once in every frame for everything else.
    virtual void UpdateInPass() = 0;

    /// Moves the DSPs of the game object's filters into `group`, in the order of the components.
    void MoveFiltersTo(Chime::ChannelGroup& group);

    Vector3f GetWorldPosition() const;
    /// Of unit length.
    Vector3f GetWorldDirection(const Vector3f& localDirection) const;
    /// Forgets how it moved while nobody followed it.
    void BeginFollowing();
    /// In units per second.
    Vector3f GetVelocity() const { return m_Motion.GetVelocity(); }

private:
    void RunPass(AudioUpdatePass pass);

    std::optional<AudioUpdatePass> m_UpdatePass;  ///< Decided at the first update, for good.
    Vector3f m_LastPosition;
    VelocityMeter m_Motion;
};

}  // namespace vexil
