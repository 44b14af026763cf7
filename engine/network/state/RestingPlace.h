#pragma once

#include <optional>

#include "base/math/Quaternion.h"

namespace vexil {

class Component;

/// Where the owner of a body has it at rest. He does not say so again, so what something else has moved here alone,
/// such as a hero who passes it closer than on his own screen, must find back by itself.
class RestingPlace {
public:
    /// The observed transform or body has just been told its state.
    void Note(Component& observed);
    void Forget() { m_Pose.reset(); }
    /// Nobody holds it there any longer.
    void LetGo(Component& observed);
    /// To be called some times a second. What has been elsewhere for a second goes back.
    void BringBack(Component& observed);

private:
    struct Pose {
        Vector3f position;
        Quaternionf rotation;
    };

    /// In the world.
    Pose GetGoal(const Component& observed) const;

    std::optional<Pose> m_Pose;  ///< As it is sent: of a transform in its parent's space, of a body in the world's.
    double m_ToldTime = 0;
    double m_LastTimeThere = 0;
    bool m_IsAsleep = false;  ///< Since it was told. It may be a crate that somebody carries, and must not fall here.
};

}  // namespace vexil
