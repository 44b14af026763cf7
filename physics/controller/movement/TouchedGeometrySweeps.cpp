#include "physics/collision/sweeps/BoxSweepSlack.h"
#include "physics/collision/sweeps/SweepTable.h"
#include "physics/controller/movement/TouchedGeometry.h"

namespace ph {
namespace {

/// A sweep passes through what it overlaps at the start, and rounding decides whether it overlaps a floor that it
/// stands on exactly. So a slightly smaller volume is swept, and the difference is taken off the distance.
constexpr float kInset = 0.001f;
constexpr float kMaxInsetShare = 0.01f;

/// The cosine of the most grazing contact for which the whole difference is taken off.
constexpr float kMinApproach = 0.1f;

/// Well within the inset, so that a box that slides along a wall does not catch on the seams in it.
constexpr BoxSweepSlack kTightSlack{kInset / 100, kInset / 10, Inflation::kAbsolute};

}  // namespace

std::optional<TriangleSweepHit> TouchedGeometry::sweepMesh(const PhBox& box, const TouchedMesh& mesh,
                                                           const SweepPath& path, uint32_t first) const {
    const auto part = [&](const auto& list) { return std::span(list).subspan(mesh.first, mesh.count); };
    // Without flags every edge counts: a box would sink into the ridges that a mesh takes for too flat to be hit.
    return SweepBoxVsTrianglesWithSlack(box.bounds(), part(triangles), part(edgeNormals), {}, path, first, kTightSlack);
}

std::optional<TriangleSweepHit> TouchedGeometry::sweepMesh(const UprightCapsule& capsule, const TouchedMesh& mesh,
                                                           const SweepPath& path, uint32_t first) const {
    return SweepUpAxisCapsuleVsTriangles(capsule, std::span(triangles).subspan(mesh.first, mesh.count), path, first);
}

template <class Mover>
std::optional<SweptContact> TouchedGeometry::sweepRecords(const Mover& mover, SweepPath path,
                                                          uint32_t& firstTriangle) const {
    const auto sweep = [&]<class Solid>(const Solid& solid) -> std::optional<SweepHit> {
        if constexpr (std::is_same_v<Solid, TouchedMesh>) {
            const auto hit = sweepMesh(mover, solid, path, firstTriangle);
            if (hit) firstTriangle = hit->triangle;
            return hit;
        } else if constexpr (std::is_same_v<Mover, UprightCapsule>) {
            return SweepAgainst(mover.toCapsule(), solid, path);
        } else if constexpr (std::is_same_v<Solid, PhBox>) {
            return SweepBoxVsBoxWithSlack(mover, solid, path, kTightSlack);
        } else {
            return SweepAgainst(mover, solid, path);
        }
    };

    std::optional<SweptContact> nearest;
    for (const Record& record : records) {
        const std::optional<SweepHit> hit = std::visit(sweep, record.solid);
        if (!hit || hit->distance >= path.length) continue;
        path.length = hit->distance;
        nearest = {hit->distance, cachedBox.center + hit->point, hit->normal, record.shape, record.controller};
    }
    return nearest;
}

std::optional<SweptContact> TouchedGeometry::sweepAll(const SweptVolume& volume, const SweepPath& path, Slot slot) {
    const PhVec3 size = volume.halfSize();
    const float inset = std::min(kInset, kMaxInsetShare * std::min({size.x, size.y, size.z}));
    const SweepPath longer{path.direction, path.length + inset};
    uint32_t& firstTriangle = cachedTriangles[static_cast<size_t>(slot)];

    auto contact = volume.isBox() ? sweepRecords(volume.asBox(cachedBox.center, inset), longer, firstTriangle)
                                  : sweepRecords(volume.asCapsule(cachedBox.center, inset), longer, firstTriangle);
    if (contact) {
        // A box has lost the inset on each of its axes.
        const float depth = volume.isBox() ? dot(absolute(contact->normal), PhVec3(inset)) : inset;
        const float approach = std::max(-dot(contact->normal, path.direction), kMinApproach);
        contact->distance = std::max(contact->distance - depth / approach, 0.0f);
    }
    return contact;
}

}  // namespace ph
