#pragma once

#include "base/math/Vector3.h"
#include "engine/scene/Behaviour.h"

namespace Chime {
class ChannelGroup;
}

namespace vexil {

/// What sources and listeners share: they move through the scene, and the filters beside them shape their sound.
/// The audio manager, not the update queues, calls their `Update`.
class AudioBehaviour : public Behaviour {
    VEXIL_ABSTRACT_CLASS(AudioBehaviour, Behaviour)

public:
    void Update() final;

    Vector3f GetWorldPosition() const;

    /// The filters make new DSPs when they are next applied.
    void ReleaseFilterDSPs();

protected:
    /// Tells the sound engine where it is and how fast it moves.
    virtual void UpdateInSpace() = 0;

    /// Moves the DSPs of the game object's filters into `group`, in the order of the components.
    void MoveFiltersTo(Chime::ChannelGroup& group);

    /// Of unit length.
    Vector3f GetWorldDirection(const Vector3f& localDirection) const;
    /// What it does until the next update is no motion.
    void ResetVelocity();
    /// As of the last update, in units per second.
    const Vector3f& GetVelocity() const { return m_Velocity; }

private:
    double GetMotionTime() const;

    Vector3f m_Velocity;
    Vector3f m_LastPosition;
    double m_LastTime = 0;
};

}  // namespace vexil
