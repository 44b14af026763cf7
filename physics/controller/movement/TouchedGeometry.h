#pragma once

#include <memory_resource>
#include <optional>
#include <variant>
#include <vector>

#include "physics/controller/movement/Surroundings.h"
#include "physics/scene/queries/QueryTypes.h"

namespace ph {

class PhConvexShape;

/// A controller's copy of the obstacles in a box around it, in coordinates relative to the centre of that box. The
/// static ones are kept from move to move; the others are gathered once for each.
class TouchedGeometry {
public:
    explicit TouchedGeometry(std::pmr::memory_resource& memory);

    /// Forgets everything.
    void invalidate() { cachedBox = {}; }
    /// Call at the start of a move, and whenever the user has had the chance to change the world.
    void noteWorldMayHaveChanged() { refreshDynamic = true; }

    /// Makes sure that the obstacles in `temporalBox` are known.
    void refreshCache(const Surroundings& world, const SweptVolume& volume, const PhBounds3d& temporalBox);

    /// Which of the three triangles that are remembered, one for each pass of a move, is tried first.
    enum class Slot { kUp, kSide, kDown };

    /// The first contact with a known obstacle.
    std::optional<SweptContact> sweepAll(const SweptVolume& volume, const SweepPath& path, Slot slot);

private:
    struct TouchedMesh {
        size_t first;
        size_t count;
    };

    struct Record {
        std::variant<PhBox, PhSphere, PhCapsule, TouchedMesh> solid;
        PhShape* shape = nullptr;
        PhController* controller = nullptr;
    };

    /// All that the static records depend on, besides the box.
    struct StaticKey {
        uint32_t sceneStamp;
        uint32_t activeGroups;
        std::optional<PhGroupsMask> groupsMask;

        bool operator==(const StaticKey&) const = default;
    };

    static StaticKey staticKeyOf(const Surroundings& world);

    void truncate(size_t recordCount, size_t triangleCount);
    void gatherSceneGeometry(const Surroundings& world, PhShapesType shapesType);
    void gatherOtherControllers(const Surroundings& world);
    void addShape(PhShape& shape);
    void addHull(const PhConvexShape& convex);
    template <class MeshShape>
    void addTriangles(const MeshShape& shape, bool turnOver);
    void addTriangle(const PhTriangle& triangle, const PhTriangle& normals);

    PhVec3 toCache(const PhVec3& point) const { return PhVec3d::fromFloat(point) - cachedBox.center; }
    PhSphere toCache(const PhSphere& sphere) const { return {toCache(sphere.center), sphere.radius}; }
    PhBox toCache(const PhBox& box) const { return {toCache(box.center), box.extents, box.rot}; }
    PhCapsule toCache(const PhCapsule& capsule) const {
        return {{toCache(capsule.segment.p0), toCache(capsule.segment.p1)}, capsule.radius};
    }

    std::optional<TriangleSweepHit> sweepMesh(const PhBox& box, const TouchedMesh& mesh, const SweepPath& path,
                                              uint32_t first) const;
    std::optional<TriangleSweepHit> sweepMesh(const UprightCapsule& capsule, const TouchedMesh& mesh,
                                              const SweepPath& path, uint32_t first) const;
    template <class Mover>
    std::optional<SweptContact> sweepRecords(const Mover& mover, SweepPath path, uint32_t& firstTriangle) const;

    PhBounds3d cachedBox;
    StaticKey staticKey{};
    bool refreshDynamic = false;
    bool keepsEdges = false;  ///< Only a box needs to know about them.

    // In each list the static entries come first.
    std::pmr::vector<Record> records;
    std::pmr::vector<PhTriangle> triangles;
    std::pmr::vector<PhTriangle> edgeNormals;  ///< Parallel to `triangles` or empty.
    size_t staticRecords = 0;
    size_t staticTriangles = 0;

    std::array<uint32_t, 3> cachedTriangles{};
};

}  // namespace ph
