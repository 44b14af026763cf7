#pragma once

#include <memory_resource>
#include <optional>
#include <utility>
#include <variant>
#include <vector>

#include "physics/controller/movement/Surroundings.h"
#include "physics/scene/queries/QueryTypes.h"

namespace ph {

class PhConvexShape;

/// The controller's actor stops or knocks aside such a body.
bool isLooseBody(const PhShape& shape);

/// A controller's copy of the obstacles in a box around it, in coordinates relative to the centre of that box. The
/// static ones are kept from move to move; the others are gathered once for each.
class TouchedGeometry {
public:
    explicit TouchedGeometry(std::pmr::memory_resource& memory);

    /// Whether the last move was near that place.
    bool isAround(const PhVec3d& place) const { return cachedBox.contains({place, {}}); }
    /// Has everything gathered anew.
    void invalidate() {
        cachedBox = {};
        staticSight = {};
    }
    /// Call at the start of a move. The places that were known last are then those of the move before.
    void beginMove(const SweptVolume& volume);
    /// For a move that was only tried: the next one starts from the same places.
    void undoMove();
    /// Call whenever the user has had the chance to change the world.
    void noteWorldMayHaveChanged() { refreshDynamic = true; }
    /// Whether any static shape has been added, moved or changed since the move before.
    bool hasStaticNews() const { return staticNews; }

    /// Makes sure that the obstacles in `temporalBox` are known.
    void refreshCache(const Surroundings& world, const SweptVolume& volume, const PhBounds3d& temporalBox);

    /// Which of the three triangles that are remembered, one for each pass of a move, is tried first.
    enum class Slot { kUp, kSide, kDown };

    /// A sweep passes through shapes that it overlaps at the start, and by rounding through some that it touches. So
    /// the volume that is swept is smaller by this and starts as far back, and both are taken off the distance.
    static float getInset(const SweptVolume& volume);

    enum class Obstacles { kStatic, kShapes, kAll };  ///< The last with other controllers.

    /// The first contact with a known obstacle that is not `passed`.
    std::optional<SweptContact> sweepAll(const SweptVolume& volume, const SweepPath& path, Slot slot,
                                         Obstacles obstacles = Obstacles::kAll,
                                         std::span<const PhShape* const> passed = {}) {
        const size_t count = obstacles == Obstacles::kStatic   ? staticRecords
                             : obstacles == Obstacles::kShapes ? shapeRecords
                                                               : records.size();
        return sweep(std::span(records).first(count), volume, path, cachedTriangles[static_cast<size_t>(slot)], passed);
    }

    /// For a volume that was lifted to get over steps. Other characters that are higher than steps stop it as if it had
    /// not been, or it would climb onto them.
    std::optional<SweptContact> sweepLifted(const SweptVolume& volume, SweepPath path, float lift);

    /// The sum of the level directions away from the other characters that a capsule overlaps, which stop no sweep.
    /// None leads away from a character at the very same place. The first of the two to move goes ahead.
    PhVec3 findWayOutOfOthers(const SweptVolume& capsule) const;

    /// Where an obstacle was when the character was last clear of it, or is now.
    struct Place {
        /// Only to compare: it may be gone. A shape comes with its serial number.
        std::pair<const void*, uint64_t> obstacle;
        PhMat34 pose{};     ///< Of a shape.
        PhVec3 size{};      ///< From a shape's centre along its own axes. Not known of triangles.
        PhVec3d yielded{};  ///< How far a controller has made way for others, in all its moves.

        /// The way of a point that goes along with the obstacle to another place of it.
        PhVec3 carry(const PhVec3d& point, const Place& to) const;
    };

    /// Visits the obstacles that have moved from their places, or grown there, and met the volume. The distance of
    /// `contact` is the gap between them, or negative. `approach` is how far the obstacle came nearer. The visitor
    /// returns the way by which the volume gets clear of all that it has visited.
    using PushVisitor = FunctionRef<PhVec3(const Place& former, const SweptContact& contact, float approach)>;
    void visitPushes(const SweptVolume& volume, float skinWidth, PushVisitor visit);

    /// How far the ground on which the volume stands has sunk since the move before.
    float findSinking(const SweptVolume& volume, float skinWidth);

    /// Lets the next move start from this place of a shape, instead of where the shape is now.
    void holdPlace(const Place& place) { heldPlaces.push_back(place); }

private:
    struct TouchedMesh {
        size_t first;
        size_t count;
        bool isHull;
    };

    using Solid = std::variant<PhBox, PhSphere, PhCapsule, TouchedMesh>;

    struct Record {
        Solid solid;
        PhShape* shape = nullptr;
        PhController* controller = nullptr;
        float height = 0;  ///< Of a controller.
        Place place{};
    };

    /// All that the static records depend on, besides the box.
    struct StaticKey {
        uint32_t sceneStamp;
        uint32_t activeGroups;
        std::optional<PhGroupsMask> groupsMask;

        bool operator==(const StaticKey&) const = default;
    };

    static bool hasJumped(const Record& record, const Place& former, float lengths);
    static StaticKey staticKeyOf(const Surroundings& world);
    std::span<const PhTriangle> trianglesOf(const TouchedMesh& mesh) const {
        return std::span(triangles).subspan(mesh.first, mesh.count);
    }

    /// Adds them to `formerPlaces`, since one may have moved.
    void recallStaticPlaces();
    void truncate(size_t recordCount, size_t triangleCount);
    void gatherStaticShapes(const Surroundings& world, const SweptVolume& volume);
    void gatherDynamicShapes(const Surroundings& world, const SweptVolume& volume);
    void gatherOtherControllers(const Surroundings& world, const SweptVolume& own);
    /// Of a shape that is not near, only the place counts.
    void addRecord(PhShape& shape, bool isNear);
    void addShape(PhShape& shape);
    /// Nothing if it is made of triangles.
    std::optional<Solid> copySimple(const PhShape& shape) const;
    /// The solid below a plane, in and around the box.
    PhBox copyPlane(const PhPlane& plane) const;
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
    bool overlapsMesh(const PhBox& box, const TouchedMesh& mesh) const;
    bool overlapsMesh(const UprightCapsule& capsule, const TouchedMesh& mesh) const;
    template <class Mover>
    std::optional<SweptContact> sweepRecords(std::span<const Record> obstacles, const Mover& mover, SweepPath path,
                                             uint32_t& firstTriangle, std::span<const PhShape* const> passed) const;
    std::optional<SweptContact> sweep(std::span<const Record> obstacles, const SweptVolume& volume,
                                      const SweepPath& path, uint32_t& firstTriangle,
                                      std::span<const PhShape* const> passed = {}) const;

    /// Visits the known obstacles that have moved from their places, or grown there.
    using MovedVisitor = FunctionRef<void(const Record& record, const Place& former)>;
    void visitMoved(const SweptVolume& volume, MovedVisitor visit);
    /// Takes the volume along `way`, and sweeps it back to where it was and a skin farther.
    std::optional<SweptContact> meetOnWayBack(const Record& record, SweptVolume volume, const PhVec3& way,
                                              float skinWidth) const;
    /// For one obstacle. `way` is how the volume would have gone along with it.
    void visitPushesOf(const Record& record, const Place& former, const SweptVolume& volume, const PhVec3& way,
                       float skinWidth, PushVisitor visit) const;

    PhBounds3d cachedBox;
    StaticKey staticKey{};
    bool refreshDynamic = false;
    bool staticNews = false;
    bool heldNews = false;    ///< Still news to the next move.
    bool keepsEdges = false;  ///< Only a box needs to know about them.

    // In each list the static entries come first.
    std::pmr::vector<Record> records;
    std::pmr::vector<PhTriangle> triangles;
    std::pmr::vector<PhTriangle> edgeNormals;  ///< Parallel to `triangles` or empty.
    size_t staticRecords = 0;
    size_t shapeRecords = 0;  ///< The controllers come last.
    size_t staticTriangles = 0;

    std::array<uint32_t, 3> cachedTriangles{};

    PhBounds3 staticSight{};               ///< Where the places of all static shapes are known.
    std::pmr::vector<Place> staticPlaces;  ///< They count only once one has moved.
    std::pmr::vector<Place> formerPlaces;
    std::pmr::vector<Place> heldPlaces;
};

}  // namespace ph
