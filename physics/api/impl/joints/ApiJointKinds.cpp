// What each kind adds to `ApiJointOf`: its own calls and its own drawing.

#include "physics/api/impl/joints/ApiJointKinds.h"

#include "physics/api/impl/joints/ApiJointOf.h"
#include "physics/api/joints/PhJointKinds.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/joints/JointDrawing.h"
#include "physics/scene/joints/kinds/D6Joint.h"
#include "physics/scene/joints/kinds/DistanceJoint.h"
#include "physics/scene/joints/kinds/FixedJoint.h"
#include "physics/scene/joints/kinds/PulleyJoint.h"
#include "physics/scene/joints/kinds/RevoluteJoint.h"
#include "physics/scene/joints/kinds/SlidingJoints.h"
#include "physics/scene/joints/kinds/SphericalJoint.h"

namespace ph {
namespace {

constexpr uint32_t kRopeColor = 0xF0F0F0;

// The size for anchors and axes; the cross and guide drawings below take 0 to mean that they are
// switched off.
float axisSize() {
    return sdkParameters.getDrawingSize(PhParameter::kVisualizeJointAxes);
}

// Ropes appear with either the axes or the frames switched on, so they have no parameter of their
// own.
bool drawsRopes() {
    return axisSize() != 0 || sdkParameters.isOn(PhParameter::kVisualizeJointFrames);
}

void drawAxisArrow(DebugGeometryBuffer& buffer, const ApiJoint& joint) {
    buffer.addArrow(joint.getGlobalAnchor(), joint.getGlobalAxis(), 1, axisSize(), kJointAxisColor);
}

void drawAnchorCross(DebugGeometryBuffer& buffer, const ApiJoint& joint) {
    if (axisSize() != 0) drawCross(buffer, joint.getGlobalAnchor(), axisSize());
}

// The count is a template parameter so that drawGuide<1> and drawGuide<0> are separate functions
// with the same signature as the other drawings, as DrawnApiJoint needs for its draw argument.
template <int kSizesBack>
void drawGuide(DebugGeometryBuffer& buffer, const ApiJoint& joint) {
    if (axisSize() != 0)
        drawCrossAndAxis(buffer, joint.getGlobalAnchor(), joint.getGlobalAxis(), axisSize(), kSizesBack);
}

void drawTether(DebugGeometryBuffer& buffer, const ApiJoint& joint) {
    // Each side's own anchor is used, not the midpoint that getGlobalAnchor gives, so the line
    // shows the actual gap between the two.
    const auto anchor = [&](int side) { return joint.getCoreJoint().getWorldAnchor(side, PoseView::kPublished); };
    if (drawsRopes()) buffer.addLine(anchor(0), anchor(1), kRopeColor);
}

/// A kind that is drawn by `draw`, after its limit planes.
template <class Interface, class Core, auto draw>
class DrawnApiJoint : public ApiJointOf<Interface, Core> {
public:
    using ApiJointOf<Interface, Core>::ApiJointOf;

    void visualize(DebugGeometryBuffer& buffer) const override {
        // The qualified name calls the shared drawing directly; an unqualified call would come
        // back to this override and recurse.
        ApiJoint::visualize(buffer);
        draw(buffer, *this);
    }
};

using ApiPrismaticJoint = DrawnApiJoint<PhPrismaticJoint, PrismaticJoint, drawAxisArrow>;
using ApiCylindricalJoint = DrawnApiJoint<PhCylindricalJoint, CylindricalJoint, drawAxisArrow>;
using ApiPointOnLineJoint = DrawnApiJoint<PhPointOnLineJoint, PointOnLineJoint, drawGuide<1>>;
using ApiPointInPlaneJoint = DrawnApiJoint<PhPointInPlaneJoint, PointInPlaneJoint, drawGuide<0>>;
using ApiDistanceJoint = DrawnApiJoint<PhDistanceJoint, DistanceJoint, drawTether>;
using ApiFixedJoint = ApiJointOf<PhFixedJoint, FixedJoint>;

// A hinge with limits, motor and spring. Its setters hold the scene's write lock while they pass a
// setting to change or switchOn, and those for limits, motor and spring also refuse a broken
// joint. Its getters read the stored settings without a lock.
class ApiRevoluteJoint final : public DrawnApiJoint<PhRevoluteJoint, RevoluteJoint, drawAxisArrow> {
public:
    using DrawnApiJoint::DrawnApiJoint;

    void setLimits(const PhJointLimitPairDesc& limits) override {
        const auto guard = lockForWriting("setLimits");
        // The reason is given here because the text differs from the default one of refusesBroken.
        if (!guard || refusesBroken("PhRevoluteJoint", "setLimits", "Joint is broken. Broken joints can't be saved!"))
            return;
        switchOn(PhRevoluteFlag::kLimit, &Settings::limit, limits);
    }

    void setMotor(const PhMotorDesc& motor) override {
        const auto guard = lockForWriting("setMotor");
        if (guard && !refusesBroken("RevoluteJoint", "setMotor"))
            switchOn(PhRevoluteFlag::kMotor, &Settings::motor, motor);
    }

    void setSpring(const PhSpringDesc& spring) override {
        const auto guard = lockForWriting("setSpring");
        if (!guard || refusesBroken("RevoluteJoint", "setSpring")) return;
        switchOn(PhRevoluteFlag::kSpring, &Settings::spring, spring);
    }

    // Unlike the setters above, this works on a broken joint as well. The actors are woken because
    // new flags can alter how the joint acts on bodies at rest.
    void setFlags(PhRevoluteFlags flags) override {
        if (const auto guard = lockForWriting("setFlags")) {
            change(&Settings::flags, flags);
            wakeActors();
        }
    }

    void setProjectionMode(PhProjectionMode mode) override {
        // Changes the setting alone: no broken test is made and the actors are left asleep.
        if (const auto guard = lockForWriting("setProjectionMode")) change(&Settings::projectionMode, mode);
    }

    PhJointLimitPairDesc getLimits() const override { return settings().limit; }
    PhMotorDesc getMotor() const override { return settings().motor; }
    PhSpringDesc getSpring() const override { return settings().spring; }
    PhRevoluteFlags getFlags() const override { return settings().flags; }
    PhProjectionMode getProjectionMode() const override { return settings().projectionMode; }
    float getAngle() const override { return core().getAngle(); }

    float getVelocity() const override {
        // A side without a body counts as not turning.
        const auto spinOf = [](const Body* body) { return body ? body->getAngularVelocity() : PhVec3(); };
        // The spin of body 0 relative to body 1, measured along the joint axis. If they turn about
        // that axis at 3 and 5, the result is -2; if side 1 has no body, it is 3.
        return dot(spinOf(core().getBodies()[0]) - spinOf(core().getBodies()[1]), getGlobalAxis());
    }

    void visualize(DebugGeometryBuffer& buffer) const override {
        DrawnApiJoint::visualize(buffer);
        // These are local copies, so the anchor can be moved further down without touching the
        // joint.
        std::array frames{core().getWorldFrame(0, PoseView::kPublished), core().getWorldFrame(1, PoseView::kPublished)};
        if (const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointFrames); size != 0) {
            drawJointFrames(buffer, frames, size);
            // Joins the tips of the two drawn axes. The line has no length when the frames agree,
            // and grows as the anchors part or the axes tilt away from each other.
            buffer.addLine(frames[0].anchor + frames[0].axis * size, frames[1].anchor + frames[1].axis * size,
                           kJointGapColor);
        }

        const auto& [low, high] = settings().limit;
        const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeJointLimits);
        // Limits that are equal or reversed enclose no arc and draw nothing. The limit flag is not
        // consulted, so a proper pair is drawn even while the limit is switched off.
        if (size == 0 || !(low.value < high.value)) return;
        // The arc is centred between the two anchors, while its directions still come from the
        // frame of side 0.
        frames[0].anchor = getGlobalAnchor();
        drawLimitArc(buffer, frames[0], size, low.value, high.value, getAngle());
        // The pointer is the normal of side 1, drawn from the centre of the arc, so its place on
        // the arc shows the current angle against the limits.
        buffer.addArrow(frames[0].anchor, frames[1].normal, 1, size, kJointPointerColor);
    }
};

// A ball joint, drawn as a cross without an axis. Its setters take the write lock and change one
// setting, with no test for a broken joint and no waking of the actors.
class ApiSphericalJoint final : public DrawnApiJoint<PhSphericalJoint, SphericalJoint, drawAnchorCross> {
public:
    using DrawnApiJoint::DrawnApiJoint;

    void setFlags(PhSphericalFlags flags) override {
        if (const auto guard = lockForWriting("setFlags")) change(&Settings::flags, flags);
    }

    void setProjectionMode(PhProjectionMode mode) override {
        if (const auto guard = lockForWriting("setProjectionMode")) change(&Settings::projectionMode, mode);
    }

    PhSphericalFlags getFlags() const override { return settings().flags; }
    PhProjectionMode getProjectionMode() const override { return settings().projectionMode; }
};

class ApiPulleyJoint final : public ApiJointOf<PhPulleyJoint, PulleyJoint> {
public:
    using ApiJointOf::ApiJointOf;

    void setMotor(const PhMotorDesc& motor) override {
        const auto guard = lockForWriting("setMotor");
        // The lock has to be tested first: if it was refused, the joint must not be looked at for
        // being broken either.
        if (guard && !refusesBroken("ApiPulleyJoint", "setMotor"))
            switchOn(PhPulleyFlag::kMotor, &Settings::motor, motor);
    }

    void setFlags(PhPulleyFlags flags) override {
        if (const auto guard = lockForWriting("setFlags")) {
            change(&Settings::flags, flags);
            wakeActors();
        }
    }

    PhMotorDesc getMotor() const override { return settings().motor; }
    PhPulleyFlags getFlags() const override { return settings().flags; }

    // Draws the limit planes, then one rope for each side from the actor's anchor to that side's
    // pulley. The pulley points go to the buffer untransformed, so they are world positions,
    // unlike the anchors, which are computed from the body poses.
    void visualize(DebugGeometryBuffer& buffer) const override {
        ApiJoint::visualize(buffer);
        if (!drawsRopes()) return;
        for (const int side : {0, 1}) {
            buffer.addLine(core().getWorldAnchor(side, PoseView::kPublished), settings().pulley[side], kRopeColor);
        }
    }
};

// A joint with a drive that can be aimed. The core takes position and orientation as one target,
// and linear and angular velocity as another pair, so each setter replaces one half and passes the
// other on from the settings.
class ApiD6Joint final : public DrawnApiJoint<PhD6Joint, D6Joint, drawAnchorCross> {
public:
    using DrawnApiJoint::DrawnApiJoint;

    void setDrivePosition(const PhVec3& position) override {
        // The orientation is read inside the lambda, which drive runs only once it has the lock.
        // Read any earlier, it could be stale and undo another thread's change.
        drive("setDrivePosition", [&] { core().setDriveTarget({settings().driveOrientation, position}); });
    }

    void setDriveOrientation(const PhQuat& orientation) override {
        drive("setDriveOrientation", [&] { core().setDriveTarget({orientation, settings().drivePosition}); });
    }

    void setDriveLinearVelocity(const PhVec3& velocity) override {
        // Linear velocity comes first and angular second; both are vectors, so the compiler would
        // not notice a swap.
        drive("setDriveLinearVelocity", [&] { core().setDriveVelocity(velocity, settings().driveAngularVelocity); });
    }

    void setDriveAngularVelocity(const PhVec3& velocity) override {
        drive("setDriveAngularVelocity", [&] { core().setDriveVelocity(settings().driveLinearVelocity, velocity); });
    }

private:
    // Runs the given change under the write lock and then wakes the actors, so that a sleeping
    // body follows its new target. If the lock is refused, the change is not run at all.
    template <class SetTarget>
    void drive(Operation operation, SetTarget setTarget) {
        if (const auto guard = lockForWriting(operation)) {
            setTarget();
            wakeActors();
        }
    }
};

}  // namespace

// Builds the wrapper that fits the descriptor's type. That type must agree with the descriptor's
// real class, because the cast to the kind's own descriptor is not checked.
std::unique_ptr<ApiJoint> makeApiJoint(ApiScene& scene, Scene& coreScene, const PhJointDesc& desc) {
    // The kind is passed as an empty type_identity value so that it can be deduced; naming a
    // lambda's template argument outright would need an explicit call of its operator().
    const auto make = [&]<class Kind>(std::type_identity<Kind>, uint32_t memoryTag, const char* classWord) {
        const auto& kindDesc = static_cast<const typename Kind::Desc&>(desc);
        return std::unique_ptr<ApiJoint>(new (PhMemoryTag{memoryTag}) Kind(scene, coreScene, kindDesc, classWord));
    };
    using enum PhJointType;
    using std::type_identity;
    // Each kind has its own memory tag and the class word that is handed to its constructor. With
    // no default label, a compiler can still warn when a new joint type is not handled.
    switch (desc.getType()) {
        case kPrismatic: return make(type_identity<ApiPrismaticJoint>(), 68, "PrismaticJoint");
        case kRevolute: return make(type_identity<ApiRevoluteJoint>(), 70, "PhRevoluteJoint");
        case kCylindrical: return make(type_identity<ApiCylindricalJoint>(), 71, "CylindricalJoint");
        case kSpherical: return make(type_identity<ApiSphericalJoint>(), 72, "PhSphericalJoint");
        case kPointOnLine: return make(type_identity<ApiPointOnLineJoint>(), 73, "PhPointOnLineJoint");
        case kPointInPlane: return make(type_identity<ApiPointInPlaneJoint>(), 74, "PhPointInPlaneJoint");
        case kFixed: return make(type_identity<ApiFixedJoint>(), 75, "PhFixedJoint");
        case kDistance: return make(type_identity<ApiDistanceJoint>(), 76, "DistanceJoint");
        case kPulley: return make(type_identity<ApiPulleyJoint>(), 77, "PhPulleyJoint");
        case kD6: return make(type_identity<ApiD6Joint>(), 78, "D6Joint");
    }
    // Reached only for a type value that has no case above, so callers must be ready for null.
    return nullptr;
}

}  // namespace ph
