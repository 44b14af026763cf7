#pragma once

#include <map>

#include "engine/object/PPtr.h"
#include "engine/physics/MovePath.h"

namespace vexil {

class Transform;

/// Moves the copies of lifts and ferries evenly from state to state. From under what stands on it, one that jumps there
/// would slide or rise away.
class PlatformGlides {
public:
    /// Whether others can stand on what is there, and do not move it: a collider of its own or a kinematic body.
    static bool IsPlatform(const Transform& transform);

    /// To be called with each new state. What is sent much farther than before jumps.
    void Add(Transform& transform, const Vector3f& localPosition, const Quaternionf& localRotation);
    /// Where its owner has it, if it is on its way there. That is what a server passes on.
    void FindGoal(const Transform& transform, Vector3f& localPosition, Quaternionf& localRotation) const;
    /// To be called in every frame.
    void Advance();

private:
    struct Glide {
        bool IsUnderWay() const { return isGoalNew || !position.HasArrived() || !rotation.HasArrived(); }
        void Advance(Transform& platform, double now);

        // Of several states that come in one frame, the last counts.
        Vector3f goalPosition;
        Quaternionf goalRotation;
        bool isGoalNew = false;
        double goalTime = 0;  ///< When it came,
        double arrival = 0;   ///< and when the platform will be there.

        MovePath<Vector3f> position;
        MovePath<Quaternionf> rotation;
    };

    std::map<PPtr<Transform>, Glide> m_Glides;
};

}  // namespace vexil
