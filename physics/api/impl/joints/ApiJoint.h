#pragma once

#include <memory>

#include "physics/api/impl/WriteLockGuard.h"
#include "physics/api/joints/PhJoint.h"
#include "physics/scene/joints/Joint.h"

namespace ph {

class ApiScene;

/// Locks and checks the calls that all kinds of joint share, and owns the core joint.
class ApiJoint : public virtual PhJoint, public PhAllocateable<> {
public:
    ApiJoint(const ApiJoint&) = delete;
    virtual ~ApiJoint() = default;

    /// Of a descriptor that is valid.
    static CoreJointDesc buildCoreDesc(const PhJointDesc& desc);

    const Joint& getCoreJoint() const { return *coreJoint; }

    /// Draws the limit planes.
    virtual void visualize(DebugGeometryBuffer& buffer) const;

    PhJointType getType() const final { return coreJoint->getType(); }
    PhScene& getScene() const final;
    std::array<PhActor*, 2> getActors() const final;
    PhJointState getState() const final { return coreJoint->getState(); }
    void setName(const char* newName) final;
    const char* getName() const final { return name; }

    void setGlobalAnchor(const PhVec3& point) final;
    void setGlobalAxis(const PhVec3& direction) final;
    PhVec3 getGlobalAnchor() const final { return coreJoint->getGlobalAnchorMidpoint(PoseView::kPublished); }
    PhVec3 getGlobalAxis() const final { return coreJoint->getWorldFrame(0, PoseView::kPublished).axis; }

    void setBreakable(float maxForce, float maxTorque) final;
    PhBreakLimits getBreakable() const final { return {common().maxForce, common().maxTorque}; }
    void setSolverExtrapolationFactor(float factor) final;
    float getSolverExtrapolationFactor() const final { return common().solverExtrapolationFactor; }
    void setUseAccelerationSpring(bool on) final;
    bool getUseAccelerationSpring() const final { return common().useAccelerationSpring; }

    void setLimitPoint(const PhVec3& point, bool pointIsOnActor1) final;
    bool getLimitPoint(PhVec3& point) const final;
    bool addLimitPlane(const PhVec3& normal, const PhVec3& pointInPlane, float restitution) final;
    void purgeLimitPlanes() final;
    void resetLimitPlaneIterator() final;
    bool hasMoreLimitPlanes() const final { return coreJoint->getLimitPlanes().hasMore(); }
    bool getNextLimitPlane(PhVec3& normal, float& d, float* restitution) final;

protected:
    static constexpr const char* kCannotManipulate = "Joint is broken. Broken joints can't be manipulated!";

    ApiJoint(ApiScene& owner, std::unique_ptr<Joint> core, const PhJointDesc& desc);

    WriteLockGuard lockForWriting(Operation operation) const;
    /// True, after a report, for a broken joint.
    bool refusesBroken(const char* classWord, Operation operation, const char* reason = kCannotManipulate) const;
    /// The same, also for a descriptor that is not valid or names actors of another scene.
    bool refusesDesc(const char* classWord, const PhJointDesc& desc) const;

    /// Takes the settings that the core joint does not keep, and wakes the actors.
    void initFromDesc(const PhJointDesc& desc);
    void saveCommonToDesc(PhJointDesc& desc) const;
    void wakeActors() const;

    const std::unique_ptr<Joint> coreJoint;

private:
    const CommonJointSettings& common() const { return coreJoint->getCommonSettings(); }

    ApiScene& scene;
    const char* name = nullptr;
};

}  // namespace ph
