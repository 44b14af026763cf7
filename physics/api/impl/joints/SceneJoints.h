#pragma once

#include "physics/api/impl/ObjectList.h"
#include "physics/scene/SceneStats.h"

namespace ph {

class ApiJoint;
class ApiScene;
class DebugGeometryBuffer;
class PhJoint;
class PhUserNotify;
class Scene;
struct PhJointDesc;

/// The joints of a public scene, whichever of its core scenes they are simulated in.
class SceneJoints {
public:
    explicit SceneJoints(ApiScene& owner);
    ~SceneJoints();

    /// Null, after a report, if the descriptor or its actors will not do.
    PhJoint* create(const PhJointDesc& desc);
    void release(PhJoint& joint);

    /// Of all that have not been released.
    const PeakCounter& getCount() const { return count; }

    void resetIterator() { remaining = joints.size(); }
    /// Skips the joints that have lost an actor.
    PhJoint* next();

    /// Tells the user of the joints that broke in a core scene, and releases those that are not wanted any more.
    void fireJointBreaks(Scene& coreScene, PhUserNotify* notify);
    bool isReportingBreak() const { return reportingBreak; }

    void visualize(DebugGeometryBuffer& buffer) const;

private:
    /// True, after a report, for a descriptor that makes no joint here.
    bool refusesDesc(const PhJointDesc& desc) const;

    ApiScene& scene;
    ObjectList<ApiJoint, PhJoint> joints;
    PeakCounter count;
    uint32_t remaining = 0;  ///< For the iterator.
    bool reportingBreak = false;
    PhJoint* reportedJoint = nullptr;  ///< Null again if the callback releases it.
};

}  // namespace ph
