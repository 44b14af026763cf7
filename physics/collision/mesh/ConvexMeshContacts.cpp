#include <tuple>

#include "physics/collision/ContactWriter.h"
#include "physics/collision/LowContactCache.h"
#include "physics/collision/RimRule.h"
#include "physics/collision/mesh/MeshContacts.h"
#include "physics/collision/mesh/MeshPassage.h"
#include "physics/collision/mesh/PartAxis.h"
#include "physics/collision/mesh/TriangleFeatures.h"
#include "physics/collision/mesh/TrianglePrism.h"
#include "physics/geo/RayTests.h"

namespace ph {
namespace {

using Entry = LowConvexMeshCacheBlock::Entry;
using Triangles = std::span<const CutTriangle>;

/// An edge closer to the solid than this share of the closeness counts as passing through it, so that rounding cannot
/// find a triangle cut at its very rim and the rim itself clear.
constexpr float kRimMargin = 0.02f;
/// The sine of the bend at which a seam becomes a ridge that can carry a solid.
constexpr float kMinRidgeSine = 1e-3f;
/// Triangles whose normals have a smaller cosine are the two sides of a wall.
constexpr float kOppositeCosine = -0.5f;
/// Where no triangle's normal has a smaller cosine, none hides another from a solid that lies on them.
constexpr float kHidingCosine = 0.5f;

bool isSmooth(const PhVec3& normal, const PhVec3& otherNormal) {
    return dot(normal, otherNormal) > TrianglePrism::kSmoothCosine;
}

/// One call's work, done in the solid's frame.
class ConvexOnMesh {
public:
    ConvexOnMesh(const LowConvexInterface& convex, const PhMat34& convexPose, const InternalTriangleMesh& triangleMesh,
                 const PhMat34& meshPose, LowContactCallback& callback, const LowContactMethodContext& context)
        : solid(convex),
          mesh(triangleMesh),
          toMesh(meshPose.inverseTimes(convexPose)),
          size(convex.getSize()),
          closeness(context.closeness(size)),
          sinkAllowance(context.sinkAllowance(size)),
          rim(context.restDepth, convexPose.inverseRotate(context.settling)),
          poses{convexPose, meshPose},
          motion(context.motion.value_or(LowMotion())),
          contacts(callback, convexPose),
          thread(context.threadCache),
          front(toMesh.inverseTransform(context.pairCache.passages[0].front)),
          eye(convex.center),
          memory(context.pairCache.getFeatures<LowConvexMeshCacheBlock>()) {}

    bool collide();

private:
    PhMat34 findFormerPose() const;
    CutTriangle place(uint32_t index, PhTriangle triangle) const;
    void findCutTriangles();
    void findSharpEdges(const CutTriangle& triangle);
    void findEye();
    bool isFarSide(const CutTriangle& triangle) const;
    void dropFarSides();
    void dropBackFaces();
    void findFacings();
    std::span<const PhVec3> sharpDirectionsOf(Triangles part);
    void findFloors();
    bool endsBelowFloor(Triangles part) const;
    const CutTriangle* findFloorOnLevelOf(Triangles part) const;
    bool leadsIntoFloor(const PartAxis& axis) const;
    void contactPart(Triangles part);
    PartAxis findAxis(Triangles part);
    void contactFaces();
    bool needsContactsOnWall(const CutTriangle& triangle, int k) const;
    Entry contact(const CutTriangle& triangle, Entry entry);
    void clip(const CutTriangle& triangle, uint32_t polygon, const PhVec3& normal);
    void contactAndRemember(const CutTriangle& triangle, const Entry& entry);

    const LowConvexInterface& solid;
    const InternalTriangleMesh& mesh;
    const PhMat34 toMesh;
    const float size;
    const float closeness;
    const float sinkAllowance;
    const RimRule rim;
    const std::array<PhMat34, 2> poses;
    const LowMotion motion;
    ContactWriter contacts;
    LowContactCache& thread;
    const PhVec3 front;  ///< Where the centre was a little while ago, and had not sunk into the mesh.
    PhVec3 eye;          ///< The centre, or if that has sunk a little, the surface right above it.
    LowConvexMeshCacheBlock& memory;
    LowConvexMeshCacheBlock lastStep;

    /// Of the contacts with about `reportedNormal`. A vertex on a seam lies equally deep under two triangles, one on a
    /// rug deeper in that than in the floor below.
    TrianglePrism::VertexHeights reported;
    PhVec3 reportedNormal;
};

bool ConvexOnMesh::collide() {
    const PhPose relativePose = PhPose::fromMatrix(toMesh);
    if (memory.relativePose && isNearlySamePose(*memory.relativePose, relativePose, size)) {
        for (const Entry& entry : std::span(memory.entries).first(memory.count)) {
            contact(place(entry.triangle, mesh.getTriangle(entry.triangle)), entry);
        }
        return contacts.wroteAny();
    }

    lastStep = memory;
    memory.relativePose = relativePose;
    memory.count = 0;
    findCutTriangles();
    dropBackFaces();
    LowArray<CutTriangle>& triangles = thread.mesh.cutTriangles;
    std::ranges::sort(triangles, {},
                      [](const CutTriangle& t) { return std::tuple(t.convexPart, t.flatPart, t.index); });
    thread.mesh.faces.clear();
    findFloors();
    for (auto first = triangles.begin(); first != triangles.end();) {
        const auto end = std::ranges::upper_bound(triangles, first->convexPart, {}, &CutTriangle::convexPart);
        contactPart({std::exchange(first, end), end});
    }
    contactFaces();
    return contacts.wroteAny();
}

CutTriangle ConvexOnMesh::place(uint32_t index, PhTriangle triangle) const {
    for (PhVec3& vertex : triangle.verts) vertex = toMesh.inverseTransform(vertex);
    return {index, triangle, ComputeTrianglePlane(triangle)};
}

void ConvexOnMesh::findCutTriangles() {
    thread.mesh.nearby.clear();
    thread.mesh.cutTriangles.clear();
    thread.mesh.sharpEdges.clear();
    const PhBox box = PhBox::fromBounds(solid.getLocalBounds()).transformed(toMesh);
    const PhBounds3 bounds = solid.computeBounds(toMesh, thread.vertexStamps);
    for (const uint32_t index :
         thread.boxCollider.Collide(box, mesh.getModel(), Spatial::ColliderFlag::kNoPrimitiveTests)) {
        const PhTriangle shape = mesh.getTriangle(index);
        if (!bounds.intersects(shape.bounds())) continue;
        CutTriangle triangle = place(index, shape);
        if (triangle.plane.normal.isZero()) continue;
        thread.mesh.nearby.push_back(triangle.shape);
        if (!TrianglePrism(triangle, solid, closeness).cutsSolid()) continue;
        triangle.convexPart = mesh.getConvexPart(index);
        triangle.flatPart = mesh.getFlatPart(index);
        thread.mesh.cutTriangles.push_back(triangle);
        findSharpEdges(triangle);
    }
    std::ranges::sort(thread.mesh.sharpEdges, {}, &SharpEdge::end);
}

void ConvexOnMesh::findSharpEdges(const CutTriangle& triangle) {
    const TriangleIndices& vertices = mesh.getTriangles()[triangle.index];
    for (int k = 0; k < 3; ++k) {
        const PhSegment edge = triangleEdge(triangle.shape, k);
        if (isEdgeActive(mesh.getEdgeFlags(triangle.index), k) && solid.touches(edge, kRimMargin * closeness)) {
            const PhVec3 direction = edge.direction().unit();
            for (const uint32_t end : {vertices[k], vertices[(k + 1) % 3]})
                thread.mesh.sharpEdges.push_back({end, direction});
        }
    }
}

/// The centre of a small solid is hardly above its floor. A push brings it below that, where it would see the underside
/// of a wall that stands there, or of the floor itself.
void ConvexOnMesh::findEye() {
    const PhRay way{front, (solid.center - front).unit()};
    for (const CutTriangle& triangle : thread.mesh.cutTriangles) {
        const float height = triangle.plane.distance(eye);
        if (height > 0) continue;
        const auto hit = PhIntersectRayWithTriangle(way, triangle.shape, TriangleSides::kFrontOnly);
        if (hit && hit->distance >= 0) eye += triangle.plane.normal * (kRimMargin * closeness - height);
    }
}

/// Whether the triangle is the far side of a wall or plate: the fronts of others, which need not cut the solid, hide
/// from the solid's centre the piece that the triangle would push. Its plane does not tell: beyond a convex bend or the
/// rim of a plate, the centre is in front of the underside too, which would hold down the end that is still on top.
bool ConvexOnMesh::isFarSide(const CutTriangle& triangle) const {
    const PhVec3& normal = triangle.plane.normal;
    const LowArray<Facing>& facings = thread.mesh.facings;
    const auto isOtherSide = [&](const Facing& other) { return dot(other.normal, normal) < kOppositeCosine; };
    const auto mayHide = [&](const Facing& other) {
        return other.height > 0 && dot(other.normal, normal) < kHidingCosine;
    };
    if (triangle.plane.distance(eye) <= 0 || std::ranges::none_of(facings, mayHide) ||
        std::ranges::none_of(facings, isOtherSide))
        return false;

    // One visible foot is enough, as the floor before a low step hides the step's lower part. All are drawn in a
    // little, as the next face hides a foot on the triangle's rim.
    constexpr float kInset = 0.1f;
    constexpr float kRounding = 1e-3f;
    LowArray<PhVec3>& feet = thread.mesh.feet;
    feet.clear();
    PhVec3 sum{};
    const auto addFoot = [&](const PhVec3& corner, float height) {
        feet.push_back(corner - normal * height);
        sum += feet.back();
    };
    TrianglePrism::VertexHeights visited;
    visited.fill(kMaxFloat);
    TrianglePrism(triangle, solid, closeness).forEachCorner(TrianglePrism::kAllWalls, visited, addFoot);
    if (feet.empty()) return false;
    const PhVec3 middle = sum / static_cast<float>(feet.size());
    return std::ranges::all_of(feet, [&](const PhVec3& foot) {
        PhRay sight{eye, foot + kInset * (middle - foot) - eye};
        const float distance = sight.dir.unitize();
        return std::ranges::any_of(thread.mesh.nearby, [&](const PhTriangle& other) {
            const auto hit = PhIntersectRayWithTriangle(sight, other, TriangleSides::kFrontOnly);
            return hit && hit->distance >= 0 && hit->distance < (1 - kRounding) * distance;
        });
    });
}

void ConvexOnMesh::dropFarSides() {
    // Each triangle may hide each. A solid that cuts more than this is too large to be clamped in a bend.
    constexpr size_t kMostTriangles = 200;
    LowArray<CutTriangle>& triangles = thread.mesh.cutTriangles;
    if (triangles.size() > kMostTriangles) return;
    for (CutTriangle& triangle : triangles) triangle.pushes = !isFarSide(triangle);
    if (std::erase_if(triangles, [](const CutTriangle& triangle) { return !triangle.pushes; }) > 0) findFacings();
}

/// Keeps the triangles that have the solid's centre in front, and those that it has only just sunk through.
void ConvexOnMesh::dropBackFaces() {
    LowArray<CutTriangle>& triangles = thread.mesh.cutTriangles;
    const auto heightOver = [&](const CutTriangle& triangle) { return triangle.plane.distance(eye); };
    const auto mayHaveSunk = [&](float height) { return height <= 0 && height > -sinkAllowance; };
    if (std::ranges::any_of(triangles, [](float height) { return height <= 0; }, heightOver)) {
        findEye();
        findFacings();
        dropFarSides();
    }

    for (CutTriangle& triangle : triangles) {
        const float height = heightOver(triangle);
        const auto isNearSideOfSameWall = [&](const Facing& other) {
            return dot(other.normal, triangle.plane.normal) < kOppositeCosine && other.height > height;
        };
        triangle.pushes =
            height > 0 || (mayHaveSunk(height) && std::ranges::none_of(thread.mesh.facings, isNearSideOfSameWall));
    }
    std::erase_if(triangles, [](const CutTriangle& triangle) { return !triangle.pushes; });
}

/// Of the triangles that face about the same way, keeps the one that the eye is highest above.
void ConvexOnMesh::findFacings() {
    constexpr float kSteps = 4;
    LowArray<Facing>& facings = thread.mesh.facings;
    facings.clear();
    for (const CutTriangle& triangle : thread.mesh.cutTriangles) {
        const PhVec3& normal = triangle.plane.normal;
        const auto rounded = [&](int axis) { return static_cast<int>(std::lround(kSteps * normal[axis])); };
        facings.push_back({{rounded(0), rounded(1), rounded(2)}, triangle.plane.distance(eye), normal});
    }
    std::ranges::sort(facings, [](const Facing& a, const Facing& b) {
        return std::tie(a.direction, b.height) < std::tie(b.direction, a.height);
    });
    const auto repeated = std::ranges::unique(facings, {}, &Facing::direction);
    facings.erase(repeated.begin(), repeated.end());
}

/// An edge of another part counts too if it ends on this one: the solid may be hanging over that corner.
std::span<const PhVec3> ConvexOnMesh::sharpDirectionsOf(Triangles part) {
    LowArray<PhVec3>& directions = thread.mesh.edgeDirections;
    directions.clear();
    if (thread.mesh.sharpEdges.empty()) return {};
    for (const CutTriangle& triangle : part) {
        for (const uint32_t vertex : mesh.getTriangles()[triangle.index]) {
            for (const SharpEdge& edge : std::ranges::equal_range(thread.mesh.sharpEdges, vertex, {}, &SharpEdge::end))
                LowAddUniqueDirection(directions, edge.direction);
        }
    }
    return directions;
}

/// The solid's pose before the last step, in its frame of now.
PhMat34 ConvexOnMesh::findFormerPose() const {
    auto [solidBefore, meshBefore] = motion.turnBack(poses, 1);
    solidBefore.t -= motion.way;
    return toMesh.inverseTimes(meshBefore.inverseTimes(solidBefore));
}

/// A face that carried the solid in the last step goes on to do so up to its rim, and farther if no other way out can
/// be the one that it came in.
PartAxis ConvexOnMesh::findAxis(Triangles part) {
    // A solid that cuts no active edge has come in through faces alone. Any other way out would be a snag on a seam.
    const std::span<const PhVec3> sharpDirections = sharpDirectionsOf(part);
    if (sharpDirections.empty()) return {};
    const PartAxis axis =
        findPartAxis(solid, part, sharpDirections, closeness, rim, findFormerPose(), thread.vertexStamps);
    if (axis.kind == PartAxis::Kind::kEachTriangle || rim.isSettling(axis.direction, axis.depth)) return axis;
    for (const Entry& entry : std::span(lastStep.entries).first(lastStep.count)) {
        if (mesh.getConvexPart(entry.triangle) != part.front().convexPart) continue;
        const bool isFlat = entry.polygon == Entry::kNoPolygon;
        const PhVec3 direction = isFlat ? place(entry.triangle, mesh.getTriangle(entry.triangle)).plane.normal
                                        : -solid.polygons[entry.polygon].plane.normal;
        if (!RimRule::areAcross(dot(axis.direction, direction))) continue;
        const float depth = measurePartDepth(solid, part, direction, thread.vertexStamps);
        if (!rim.isStillCarrying(depth) && !axis.isDetour) continue;
        return {isFlat ? PartAxis::Kind::kTriangle : PartAxis::Kind::kPolygon, direction, depth, entry.polygon};
    }
    return axis;
}

/// The triangles that the solid lies on, if they can be a floor over another part.
void ConvexOnMesh::findFloors() {
    LowArray<const CutTriangle*>& floors = thread.mesh.floors;
    floors.clear();
    const LowArray<CutTriangle>& triangles = thread.mesh.cutTriangles;
    if (triangles.empty() || triangles.front().convexPart == triangles.back().convexPart) return;
    for (const CutTriangle& triangle : triangles) {
        const PhVec3& up = triangle.plane.normal;
        if (rim.isAtRim(measurePartDepth(solid, {&triangle, 1}, up, thread.vertexStamps))) floors.push_back(&triangle);
    }
}

/// Whether the part is a wall below a floor that goes on over it. A solid on the floor is a little deep in both, and
/// would catch on the wall.
bool ConvexOnMesh::endsBelowFloor(Triangles part) const {
    const auto isFloor = [&](const CutTriangle* other) {
        const PhVec3& up = other->plane.normal;
        const auto isOver = [&](const CutTriangle& triangle) {
            return RimRule::areAcross(dot(triangle.plane.normal, up)) &&
                   !rim.isAtRim(measurePartDepth(solid, {other, 1}, triangle.plane.normal, thread.vertexStamps));
        };
        return std::ranges::all_of(part, isOver) && rim.isAtRim(measurePartDepth(solid, part, up, thread.vertexStamps));
    };
    return std::ranges::any_of(thread.mesh.floors, isFloor);
}

/// A floor of another part that goes on in this one.
const CutTriangle* ConvexOnMesh::findFloorOnLevelOf(Triangles part) const {
    for (const CutTriangle* floor : thread.mesh.floors) {
        const auto isOnLevel = [&](const CutTriangle& triangle) {
            return isSmooth(triangle.plane.normal, floor->plane.normal) &&
                   std::fabs(triangle.plane.distance(floor->shape.verts[0])) < kRimMargin * closeness;
        };
        if (floor->convexPart != part.front().convexPart && std::ranges::any_of(part, isOnLevel)) return floor;
    }
    return nullptr;
}

/// Whether that is the shortest way out of a wall only because the solid is thin: the floor would throw it back up.
bool ConvexOnMesh::leadsIntoFloor(const PartAxis& axis) const {
    if (axis.kind != PartAxis::Kind::kPolygon && axis.kind != PartAxis::Kind::kEdges) return false;
    if (!rim.leadsDown(axis.direction)) return false;
    return std::ranges::any_of(thread.mesh.cutTriangles, [&](const CutTriangle& floor) {
        return rim.isGround(floor.plane.normal) && dot(floor.plane.normal, axis.direction) < kOppositeCosine;
    });
}

void ConvexOnMesh::contactPart(Triangles part) {
    if (endsBelowFloor(part)) return;
    if (const CutTriangle* floor = findFloorOnLevelOf(part)) {
        // Nothing of a convex part is above its top, so it can only carry.
        for (const CutTriangle& triangle : part) {
            if (isSmooth(triangle.plane.normal, floor->plane.normal)) thread.mesh.faces.push_back(&triangle);
        }
        return;
    }
    PartAxis axis = findAxis(part);
    if (leadsIntoFloor(axis)) axis.kind = PartAxis::Kind::kEachTriangle;
    switch (axis.kind) {
        case PartAxis::Kind::kNone: break;
        case PartAxis::Kind::kEachTriangle:
            for (const CutTriangle& triangle : part) thread.mesh.faces.push_back(&triangle);
            break;
        case PartAxis::Kind::kTriangle:
            for (const CutTriangle& triangle : part) {
                if (isSmooth(triangle.plane.normal, axis.direction)) thread.mesh.faces.push_back(&triangle);
            }
            break;
        case PartAxis::Kind::kPolygon:
            for (const CutTriangle& triangle : part) {
                contactAndRemember(triangle, {triangle.index, static_cast<uint8_t>(axis.polygon), 0});
            }
            break;
        case PartAxis::Kind::kEdges:
            // Such an axis turns with both shapes, so it has to be found anew in every step.
            memory.relativePose.reset();
            for (const CutTriangle& triangle : part) clip(triangle, axis.polygon, axis.direction);
            break;
    }
}

void ConvexOnMesh::contactFaces() {
    LowArray<DirectedEdge>& edges = thread.mesh.faceEdges;
    edges.clear();
    for (const CutTriangle* triangle : thread.mesh.faces) {
        const auto [a, b, c] = mesh.getTriangles()[triangle->index];
        edges.insert(edges.end(), {{{a, b}, triangle}, {{b, c}, triangle}, {{c, a}, triangle}});
    }
    std::ranges::sort(edges, {}, &DirectedEdge::vertices);

    for (const CutTriangle* triangle : thread.mesh.faces) {
        TrianglePrism::Walls walls = 0;
        for (int k = 0; k < 3; ++k) walls |= needsContactsOnWall(*triangle, k) << k;
        contactAndRemember(*triangle, {triangle->index, Entry::kNoPolygon, walls});
    }
}

/// Where the solid goes on under a smooth neighbour, the seam carries it only if that is a ridge, and one of the two
/// triangles is enough to say so.
bool ConvexOnMesh::needsContactsOnWall(const CutTriangle& triangle, int k) const {
    const TriangleIndices& vertices = mesh.getTriangles()[triangle.index];
    const std::array reversed{vertices[(k + 1) % 3], vertices[k]};
    const auto twin = std::ranges::lower_bound(thread.mesh.faceEdges, reversed, {}, &DirectedEdge::vertices);
    if (twin == thread.mesh.faceEdges.end() || twin->vertices != reversed) return true;

    const PhVec3& neighbourNormal = twin->triangle->plane.normal;
    if (!isSmooth(triangle.plane.normal, neighbourNormal)) return true;
    const PhSegment edge = triangleEdge(triangle.shape, k);
    return reversed[0] < reversed[1] &&
           dot(wallOnEdge(edge.p0, edge.p1, triangle.plane.normal).normal, neighbourNormal) > kMinRidgeSine;
}

void ConvexOnMesh::contactAndRemember(const CutTriangle& triangle, const Entry& entry) {
    const Entry found = contact(triangle, entry);
    if (memory.count < memory.entries.size()) {
        memory.entries[memory.count++] = found;
    } else {
        memory.relativePose.reset();
    }
}

/// Returns the entry without the walls that the solid does not reach.
Entry ConvexOnMesh::contact(const CutTriangle& triangle, Entry entry) {
    if (entry.polygon != Entry::kNoPolygon) {
        clip(triangle, entry.polygon, -solid.polygons[entry.polygon].plane.normal);
        return entry;
    }

    const PhVec3& normal = triangle.plane.normal;
    if (!isSmooth(std::exchange(reportedNormal, normal), normal)) reported.fill(kMaxFloat);
    const auto report = [&](const PhVec3& point, float separation) {
        contacts.add(point, normal, separation, triangle.index);
    };
    entry.walls = TrianglePrism(triangle, solid, closeness).forEachCorner(entry.walls, reported, report);
    return entry;
}

void ConvexOnMesh::clip(const CutTriangle& triangle, uint32_t polygon, const PhVec3& normal) {
    thread.clipper.setIncident(triangle.shape);
    thread.clipper.LowContactPolygonPolygon(
        solid, solid.polygons[polygon], -normal, closeness,
        [&](const PhVec3& point, float separation) { contacts.add(point, normal, separation, triangle.index); });
}

/// Lifts a solid by its middle, so that it does not begin to spin, and lays it on the side that it fell on.
void liftOut(const LowConvexInterface& solid, const PhMat34& solidPose, const MeshPassage& passage,
             const PhMat34& meshPose, LowContactCallback& callback) {
    ContactWriter contacts(callback, meshPose);
    const PhMat34 toMesh = meshPose.inverseTimes(solidPose);
    const PhVec3& up = passage.plane.normal;
    const PhVec3 center = toMesh.transform(solid.center);
    contacts.addRound({center, solid.getHalfThickness()}, up, passage.plane.distance(center), passage.triangle);
    for (const uint8_t vertex : solid.polygons[solid.selectPolygon(toMesh.inverseRotate(-up))].vertexRefs) {
        const PhVec3 corner = toMesh.transform(solid.vertices[vertex]);
        const float height = passage.plane.distance(corner);
        if (height < 0) contacts.add(corner, up, height, passage.triangle);
    }
}

}  // namespace

bool LowCollideConvexMesh(const LowConvexInterface& solid, const PhMat34& solidPose, const InternalTriangleMesh& mesh,
                          const PhMat34& meshPose, LowContactCallback& callback,
                          const LowContactMethodContext& context) {
    if (!mesh.hasParts()) return false;
    const PhVec3 center = meshPose.inverseTransform(solidPose.transform(solid.center));
    const float halfThickness = solid.getHalfThickness();
    const MeshPassages passages = MeshPassageFinder(mesh, meshPose, context).find(center, halfThickness);
    if (passages.empty()) return ConvexOnMesh(solid, solidPose, mesh, meshPose, callback, context).collide();
    for (const MeshPassage& passage : passages) liftOut(solid, solidPose, passage, meshPose, callback);
    return true;
}

}  // namespace ph
