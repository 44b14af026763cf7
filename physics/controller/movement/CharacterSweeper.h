#pragma once

#include <span>

#include "physics/controller/movement/TouchedGeometry.h"

namespace ph {

struct WalkingRules {
    float slopeLimit;
    float skinWidth;
    float stepOffset;
};

/// Carries out one move by collide and slide. First the character makes way for obstacles that have moved into it. Then
/// the volume is lifted by the step offset, moved sideways and let down again, which takes it over low obstacles. If
/// that leads onto ground that is too steep, short strides are tried; and the rest is made without the lift, and with
/// every steep slope as a wall.
class CharacterSweeper {
public:
    CharacterSweeper(Surroundings& world, TouchedGeometry& geometry, const WalkingRules& rules,
                     const SweptVolume& volume, float minDistance)
        : world(world),
          geometry(geometry),
          rules{std::max(rules.slopeLimit - kNormalRounding, 0.0f), std::max(rules.skinWidth, getLeastSkin(volume)),
                rules.stepOffset},
          volume(volume),
          minDistance(minDistance) {}

    /// By so much the upward part of a slope's normal may be off. A slope of exactly the limit can be walked up.
    static constexpr float kNormalRounding = 1e-4f;

    /// With less than this, a character that keeps pressing under a slope gets through it, or through the floor.
    static float getLeastSkin(const SweptVolume& volume) {
        return (volume.isBox() ? 20 : 10) * TouchedGeometry::getInset(volume);
    }

    /// `wasPlaced` is for the first move from where it was put, maybe a little into the ground.
    ControllerCollisionFlags move(const PhVec3& displacement, bool wasPlaced);
    /// After the move: takes on another size, and steps back from obstacles that are too near for it. False without
    /// room. If it need not fit, it ends in the middle of a place that is too narrow.
    bool resizeTo(const SweptVolume& wanted, bool mustFit = true);
    const PhVec3d& getPosition() const { return volume.position; }
    /// The part of the move that made way for obstacles that had moved or risen.
    const PhVec3& getYielded() const { return yielded; }

private:
    using Slot = TouchedGeometry::Slot;
    using Obstacles = TouchedGeometry::Obstacles;

    /// One stretch of a move: along a vector, and from each contact on along the surface that was met.
    struct Pass {
        PhVec3 motion;
        Slot slot;
        uint32_t maxIterations = 1;
        bool notifyHits = false;
        bool slidesOffControllers = false;
        Obstacles obstacles = Obstacles::kAll;
        std::span<const PhShape* const> passed{};  ///< They do not stop it.
        bool squeezes = false;                     ///< Goes nearer to a contact than its skin.
        float lift = 0;                            ///< So far it was lifted before, to get over steps.
        bool climbsSteepSlopes = true;  ///< Otherwise they are walls, and so is the top of a rail that it brushes.
        bool fullSlide = false;  ///< A slide keeps the whole remaining length, not only its share along the surface.
    };

    struct Room {
        PhVec3 shift;       ///< To where nothing that the volume can feel from here is too near.
        float lacking = 0;  ///< How deep the grown volume would be in something if it stayed here.
    };

    struct PassResult {
        bool swept = false;  ///< False when the motion was too short to try.
        bool collided = false;
        std::optional<PhVec3> shapeNormal;  ///< Of the last contact that was not with a controller.
        float othersHeight = 0;             ///< Of the controller that it met last.
    };

    /// One way to make a move: up, sideways and down.
    struct Stride {
        PhVec3d start;
        PhVec3 side;
        float fall;
        bool climbsSteepSlopes;
        bool climbsStairs;  ///< A capsule that is lifted over steps. A box does not take their edges for slopes.
        float step;         ///< By so much it is lifted meanwhile.
    };

    /// The surface on whose rim a capsule comes down, if it could walk there. That of a tread is below its foot.
    enum class Rim { kNone, kOfTread, kOfRail };

    struct Descent {
        PhVec3d start;
        bool collided = false;
        bool isSteep = false;  ///< It ends on a slope that is too steep, and not on the edge of a stair.
        PhVec3 normal{};       ///< Of that slope or edge.
        Rim rim = Rim::kNone;
        bool isOnShoulder = false;  ///< Of somebody else, where the lift would take it higher with each move.
    };

    struct Landing {
        SweptContact contact;
        SweepPath path;
    };

    // CharacterSweeperRoom.cpp has these.
    /// Makes way for moving obstacles, takes the way into them out of `displacement`, and tells where they press.
    ControllerCollisionFlags makeWay(PhVec3& displacement);
    PhVec3 findPush(const SweptContact& contact, float approach) const;
    PhVec3 findWayAside(std::span<const PhVec3> pushes) const;
    void stepOut();
    /// Steps aside from other characters that it overlaps, and takes the way farther into them out of `displacement`.
    void partFromOthers(PhVec3& displacement);
    float riseWithGround();
    Room findRoom(const SweptVolume& wanted, bool mustFit);
    PhVec3 getOutOf(const PhVec3& normal, float depth) const;
    float getGap(const PhVec3& normal) const;
    bool isGround(const PhVec3& normal) const;

    /// Nothing where it comes down on steep ground. Only the second try makes do with that.
    std::optional<ControllerCollisionFlags> runPasses(const PhVec3& displacement);
    /// Takes from a capsule's long move the part that is possible in short strides.
    ControllerCollisionFlags goInShortStrides(PhVec3& displacement);
    // The three passes. An obstacle in the way of the lift shortens it, or has it left out.
    bool goUp(Stride& stride, float rise);
    bool goSideways(Stride& stride);
    Descent goDown(const Stride& stride);
    PassResult sweepSideways(const Stride& stride, bool notifyHits);
    /// Lifted, a capsule leans over the top of a low side wall. If it came down there, it would stop on stairs.
    bool comesDownBesideRail(const Stride& stride, const Descent& onRail);
    Rim findRimBelow(float fall);
    bool findsFootingAhead(const PhVec3& stepAhead, float step);
    void slideDown(float fall);
    PassResult sweepPass(const Pass& pass, float shortestMotion);
    PassResult sweepPass(const Pass& pass) { return sweepPass(pass, minDistance); }
    void prefetch(const PhBounds3& offsets);

    PhVec3 upBy(float height) const { return PhVec3::unitAxis(volume.upAxis) * height; }
    PhVec3 level(const PhVec3& v) const { return v - upBy(v[volume.upAxis]); }

    Surroundings& world;
    TouchedGeometry& geometry;
    const WalkingRules rules;
    SweptVolume volume;
    PhVec3 yielded;
    const float minDistance;
    bool notifiesHits = true;       ///< Only in the very first try.
    bool secondTry = false;         ///< For what the strides have left: without the lift, and steep slopes are walls.
    std::optional<Landing> ground;  ///< On which a later try came down.
};

}  // namespace ph
