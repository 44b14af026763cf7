#pragma once

#include "physics/collision/ccd/CCDPosedSkeleton.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/MemoryTags.h"
#include "physics/scene/ccd/SweptMotion.h"
#include "physics/spatial/VolumeCollider.h"

namespace ph {

class CookedMeshShape;
class Shape;

/// A scene's continuous tests, and their scratch memory. A test runs the two phases of a substep in their order, over
/// as much of them as earlier impacts have left, and moves the bodies back to the first impact that it finds.
///
/// The searches work with the world's axes around the moving body's centre of mass: that is the pivot of a rotation,
/// and products of lines keep their digits however far from the world's origin the body is.
class CCDContext : public PhAllocateable<memoryTag::kCCDContext> {
public:
    /// Builds what a test against the shape would need, so that no step has to.
    static void prepareShape(const Shape& shape);

    /// Both shapes have a body and a skeleton.
    void testSkeletonPair(const Shape& a, const Shape& b);
    /// The first has a body and a skeleton. The mesh counts as standing where the substep has left it.
    void testSkeletonMesh(const Shape& shape, const CookedMeshShape& mesh);

    /// Hands over what the tests have drawn since the last call.
    void takeDrawing(DebugGeometryBuffer& buffer);

private:
    /// The phase of one shape's body, shortened to what is left of it.
    class Sweep;

    // Both return whether there was an impact. Of two bodies, the one that moves less counts as fixed.
    bool testPhase(const Sweep& other, const Sweep& mover);
    bool testPhase(const Sweep& sweep, const CookedMeshShape& mesh);

    // The normal of a pair's impact points toward `mover`.
    std::optional<CCDImpact> linearSkeletonPair(const Sweep& mover, const Sweep& other);
    std::optional<CCDImpact> rotationalSkeletonPair(const Sweep& mover, const Sweep& other);
    std::optional<CCDImpact> linearSkeletonMesh(const Sweep& sweep, const CookedMeshShape& mesh);
    std::optional<CCDImpact> rotationalSkeletonMesh(const Sweep& sweep, const CookedMeshShape& mesh);

    /// Makes the triangles that touch `box`, in the frame of a test around `origin`, the fixed skeleton. False for
    /// none.
    bool queryMeshTriangles(const CookedMeshShape& mesh, PhBox box, const PhVec3& origin, const PhVec3& motion);

    CCDPosedSkeleton moving;
    CCDPosedSkeleton fixed;
    Spatial::OBBCollider collider;
    DebugGeometryBuffer drawing;
};

}  // namespace ph
