#pragma once

#include <variant>

#include "physics/collision/sweeps/SweepHit.h"
#include "physics/foundation/Allocator.h"
#include "physics/scene/sweeps/SweepTypes.h"

namespace ph {

class Shape;

using SDK_SweptVolume = std::variant<PhBox, PhCapsule>;

/// The box around everything that the volume passes through.
PhBox ComputeSweptBoxOBB(const SDK_SweptVolume& volume, const SweepPath& path);

struct ShapeSweepHit : SweepHit {
    uint32_t internalFaceIndex = PhSweepQueryHit::kNoFace;
    uint32_t faceIndex = PhSweepQueryHit::kNoFace;
};

/// Sweeps a volume against a shape of any kind, both in world space. A wheel is never hit.
///
/// A shape that the volume only touches from the start, as after its last sweep, stops it or lets it slide along.
class ShapeSweeper {
public:
    /// The same goes for a volume that is `sunk` that deep in the shape that it rests on.
    std::optional<ShapeSweepHit> sweep(const SDK_SweptVolume& volume, const Shape& shape, const SweepPath& path,
                                       float sunk = 0);

private:
    /// Of a mesh, all or only one face.
    template <class Volume>
    std::optional<ShapeSweepHit> sweepVolume(const Volume& volume, const Shape& shape, const SweepPath& path,
                                             uint32_t onlyFace = PhSweepQueryHit::kNoFace);

    // These work in the frame of the shape.
    void gatherTriangles(const Shape& shape, const PhBounds3& volume, const SweepPath& path);
    std::optional<TriangleSweepHit> sweepGathered(const PhBox& box, const SweepPath& path);
    std::optional<TriangleSweepHit> sweepGathered(const PhCapsule& capsule, const SweepPath& path) const;

    // The triangles near the way, and their numbers in the shape.
    PhArray<PhTriangle> triangles;
    PhArray<uint32_t> features;
};

}  // namespace ph
