#pragma once

#include <optional>
#include <utility>

#include "physics/scene/joints/JointInteraction.h"
#include "physics/scene/joints/JointSettings.h"
#include "physics/scene/joints/LimitPlanes.h"

namespace ph {

class DebugGeometryBuffer;

/// What joints of all kinds are made from.
struct CoreJointDesc : CommonJointSettings {
    BodyPair bodies{};  ///< Different, and of one scene.
    /// Each in its actor's frame: the position is the anchor, the x axis the joint's normal and the z axis its axis.
    std::array<PhPose, 2> localFrames{};
};

/// A joint's frame on one side, in the world.
struct JointFrame {
    PhVec3 anchor;
    PhVec3 normal;
    PhVec3 binormal;  ///< normal x axis: where the normal of side 1 goes as the joint's angle grows.
    PhVec3 axis;
};

/// Ties two bodies together, or one to the world. A kind says how by setting up to one low-level D6 joint and a few
/// rows; these exist only while the joint is awake, and any change simply drops them. It must go before its scene.
class Joint : public PhAllocateable<> {
public:
    Joint(const Joint&) = delete;
    virtual ~Joint();

    virtual PhJointType getType() const = 0;
    Scene& getScene() const { return scene; }
    PhJoint* getPhJoint() const { return owner; }
    void setPhJoint(PhJoint* joint) { owner = joint; }

    /// Both are null once either was released.
    const BodyPair& getBodies() const { return bodies; }
    Body* getOtherBody(const Body& body) const { return bodies[bodies[0] == &body ? 1 : 0]; }
    bool isInScene() const { return interaction.has_value(); }

    PhJointState getState() const { return state; }
    bool isBroken() const { return state == PhJointState::kBroken; }
    /// Whether it is whole, and has a body that it can move.
    bool isEffective() const;

    const PhPose& getLocalFrame(int side) const { return localFrames[side]; }
    void setLocalFrame(int side, const PhPose& frame);
    void setLocalAnchor(int side, const PhVec3& anchor) { setLocalFrame(side, {localFrames[side].q, anchor}); }
    void setLocalOrientation(int side, const PhQuat& q) { setLocalFrame(side, {q, localFrames[side].p}); }

    JointFrame getWorldFrame(int side, PoseView view = PoseView::kStep) const;
    PhVec3 getWorldAnchor(int side, PoseView view = PoseView::kStep) const;
    PhVec3 getGlobalAnchorMidpoint(PoseView view = PoseView::kStep) const;

    const CommonJointSettings& getCommonSettings() const { return common; }
    void setBreakable(float maxForce, float maxTorque);
    void setSolverExtrapolationFactor(float factor);
    void setUseAccelerationSpring(bool on);
    PhProjectionMode getProjectionMode() const { return projectionMode; }

    LimitPlanes& getLimitPlanes() { return limitPlanes; }
    const LimitPlanes& getLimitPlanes() const { return limitPlanes; }

    // For the scene.

    /// Before the solver: brings the low-level constraints up to date.
    void updateLowLevel();
    void releaseLowLevel();

    bool isBreakable() const { return common.maxForce < kMaxFloat || common.maxTorque < kMaxFloat; }
    /// After the solver: breaks the joint if it was overloaded, and tells whether it did.
    bool checkBreak();
    float getBreakingImpulse() const { return breakingImpulse; }

    /// Whether a motor turns its bodies, and does not only brake.
    virtual bool isDriving() const { return false; }

    /// Moves one of its two bodies until the joint is no further out than its projection settings allow.
    virtual void project(Body&) const {}
    virtual void visualize(DebugGeometryBuffer&) const {}

    /// Breaks the joint without a report and lets go of its bodies.
    void detach();

protected:
    static constexpr size_t kMaxRows = 7;

    Joint(Scene& owningScene, const CoreJointDesc& desc);

    /// Giving a joint other bodies breaks it.
    void loadCommon(const CoreJointDesc& desc);
    void setProjectionMode(PhProjectionMode mode);

    /// Called at every substep: creates the constraints that are missing, and updates those that follow the poses.
    virtual void createLowLevel() = 0;
    virtual bool obeysLimitPlanes() const { return true; }

    /// The frame of a side as a D6 joint wants it: in the mass frame, with the joint's axis as x and its normal as y.
    PhPose getD6Frame(int side) const;
    /// Adds what all kinds share to the description.
    void createD6(DynD6JointDesc& desc);
    DynHandle getD6() const { return d6Handle; }

    void setRow(size_t index, const JointRowDesc& desc) { rows[index].set(scene, bodies, desc); }
    void setRow(size_t index, const BodyPair& sides, const JointRowDesc& desc) { rows[index].set(scene, sides, desc); }
    void releaseRow(size_t index) { rows[index].release(); }

    /// A row that brings two points, one on each side, level with each other along a direction.
    void holdPoints(size_t index, const std::array<PhVec3, 2>& points, const PhVec3& direction);
    /// Three rows that bring the orientation of side 1, seen from side 0, to `rest`. `maxError` is in radians.
    void holdOrientation(size_t firstIndex, const PhQuat& rest, float maxError = kMaxFloat);

private:
    friend class JointSet;

    void enterScene();
    void leaveScene();
    /// Lets the scene know that the joint has begun or ceased to tie its bodies as it did.
    void announceChange();
    /// False, if the centre of mass of a side has moved since the last call.
    bool ensureFramesCurrent();
    std::optional<float> findOverload() const;

    // The members that every substep reads come first.
    BodyPair bodies;
    std::array<uint32_t, 2> massPoseStamps{};
    DynHandle d6Handle = kDynNoHandle;
    PhJointState state = PhJointState::kUnbound;
    PhProjectionMode projectionMode = PhProjectionMode::kNone;
    CommonJointSettings common;
    LimitPlanes limitPlanes{bodies};
    std::optional<JointInteraction> interaction;

    Scene& scene;
    PhJoint* owner = nullptr;
    std::array<PhPose, 2> localFrames;
    std::array<JointRow, kMaxRows> rows;
    float breakingImpulse = 0;
    bool awaitsReport = false;
};

/// A kind of joint and its settings.
template <PhJointType kJointType, class KindSettings = NoJointSettings>
class JointKind : public Joint {
public:
    using Settings = KindSettings;
    static constexpr PhJointType kType = kJointType;

    JointKind(Scene& owningScene, const CoreJointDesc& desc) : Joint(owningScene, desc) {}

    PhJointType getType() const final { return kType; }

    void loadFromDesc(const CoreJointDesc& desc, const Settings& value) {
        loadCommon(desc);
        setSettings(value);
        onLoaded();
    }

    const Settings& getSettings() const { return settings; }

    void setSettings(const Settings& value) {
        const Settings former = std::exchange(settings, value);
        if constexpr (requires { value.projectionMode; }) setProjectionMode(value.projectionMode);
        releaseChanged(former);
    }

protected:
    virtual void onLoaded() {}
    /// Drops the low-level constraints that new settings have made stale.
    virtual void releaseChanged(const Settings& /*former*/) { releaseLowLevel(); }

    Settings settings{};
};

}  // namespace ph
