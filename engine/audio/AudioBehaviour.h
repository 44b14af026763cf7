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
    /// Before frames show bodies between two steps.
    void AfterFixedSteps();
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
    /// Its moves until the next update are no motion.
    void ResetVelocity();
    /// As of the last update, in units per second.
    Vector3f GetVelocity() const { return m_StepMotion.velocity + m_FrameMotion.velocity; }

private:
    /// Its motion by one of the two clocks.
    struct Motion {
        double time = 0;  ///< When it was last measured.
        Vector3f velocity{};
    };

    void Measure(Motion& motion, double time);
    /// Whether frames show it between two steps, and so by their own clock.
    bool IsInterpolated() const;

    Vector3f m_LastPosition;
    Motion m_StepMotion;   ///< By physics, and by scripts and clips in the fixed steps.
    Motion m_FrameMotion;  ///< By all else.
};

}  // namespace vexil
