#pragma once

#include <map>
#include <utility>

#include "engine/object/PPtr.h"
#include "engine/physics/MovePath.h"

namespace vexil {

class Animation;
class Transform;

/// Moves the copies of lifts and ferries evenly from state to state. From under what stands on it, one that jumps there
/// would slide or rise away.
class PlatformGlides {
public:
    /// Whether others can stand on what is there, and do not move it: a kinematic body, or colliders without a body.
    /// That also holds for a hero who has none while he carries a ball. Once he has thrown it, he glides on until he
    /// stands, or he would leap.
    bool Includes(const Transform& transform) const;

    /// To be called with each new state, and when its owner sent it. What is sent much farther than before jumps.
    void Add(Transform& transform, const Vector3f& localPosition, const Quaternionf& localRotation, double sent);
    /// To be called with each new state of the clips that move it, once they are where they were when it was sent.
    void Add(Animation& animation, double sent);
    /// To be called in every frame, after its states have come.
    void AdvanceClips();
    /// To be called in every frame, after its scripts and clips, and before characters ride along.
    void Advance();
    /// To be called in every fixed step, after its scripts and clips: where these move a copy on this screen, too, they
    /// would throw off its load.
    void HoldInStep();
    /// To be called with the first state. Whoever joins late finds its load in place, too, and it must not lift that.
    void Finish(Transform& transform);
    /// To be called when it becomes this player's own, who may put it elsewhere at once.
    void Stop(const Transform* transform);
    /// Where it will be in the world once it and all that carries it have arrived.
    std::pair<Vector3f, Quaternionf> FindGoal(const Transform& transform) const;

private:
    struct Glide {
        /// Its way is one within its parent, and ends when it is given another one or is left to physics.
        bool IsWayOf(const Transform& platform) const;

        PPtr<Transform> parent;
        double sent = 0;     ///< When its owner had it where it is going,
        double arrival = 0;  ///< and when it will be there.
        MovePath<Vector3f> position;
        MovePath<Quaternionf> rotation;
        Vector3f way;               ///< From the state before to the last one.
        bool isSwung = false;       ///< As a bat is: fast enough to miss the ball between two frames.
        Quaternionf shownRotation;  ///< As of the last frame.
    };

    static void Show(Transform& platform, Glide& glide, double now);
    static void Turn(Transform& platform, Glide& glide);

    /// Of the states of an animation, in seconds.
    struct Delay {
        double least;   ///< As of late.
        double excess;  ///< Of the one that came in this frame.
    };

    std::map<PPtr<Transform>, Glide> m_Glides;
    std::map<PPtr<Animation>, Delay> m_Delays;
};

}  // namespace vexil
