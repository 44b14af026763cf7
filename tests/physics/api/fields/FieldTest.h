/*
 * Gives the field tests a fixture whose scene leaves bodies undisturbed by gravity or ground, so
 * that a change of velocity can be put down to a field. A field is built from a linear law and one
 * shape, which goes into its include group, and further groups are attached afterwards. Its effect
 * is then read either straight at a point or from how a body's velocity changes over a step.
 */
#pragma once

#include "physics/api/fields/PhForceField.h"
#include "tests/physics/api/PhysicsTest.h"

namespace ph::test {

template <class Desc>
Desc placedAt(const PhVec3& position, Desc desc) {
    desc.pose.t = position;
    return desc;
}

/// A scene without gravity or ground.
class FieldTest : public PhysicsTest {
protected:
    FieldTest() { scene = sdk.createScene(describeSpace()); }

    SceneDescriptor describeSpace() {
        SceneDescriptor desc = describeScene();
        desc.gravity = {};
        desc.groundPlane = false;
        return desc;
    }

    PhForceField& addField(const PhForceFieldLinearKernelDesc& law,
                           const PhForceFieldShapeDesc& shape = PhSphereForceFieldShapeDesc(50),
                           PhForceFieldDesc desc = {}) {
        desc.kernel = scene->createForceFieldLinearKernel(law);
        // Replaces whatever shapes desc brought along.
        desc.includeGroupShapes = {&shape};
        return *scene->createForceField(desc);
    }

    PhForceFieldShapeGroup& addGroup(PhForceField& field, const PhForceFieldShapeDesc& shape,
                                     PhForceFieldShapeGroupFlags flags = {}) {
        PhForceFieldShapeGroup& group = *scene->createForceFieldShapeGroup({.flags = flags, .shapes = {&shape}});
        field.addShapeGroup(group);
        return group;
    }

    static PhForceFieldLinearKernel& kernelOf(const PhForceField& field) {
        return static_cast<PhForceFieldLinearKernel&>(*field.getForceFieldKernel());
    }

    static PhVec3 sample(PhForceField& field, const PhVec3& position, const PhVec3& velocity = {}) {
        // Starts as NAN so that an answer samplePoints failed to write cannot pass for zero force.
        PhVec3 force(NAN);
        field.samplePoints({&position, 1}, {&velocity, 1}, {&force, 1});
        return force;
    }

    /// Over one step, once the fields have had time to notice whatever changed.
    PhVec3 accelerationOf(const PhActor& body) {
        run(2);
        const PhVec3 before = body.getLinearVelocity();
        run(1);
        return (body.getLinearVelocity() - before) / kDt;
    }
};

}  // namespace ph::test
