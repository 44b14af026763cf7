// How the obstacles are gathered. TouchedGeometrySweeps.cpp sweeps against them.

#include "physics/controller/movement/TouchedGeometry.h"

#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "physics/api/meshes/PhMeshShape.h"
#include "physics/foundation/math/Frames.h"
#include "physics/geo/TriangleGeometry.h"

namespace ph {
namespace {

/// How much larger than needed the box is made, so that it serves the next few moves too.
constexpr float kBoxGrowth = 1.5f;

/// In lengths of the character.
constexpr float kWidestBox = 50;

/// Half the width of the narrowest beam that holds a character.
constexpr float kLeastSize = 1e-4f;

// refreshCache draws the cached box in the first of these colours when it was gathered anew and in
// the second when it was reused. The third is for the box that the current motion needs, which
// lies inside the cached one.
constexpr uint32_t kRebuiltColor = 0xFFFF0000;
constexpr uint32_t kReusedColor = 0xFF00FF00;
constexpr uint32_t kTemporalColor = 0xFFFFFF00;

/// Hands each result of a query to a function.
template <class Entity, class Visit>
class EachEntity final : public PhUserEntityReport<Entity> {
public:
    // The function is copied here, and once more by std::ranges::for_each for each batch. What it
    // collects must therefore live outside it, as with the lambdas below, which capture by
    // reference.
    explicit EachEntity(Visit function) : visit(function) {}

    bool reportBatch(std::span<const Entity> entities) override {
        std::ranges::for_each(entities, visit);
        return true;
    }

private:
    Visit visit;
};

// The caller names only the entity type and leaves the type of its lambda to be deduced, which the
// class template alone would not allow.
template <class Entity, class Visit>
EachEntity<Entity, Visit> reportEach(Visit visit) {
    return EachEntity<Entity, Visit>(visit);
}

/// Whether the mesh is a terrain whose solid side is the upper one.
bool hangsFromAbove(const PhTriangleMeshShape& shape) {
    TriangleMeshCookDesc desc;
    shape.getTriangleMesh().saveToDesc(desc);
    return desc.heightFieldVerticalAxis != PhHeightFieldAxis::kNone && desc.heightFieldVerticalExtent > 0;
}

// Half sizes in the shape's own frame, where a capsule stands along Y: radius 0.5 and height 2
// give (0.5, 1.5, 0.5). The zero for other types does not mean that they are flat, so canHold must
// let them pass without looking at it.
PhVec3 sizeOf(const PhShape& shape) {
    switch (shape.getType()) {
        case PhShapeType::kBox: return shape.is<PhBoxShape>()->getDimensions();
        case PhShapeType::kSphere: return PhVec3(shape.is<PhSphereShape>()->getRadius());
        case PhShapeType::kCapsule: {
            const auto& capsule = *shape.is<PhCapsuleShape>();
            return PhVec3(capsule.getRadius()) + kAxisY * (capsule.getHeight() / 2);
        }
        default: return {};
    }
}

/// A shape that is scaled down to a line or a point holds no character.
bool canHold(const PhShape& shape, const PhVec3& size) {
    if (shape.getType() != PhShapeType::kBox && shape.getType() != PhShapeType::kSphere) return true;
    // Two of the three sizes are enough. A plate of 1 by 0 by 1 still holds a character, but a
    // line of 1 by 0 by 0 does not.
    return (size.x > kLeastSize) + (size.y > kLeastSize) + (size.z > kLeastSize) >= 2;
}

// Null if the obstacle is not among them. The result points into the caller's list, so it must not
// be kept while that list grows.
TouchedGeometry::Place* findPlaceLike(const TouchedGeometry::Place& other, std::span<TouchedGeometry::Place> places) {
    const auto place = std::ranges::find(places, other.obstacle, &TouchedGeometry::Place::obstacle);
    return place != places.end() ? &*place : nullptr;
}

// The serial number belongs to the identity along with the address, so that a new shape at the
// address of a released one does not count as the same obstacle that has moved.
TouchedGeometry::Place placeOf(PhShape& shape) {
    return {{&shape, shape.getSerialNumber()}, shape.getGlobalPose(), sizeOf(shape)};
}

/// Visits the obstacles whose bounds touch the box.
void visitShapes(const Surroundings& world, const PhBounds3& box, PhShapesType shapesType,
                 FunctionRef<void(PhShape&)> visit) {
    auto report = reportEach<PhShape*>([&](PhShape* shape) {
        if (world.isStoppedBy(*shape)) visit(*shape);
    });
    world.getScene().overlapAABBShapes(box, {.report = &report}, {shapesType, world.activeGroups, world.groupsMask},
                                       false);
}

}  // namespace

// All lists draw on the one memory resource, which has to outlive this object.
TouchedGeometry::TouchedGeometry(std::pmr::memory_resource& memory)
    : records(&memory),
      triangles(&memory),
      edgeNormals(&memory),
      staticPlaces(&memory),
      formerPlaces(&memory),
      heldPlaces(&memory) {}

// Has to run before the records are gathered again, because those left from the last gathering
// tell where the obstacles were before this move.
void TouchedGeometry::beginMove(const SweptVolume& volume) {
    formerPlaces.clear();
    // Those of static shapes are looked up only once one has moved.
    for (const Record& record : std::span(records).subspan(staticRecords)) formerPlaces.push_back(record.place);
    // A held place is older than the recorded one and takes precedence over it, so a push that
    // could not be followed fully is felt again from where it began. One whose obstacle is neither
    // recorded nor among the static places is dropped.
    for (const Place& held : heldPlaces) {
        if (Place* former = findPlaceLike(held, formerPlaces)) {
            *former = held;
        } else if (findPlaceLike(held, staticPlaces)) {
            formerPlaces.push_back(held);
        }
    }
    heldPlaces.clear();
    // News that undoMove has held back is handed over just once. Without undoMove, a move starts
    // with no static news, and refreshCache may add some.
    staticNews = std::exchange(heldNews, false);
    noteWorldMayHaveChanged();
    // After a very long way, the box would hold half the world, and floats would not tell a floor in it from a foot.
    if (cachedBox.extents.length() > kWidestBox * volume.getLength()) invalidate();
}

// Must run before gatherStaticShapes clears the static places. The search covers only the entries
// that were there at the start, so held places win over recalled ones. The span is made anew in
// each round because push_back may move the list.
void TouchedGeometry::recallStaticPlaces() {
    const size_t count = formerPlaces.size();
    for (const Place& place : staticPlaces) {
        if (!findPlaceLike(place, std::span(formerPlaces).first(count))) formerPlaces.push_back(place);
    }
}

// Lets the move be made again from the same knowledge: the next beginMove finds the former places
// as held ones, and the static news as well.
void TouchedGeometry::undoMove() {
    std::swap(heldPlaces, formerPlaces);
    heldNews = staticNews;
}

// The mask is copied, not pointed to, so that a change of its contents shows up as a different
// key. No mask at all differs from a mask of zeros.
TouchedGeometry::StaticKey TouchedGeometry::staticKeyOf(const Surroundings& world) {
    return {world.getScene().getStaticShapeStamp(), world.activeGroups,
            world.groupsMask ? std::optional(*world.groupsMask) : std::nullopt};
}

// Keeps the records in three layers: static shapes up to staticRecords, dynamic ones up to
// shapeRecords, then controllers. So the later layers can be cut off and gathered again while the
// costly static one stays.
void TouchedGeometry::refreshCache(const Surroundings& world, const SweptVolume& volume,
                                   const PhBounds3d& temporalBox) {
    // The static key is compared only while a refresh is due, so repeated sweeps within a move
    // cost little more than the test of the box.
    const bool rebuild = !cachedBox.contains(temporalBox) || (refreshDynamic && staticKey != staticKeyOf(world));
    if (rebuild) {
        // A half size of 2 becomes 3, so a box of the same size can shift by 1 along each axis
        // before everything is gathered again.
        cachedBox = {temporalBox.center, temporalBox.extents * kBoxGrowth};
        const StaticKey formerKey = std::exchange(staticKey, staticKeyOf(world));
        // Only a new stamp counts as news. Other groups or another mask change which shapes are
        // obstacles, but move none of them. News that beginMove has handed over must survive,
        // hence the `|=`.
        staticNews |= staticKey.sceneStamp != formerKey.sceneStamp;
        if (staticKey != formerKey) {
            recallStaticPlaces();
            staticSight = {};
        }
        // Has to be set before truncate, which empties the edge normals only if they are kept.
        // Otherwise old normals would stay in the list when a box follows a capsule, and no longer
        // match the triangles by index.
        keepsEdges = volume.isBox();
        cachedTriangles = {};
        truncate(0, 0);
        gatherStaticShapes(world, volume);
        staticRecords = records.size();
        staticTriangles = triangles.size();
    }
    if (rebuild || refreshDynamic) {
        // Cuts off the dynamic shapes and the controllers, together with the triangles that came
        // after the static ones.
        truncate(staticRecords, staticTriangles);
        gatherDynamicShapes(world, volume);
        shapeRecords = records.size();
        gatherOtherControllers(world, volume);
        refreshDynamic = false;
    }
    if (DebugGeometryBuffer* buffer = world.getDebugBuffer()) {
        buffer->addAABB(cachedBox.toFloat(), rebuild ? kRebuiltColor : kReusedColor);
        buffer->addAABB(temporalBox.toFloat(), kTemporalColor);
    }
}

// Where edge normals are kept, they share their index with the triangles, so both lists must
// always be cut to the same length.
void TouchedGeometry::truncate(size_t recordCount, size_t triangleCount) {
    records.resize(recordCount);
    triangles.resize(triangleCount);
    if (keepsEdges) edgeNormals.resize(triangleCount);
}

// Shapes that may push the character in its next move have to be known in this one, if only by their places.

void TouchedGeometry::gatherStaticShapes(const Surroundings& world, const SweptVolume& volume) {
    const PhBounds3 near = cachedBox.toFloat();
    const PhBounds3 sight = near.fattened(volume.getLength());
    // The known places still cover all that could matter, so only shapes near enough to be touched
    // need records. With news this way is barred, since the places have to be read afresh.
    if (!staticNews && staticSight.contains(sight))
        return visitShapes(world, near, PhShapesType::kStatic, [&](PhShape& shape) { addRecord(shape, true); });

    // While nothing static moves, the places serve for a longer way.
    staticSight = staticNews ? sight : sight.fattened(volume.getLength());
    // With a length of 2 and no news, the places reach 4 beyond the near box though only 2 are
    // needed. A near box of the same size can then shift by 2 before they are looked up again.
    staticPlaces.clear();
    visitShapes(world, staticSight, PhShapesType::kStatic, [&](PhShape& shape) {
        staticPlaces.push_back(placeOf(shape));
        const bool isNear = near.intersects(shape.getWorldBounds());
        // After news, a distant shape gets a record too, because it may be one that has moved.
        // Without news its place is enough.
        if (isNear || staticNews) addRecord(shape, isNear);
    });
}

void TouchedGeometry::gatherDynamicShapes(const Surroundings& world, const SweptVolume& volume) {
    const PhBounds3 near = cachedBox.toFloat();
    // Shapes up to a character's length outside the box are recorded without geometry, so that the
    // next move can tell how far they have come.
    visitShapes(world, near.fattened(volume.getLength()), PhShapesType::kDynamic,
                [&](PhShape& shape) { addRecord(shape, near.intersects(shape.getWorldBounds())); });
}

void TouchedGeometry::gatherOtherControllers(const Surroundings& world, const SweptVolume& own) {
    world.visitControllers(cachedBox, [&](PhController& other, const SweptVolume& volume, const PhVec3d& yielded) {
        Record& record = records.emplace_back();
        // Whichever of the two moves, they overlap at the same distance. Else the smaller one, whose inset is less,
        // would walk through one that has grazed it.
        const float inset = (getInset(volume) - getInset(own)) / 2;
        // With insets of 0.03 for the other and 0.01 for this one, the solid shrinks by 0.01. With
        // the roles exchanged the value is -0.01, and the solid grows.
        if (volume.isBox()) {
            record.solid = volume.asBox(cachedBox.center, inset);
        } else {
            record.solid = volume.asCapsule(cachedBox.center, inset).toCapsule();
        }
        record.controller = &other;
        // The full height, caps included, along the up axis of the moving character: 2 for a
        // capsule of radius 0.5 and height 1.
        record.height = 2 * volume.halfSize()[own.upAxis];
        record.place = {.obstacle = {&other, 0}, .yielded = yielded};
    });
}

// A shape that is too far away or too thin gets a mesh without triangles: nothing can hit it, but
// its place is remembered.
void TouchedGeometry::addRecord(PhShape& shape, bool isNear) {
    const size_t count = records.size();
    const Place place = placeOf(shape);
    if (isNear && canHold(shape, place.size)) {
        addShape(shape);
    } else {
        records.push_back({TouchedMesh{triangles.size(), 0, false}, &shape});
    }
    // addShape adds nothing for a type that it does not know. Without this check, the place would
    // then overwrite that of the previous record.
    if (records.size() != count) records.back().place = place;
}

// Nothing for types that have to be broken up into triangles, or that are not handled at all.
std::optional<TouchedGeometry::Solid> TouchedGeometry::copySimple(const PhShape& shape) const {
    switch (shape.getType()) {
        case PhShapeType::kSphere: return toCache(shape.is<PhSphereShape>()->getWorldSphere());
        case PhShapeType::kBox: return toCache(shape.is<PhBoxShape>()->getWorldOBB());
        case PhShapeType::kCapsule: return toCache(shape.is<PhCapsuleShape>()->getWorldCapsule());
        case PhShapeType::kPlane: {
            const auto [normal, d] = shape.is<PhPlaneShape>()->getPlane();
            // The sign of d changes because the shape's plane and PhPlane put it on opposite sides
            // of the equation.
            const PhPlane plane{normal, -d};
            return copyPlane(shape.getActor().isDynamic() ? plane.transformed(shape.getActor().getGlobalPose())
                                                          : plane);
        }
        default: return std::nullopt;
    }
}

// Stands in for the solid half-space with a box whose upper face lies on the plane. With extents
// of length 5 the size is 10; if the centre is 3 above the plane, the box is centred 13 below it,
// and its face is at -3. The clamp keeps the numbers small: from 100 above, the face is at -10,
// still out of reach of the cached box, and from 100 below, the box encloses all of it.
PhBox TouchedGeometry::copyPlane(const PhPlane& plane) const {
    const float size = 2 * cachedBox.extents.length();
    const float height = std::clamp(plane.distance(cachedBox.center.toFloat()), -size, size);
    const auto [first, second] = PhBuildPerpendicularAxes(plane.normal);
    return {plane.normal * -(height + size), PhVec3(size), PhMat33::fromColumns(plane.normal, first, second)};
}

// Adds at most one record. A mesh is noted by first index and count, not by pointer, since the
// triangle list may move as it grows.
void TouchedGeometry::addShape(PhShape& shape) {
    if (const std::optional<Solid> solid = copySimple(shape)) return records.push_back({*solid, &shape});
    const size_t first = triangles.size();
    switch (shape.getType()) {
        case PhShapeType::kConvex: addHull(*shape.is<PhConvexShape>()); break;
        case PhShapeType::kTriangleMesh: {
            const PhTriangleMeshShape& mesh = *shape.is<PhTriangleMeshShape>();
            addTriangles(mesh, hangsFromAbove(mesh));
            break;
        }
        case PhShapeType::kHeightField: addTriangles(*shape.is<PhHeightFieldShape>(), false); break;
        default: return;
    }
    records.push_back({TouchedMesh{first, triangles.size() - first, shape.getType() == PhShapeType::kConvex}, &shape});
}

// Takes every face, even those outside the cached box. The rotation is the world's, but the
// position is relative to the cache.
void TouchedGeometry::addHull(const PhConvexShape& convex) {
    ConvexMeshCookDesc desc;
    convex.getConvexMesh().saveToDesc(desc);
    const PhSimpleTriangleMesh hull = desc.asTriangleMesh();
    const PhMat34 pose{convex.getGlobalOrientation(), toCache(convex.getGlobalPosition())};
    for (uint32_t i = 0; i < hull.numTriangles; ++i) {
        // Empty normals keep the two lists in step.
        addTriangle(hull.getTriangle(i).transformed(pose), {});
    }
}

template <class MeshShape>
void TouchedGeometry::addTriangles(const MeshShape& shape, bool turnOver) {
    // The edge normals of a mesh hold for the side that its triangles face.
    const bool asksForEdges = keepsEdges && !turnOver;
    const PhVec3 offset = toCache(shape.getGlobalPosition());
    auto report = reportEach<uint32_t>([&](uint32_t index) {
        PhTriangle triangle;
        PhTriangle normals{};
        shape.getTriangle(triangle, asksForEdges ? &normals : nullptr, nullptr, index, false, true);
        if (turnOver) swapWinding(triangle);
        for (PhVec3& vertex : triangle.verts) vertex += offset;
        addTriangle(triangle, normals);
    });
    // Asks only for the triangles around the cached box, so a large terrain costs no more than the
    // part of it that is near.
    shape.overlapAABBTriangles(cachedBox.toFloat(), PhTriangleQueryFlag::kWorldSpace, report);
}

// The one place where triangles are added, so that the edge normals cannot get out of step with
// them.
void TouchedGeometry::addTriangle(const PhTriangle& triangle, const PhTriangle& normals) {
    triangles.push_back(triangle);
    if (keepsEdges) edgeNormals.push_back(normals);
}

}  // namespace ph
