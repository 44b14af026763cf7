/*
 * Finds where the CCD skeletons of moving shapes first hit another skeleton or a mesh, and cuts
 * the bodies' motion there. A motion is tested as two phases, translation and rotation, in the
 * order that the first shape's `SweptMotion` gives. A `Sweep` is one shape in one phase; impacts
 * are written back through it to the `SweptMotion`, which the next phase then reads. The tests
 * share the `moving` and `fixed` skeletons, the collider and the drawing, and overwrite the
 * skeletons each time, so one context must not run two tests at once.
 */
#include "physics/scene/ccd/CCDContext.h"

#include "physics/collision/ccd/LinearImpact.h"
#include "physics/collision/ccd/MeshSkeleton.h"
#include "physics/collision/ccd/RotationalImpact.h"
#include "physics/geo/SweptBox.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/ccd/SkeletonDrawing.h"
#include "physics/scene/meshes/CookedMeshShape.h"

namespace ph {
namespace {

using enum CCDPhase;

float epsilon() {
    return sdkParameters[PhParameter::kContinuousCollisionEpsilon];
}

/// As a share of the gap, or in radians.
float leastMotion(CCDPhase phase) {
    return phase == kRotation ? 1e-4f : 0.01f * epsilon();
}

bool drawsTests() {
    return sdkParameters.getDrawingSize(PhParameter::kVisualizeCCDTests) != 0;
}

// Only for shapes of a body that has a `SweptMotion`: static actors have no body, and a body
// without skeletons returns null here.
SweptMotion& motionOf(const Shape& shape) {
    return *shape.getBody()->getSweptMotion();
}

std::array<CCDPhase, 2> phasesOf(const SweptMotion& motion) {
    return motion.comesFirst(kRotation) ? std::array{kRotation, kTranslation} : std::array{kTranslation, kRotation};
}

}  // namespace

class CCDContext::Sweep {
public:
    // The start pose is copied, whereas the motion is read from the body at each call. A sweep is
    // therefore made anew for each phase.
    Sweep(const Shape& sweptShape, CCDPhase sweptPhase, float phaseScale)
        : shape(&sweptShape), phase(sweptPhase), scale(phaseScale), start(motionOf(sweptShape).getStartPose(phase)) {}

    const PhVec3& getOrigin() const { return start.p; }
    PhVec3 getMotion() const { return motionOf(*shape).getMotion(phase) * scale; }
    bool isFast() const { return motionOf(*shape).isFast(phase); }
    bool isRotation() const { return phase == kRotation; }
    bool isFirst() const { return motionOf(*shape).comesFirst(phase); }

    // These three give the shape at the start of the phase, around its own centre of mass unless they take an origin.

    PhBox computeShapeBox() const {
        return PhBox::fromBounds(shape->computeLocalBounds()).transformed(getShapePose(getOrigin()));
    }

    void transformSkeleton(CCDPosedSkeleton& skeleton, const PhVec3& origin) const {
        skeleton.reset(epsilon());
        skeleton.appendPosed(*shape->getCCDSkeleton(), getShapePose(origin));
    }

    void emitSkeletonFrontFaces(CCDPosedSkeleton& skeleton, const PhVec3& motion) const {
        skeleton.reset(epsilon());
        skeleton.appendSwept(*shape->getCCDSkeleton(), getShapePose(getOrigin()), motion);
    }

    /// Returns whether the body was moved back.
    bool stopAt(const CCDImpact& impact) const {
        // The impact is a fraction of the scaled motion, while the clamp takes a fraction of the
        // whole phase. With a scale of 0.5, an impact at 0.4 stops the body at 0.2.
        return motionOf(*shape).clampToImpactTime(phase, impact.fraction * scale);
    }

    // Does nothing in the second phase. The sign turns the normal round for the other body of a
    // pair.
    void pushOut(const CCDImpact& impact, float normalSign) const {
        if (isFirst()) motionOf(*shape).pushOutStuckBody(impact.fraction * scale, impact.normal * normalSign);
    }

private:
    // The start pose is that of the centre of mass, so the shape is first expressed in the mass
    // frame. Without rotations, a mass centre at x = 1 and a shape at x = 3 give 2, which is also
    // the result when `origin` is the start position.
    PhMat34 getShapePose(const PhVec3& origin) const {
        const PhPose inMassFrame = shape->getBody()->getMassLocalPose().inverseTimes(shape->getLocalPose());
        return (PhPose{start.q, start.p - origin} * inMassFrame).toMatrix();
    }

    const Shape* shape;
    CCDPhase phase;
    float scale;
    PhPose start;
};

// Asks for the edge list ahead of the tests and drops the result; `queryMeshTriangles` needs the
// same list.
void CCDContext::prepareShape(const Shape& shape) {
    if (shape.getType() == PhShapeType::kTriangleMesh || shape.getType() == PhShapeType::kConvex)
        static_cast<const CookedMeshShape&>(shape).getEdgeList();
}

void CCDContext::testSkeletonPair(const Shape& a, const Shape& b) {
    for (const CCDPhase phase : phasesOf(motionOf(a))) {
        // The pair is followed for as long as either body still moves: scales of 0.3 and 1 give 1.
        const float scale = std::max(motionOf(a).getPhaseScale(phase), motionOf(b).getPhaseScale(phase));
        // After an impact, or when both bodies were already cut short in this phase, the later
        // phase is not tested.
        if (testPhase({a, phase, scale}, {b, phase, scale}) || scale < 1) return;
    }
}

void CCDContext::testSkeletonMesh(const Shape& shape, const CookedMeshShape& mesh) {
    for (const CCDPhase phase : phasesOf(motionOf(shape))) {
        const float scale = motionOf(shape).getPhaseScale(phase);
        if (testPhase({shape, phase, scale}, mesh) || scale < 1) return;
    }
}

bool CCDContext::testPhase(const Sweep& other, const Sweep& mover) {
    // Makes the mover the one with the larger motion. The comparison is strict, so equal motions
    // do not swap and the call recurses at most once.
    if (other.getMotion().lengthSquared() > mover.getMotion().lengthSquared()) return testPhase(mover, other);
    if (!mover.isFast() && !other.isFast()) return false;
    const auto impact = mover.isRotation() ? rotationalSkeletonPair(mover, other) : linearSkeletonPair(mover, other);
    if (!impact) return false;

    const bool stoppedMover = mover.stopAt(*impact);
    // `other.stopAt` stands first because a short circuit would otherwise leave the other body
    // unclamped whenever the mover had been stopped.
    if (other.stopAt(*impact) || stoppedMover) {
        mover.pushOut(*impact, 1);
        other.pushOut(*impact, -1);
    }
    // An impact counts even if it moved neither body back, and so ends the test of the pair.
    return true;
}

bool CCDContext::testPhase(const Sweep& sweep, const CookedMeshShape& mesh) {
    // Written as a negated "greater than" so that a NaN length is turned away too. Past this point
    // the motion is not zero, which its unit vector needs.
    if (!sweep.isFast() || !(sweep.getMotion().length() > leastMotion(sweep.isRotation() ? kRotation : kTranslation)))
        return false;
    const auto impact = sweep.isRotation() ? rotationalSkeletonMesh(sweep, mesh) : linearSkeletonMesh(sweep, mesh);
    if (impact && sweep.stopAt(*impact)) sweep.pushOut(*impact, 1);
    return impact.has_value();
}

std::optional<CCDImpact> CCDContext::linearSkeletonPair(const Sweep& mover, const Sweep& other) {
    // Only the relative motion matters, so the other shape can be held still: motions of 5 and 2
    // along one axis leave 3 for the mover.
    const PhVec3 motion = mover.getMotion() - other.getMotion();
    if (motion.length() <= leastMotion(kTranslation)) return std::nullopt;
    mover.emitSkeletonFrontFaces(moving, motion);
    other.transformSkeleton(fixed, mover.getOrigin());
    return linearTimeOfImpact(moving, fixed, motion);
}

std::optional<CCDImpact> CCDContext::rotationalSkeletonPair(const Sweep& mover, const Sweep& other) {
    // Turns about two pivots make no single turn. The lesser counts for a little, as far as it goes the same way.
    constexpr float kLesserShare = 0.1f;
    const float alignment = dot(mover.getMotion().unit(), other.getMotion().unit());
    const PhVec3 rotation = mover.getMotion() - other.getMotion() * (kLesserShare * alignment);
    if (rotation.length() <= leastMotion(kRotation)) return std::nullopt;
    // Both skeletons are placed around the mover's centre of mass, which puts the pivot of the
    // turn at zero.
    mover.transformSkeleton(moving, mover.getOrigin());
    other.transformSkeleton(fixed, mover.getOrigin());
    return rotationalTimeOfImpact(moving, fixed, CCDTurn(rotation));
}

std::optional<CCDImpact> CCDContext::linearSkeletonMesh(const Sweep& sweep, const CookedMeshShape& mesh) {
    const PhVec3 motion = sweep.getMotion();
    const PhBox passed = ComputeSweepOBB(sweep.computeShapeBox(), motion.unit(), motion.length());
    // This also fills `fixed`, so it has to come before the impact test. When no triangle is near,
    // the moving skeleton need not be built.
    if (!queryMeshTriangles(mesh, passed, sweep.getOrigin(), motion)) return std::nullopt;
    if (drawsTests()) drawTestedTriangles(drawing, fixed, sweep.getOrigin());
    sweep.emitSkeletonFrontFaces(moving, motion);
    return linearMeshTimeOfImpact(moving, fixed, motion);
}

std::optional<CCDImpact> CCDContext::rotationalSkeletonMesh(const Sweep& sweep, const CookedMeshShape& mesh) {
    constexpr uint32_t kShapeBoxColor = 0xFF00;
    constexpr uint32_t kPassedBoxColor = 0xFFFF;
    const CCDTurn turn(sweep.getMotion());
    const PhBox shapeBox = sweep.computeShapeBox();
    const PhBox passed = PhBox::fromBounds(turn.rotatingBoxBounds(shapeBox));
    if (drawsTests()) {
        // The boxes are relative to the sweep's origin and are shifted back into the world for
        // drawing.
        drawing.addBox(shapeBox.transformed({.t = sweep.getOrigin()}), kShapeBoxColor, true);
        drawing.addBox(passed.transformed({.t = sweep.getOrigin()}), kPassedBoxColor, true);
    }

    if (!queryMeshTriangles(mesh, passed, sweep.getOrigin(), {})) return std::nullopt;
    if (drawsTests() && sweep.isFirst()) drawTestedTriangles(drawing, fixed, sweep.getOrigin());
    sweep.transformSkeleton(moving, sweep.getOrigin());
    return rotationalMeshTimeOfImpact(moving, fixed, turn);
}

bool CCDContext::queryMeshTriangles(const CookedMeshShape& mesh, PhBox box, const PhVec3& origin,
                                    const PhVec3& motion) {
    const EdgeList* edgeList = mesh.getEdgeList();
    if (edgeList == nullptr) return false;
    // The mesh is moved into the same origin-relative space as the box; the inverse of this pose
    // then takes the box into the mesh's own space for the collider.
    const PhMat34 pose{mesh.getGlobalPose().M, mesh.getGlobalPose().t - origin};

    // A body must not end its way so near a triangle that rounding could put it behind.
    box.extents += PhVec3(epsilon());
    const std::span<const uint32_t> touched = collider.Collide(box.transformed(pose.inverse()), mesh.getModel());
    fixed.reset(epsilon());
    buildMeshSkeleton(fixed, *mesh.getModel().GetMesh(), *edgeList, touched, pose, motion);
    // Goes by the triangles that ended up in the skeleton, not by those the collider touched.
    return !fixed.getTriangles().empty();
}

void CCDContext::takeDrawing(DebugGeometryBuffer& buffer) {
    buffer.append(drawing);
    // Cleared once handed over, so that the next call does not deliver the same shapes again.
    drawing.clear();
}

}  // namespace ph
