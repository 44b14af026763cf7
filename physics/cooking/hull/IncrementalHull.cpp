/*
 * Builds a convex hull by growing a tetrahedron. Four far-apart points make the first solid, and
 * then the point that rises highest above a face is added again and again, until none rises by
 * more than epsilon or the vertex limit is reached. Adding a point replaces the faces it can see
 * by new ones that join their edges to it. Dead faces keep their place in the list, so face
 * indices stay valid. If the links between faces ever disagree, `tangled` is set, growth stops and
 * there is no hull.
 */
#include "physics/cooking/hull/IncrementalHull.h"

#include "physics/cooking/hull/PointCleanup.h"
#include "physics/foundation/math/BoundingVolumes.h"
#include "physics/foundation/math/Frames.h"

namespace ph {
namespace {

// With a diagonal of 10, epsilon starts at 0.01 and the plane tolerance is 0.0001.
constexpr float kEpsilonPerDiagonal = 0.001f;
/// Keeps a thin plate from passing for the first tetrahedron in it.
constexpr float kEpsilonPerThickness = 0.1f;
/// The fraction of epsilon within which a point counts as lying in a plane.
constexpr float kPlaneTolerance = 0.01f;
/// In units of the coordinates' rounding error.
constexpr float kFlatness = 16;

/// Off every axis and diagonal, so that a box has one extreme corner.
constexpr PhVec3 kFirstDirection{0.01f, 0.02f, 1};

template <typename Measure>
uint32_t indexOfLargest(std::span<const PhVec3> points, Measure measure) {
    // The first of equal values wins, and 0 is returned when no value compares as larger.
    uint32_t best = 0;
    float largest = -kMaxFloat;
    for (uint32_t index = 0; index < points.size(); ++index) {
        const float value = measure(points[index]);
        if (value > largest) {
            largest = value;
            best = index;
        }
    }
    return best;
}

}  // namespace

// A vertex limit of 0 means no limit. The mesh takes the given points, not the centred copies that
// the hull works on, and also holds those that are no corners of it. For a flat cloud they are the
// spread points.
std::optional<IndexedMesh> IncrementalHull::compute(GeoScratch<PhVec3> points, uint32_t vertexLimit) {
    if (points.empty()) return std::nullopt;
    IncrementalHull hull(points);
    Simplex simplex = hull.findSimplex();
    // Written as a negation so that a height that is not a number also counts as flat.
    if (!(simplex.height > hull.flatness)) {
        hull.spread(points, simplex);
        // The spread moves or replaces the points, so bounds, tolerances and simplex must be found
        // afresh.
        hull = IncrementalHull(points);
        simplex = hull.findSimplex();
    }
    if (!(simplex.height > hull.flatness) || !hull.grow(simplex, vertexLimit)) return std::nullopt;

    IndexedMesh mesh{std::move(points)};
    for (const Face& face : hull.faces) {
        if (face.alive) mesh.triangles.push_back(face.vertices);
    }
    return mesh;
}

IncrementalHull::IncrementalHull(std::span<const PhVec3> cloud)
    : points(cloud.begin(), cloud.end()), heights(cloud.size()), isVertex(cloud.size()) {
    const PhBounds3 bounds = PhPointsAABB(cloud);
    // Coordinates around zero lose less to rounding when the cloud is far from the origin.
    for (PhVec3& point : points) point -= bounds.center();
    epsilon = distance(bounds.min, bounds.max) * kEpsilonPerDiagonal;
    flatness = geometricEpsilonOf(bounds) * kFlatness;
}

/// When a whole face or edge of the cloud lies farthest along the unit direction, this is one of its corners.
uint32_t IncrementalHull::findExtreme(const PhVec3& direction) {
    std::ranges::transform(points, heights.begin(), [&](const PhVec3& point) { return dot(point, direction); });
    const auto highest = std::ranges::max_element(heights);
    const PhVec3& top = points[highest - heights.begin()];
    // Points within this band count as equally high. Of those, the one farthest from the top is
    // taken, since a point in the middle of a face would make a needless vertex.
    const float level = *highest - epsilon * kPlaneTolerance;
    uint32_t extreme = 0;
    float farthest = -1;
    for (uint32_t index = 0; index < points.size(); ++index) {
        if (heights[index] < level || distanceSquared(points[index], top) <= farthest) continue;
        farthest = distanceSquared(points[index], top);
        extreme = index;
    }
    return extreme;
}

// Takes an extreme point, the point farthest from it, the one farthest from their line and the one
// farthest from the plane of the three. The height is capped by the width, so a cloud along a line
// counts as flat too.
IncrementalHull::Simplex IncrementalHull::findSimplex() {
    const uint32_t first = findExtreme(kFirstDirection.unit());
    const PhVec3 origin = points[first];
    const uint32_t second = indexOfLargest(points, [&](const PhVec3& point) { return distanceSquared(point, origin); });

    const PhVec3 along = (points[second] - origin).unit();
    const auto offLine = [&](const PhVec3& point) { return cross(along, point - origin); };
    const uint32_t third = indexOfLargest(points, [&](const PhVec3& point) { return offLine(point).lengthSquared(); });

    const PhVec3 normal = offLine(points[third]).unit();
    const auto offPlane = [&](const PhVec3& point) { return dot(normal, point - origin); };
    const uint32_t fourth = indexOfLargest(points, [&](const PhVec3& point) { return std::fabs(offPlane(point)); });

    const float width = offLine(points[third]).length();
    Simplex simplex{{first, second, third, fourth}, width, std::min(width, std::fabs(offPlane(points[fourth])))};
    // Puts the fourth corner in front of the first three, as the windings in `grow` expect.
    if (offPlane(points[fourth]) < 0) std::swap(simplex.corners[0], simplex.corners[1]);
    return simplex;
}

void IncrementalHull::spread(GeoScratch<PhVec3>& cloud, const Simplex& flat) const {
    const PhTriangle base = triangleAt({flat.corners[0], flat.corners[1], flat.corners[2]}, cloud);
    const auto thicknessFor = [&](float extent) { return std::max(extent * kFlatCloudThickness, 2 * flatness); };
    // The cloud has a width but no height: each point becomes two, one on either side of the
    // plane.
    if (flat.width > flatness) {
        const PhVec3 lift = base.unitNormal() * thicknessFor(flat.width);
        const size_t count = cloud.size();
        for (size_t index = 0; index < count; ++index) {
            cloud.push_back(cloud[index] + lift);
            cloud[index] -= lift;
        }
        return;
    }

    // The cloud is a line or a single point: a box around its two farthest points replaces it. At
    // length 0 the box is a cube along the axes' X direction.
    const PhSegment line{base.verts[0], base.verts[1]};
    const float length = line.direction().length();
    const PhVec3 along = length > 0 ? line.direction() / length : kAxisX;
    const auto [side, up] = PhBuildPerpendicularAxes(along);
    const float thickness = thicknessFor(length);
    const PhBox box{
        line.center(), {std::max(length / 2, thickness), thickness, thickness}, PhMat33::fromColumns(along, side, up)};
    const std::array<PhVec3, 8> corners = box.corners();
    cloud.assign(corners.begin(), corners.end());
}

bool IncrementalHull::grow(const Simplex& simplex, uint32_t vertexLimit) {
    epsilon = std::min(epsilon, simplex.height * kEpsilonPerThickness);
    const auto [p0, p1, p2, p3] = simplex.corners;
    // Lies within the first tetrahedron and so within each later hull, which lets `isMisshapen`
    // recognise a flipped face.
    inside = (points[p0] + points[p1] + points[p2] + points[p3]) / 4;
    // Face n is the one without corner n, and each neighbour is listed in the place of the vertex
    // opposite the shared edge.
    addFace({p2, p3, p1}, {2, 3, 1});
    addFace({p3, p2, p0}, {3, 2, 0});
    addFace({p0, p1, p3}, {0, 1, 3});
    addFace({p1, p0, p2}, {1, 0, 2});
    // Must come before the search for apexes, which skips points already used.
    for (const uint32_t corner : simplex.corners) isVertex[corner] = true;
    findApexes(0);

    // The count starts at the tetrahedron's four corners, so a limit below 4 still gives a
    // tetrahedron.
    for (uint32_t count = 4; (vertexLimit == 0 || count < vertexLimit) && !tangled; ++count) {
        const uint32_t apex =
            std::ranges::max_element(faces, {}, [](const Face& face) { return face.alive ? face.rise : -1; })->apex;
        if (apex == kNone) break;
        const size_t firstNew = faces.size();
        addVertex(apex);
        // Older faces keep their apexes. A face's own apex is well in front of it, so once that
        // point is added the face is gone.
        findApexes(firstNew);
    }
    return !tangled;
}

void IncrementalHull::addVertex(uint32_t vertex) {
    isVertex[vertex] = true;
    const auto firstNew = static_cast<uint32_t>(faces.size());
    // Runs over the old faces only; those that `extrude` appends start at `firstNew`.
    for (uint32_t face = firstNew; face-- > 0 && !tangled;) {
        if (faces[face].alive && isInFront(points[vertex], faces[face])) extrude(face, vertex);
    }

    // A new face that is a sliver, or has flipped, goes away when the old face behind it is extruded as well.
    for (auto face = static_cast<uint32_t>(faces.size()); face-- > firstNew && !tangled;) {
        if (!faces[face].alive || !isMisshapen(faces[face])) continue;
        // Neighbour 0 lies across the edge opposite the new vertex. The scan then restarts, as new
        // faces were added and others may have died. It ends because each extrusion uses up a face
        // without the vertex.
        extrude(faces[face].neighbours[0], vertex);
        face = static_cast<uint32_t>(faces.size());
    }
}

void IncrementalHull::findApexes(size_t firstFace) {
    for (Face& face : std::span(faces).subspan(firstFace)) {
        if (!face.alive) continue;
        const uint32_t apex = findExtreme(face.normal);
        const float rise = dot(face.normal, points[apex] - points[face.vertices[0]]);
        // Without an apex the face is final unless a later vertex removes it.
        if (isVertex[apex] || rise <= epsilon) continue;
        face.apex = apex;
        face.rise = rise;
    }
}

// The margin keeps points that lie in the plane, up to rounding, from extruding the face.
bool IncrementalHull::isInFront(const PhVec3& point, const Face& face) const {
    return dot(face.normal, point - points[face.vertices[0]]) > epsilon * kPlaneTolerance;
}

bool IncrementalHull::isMisshapen(const Face& face) const {
    constexpr float kLeastArea = 0.1f;
    return isInFront(inside, face) ||
           triangleAt(face.vertices, points).scaledNormal().length() < square(epsilon) * kLeastArea;
}

void IncrementalHull::addFace(const TriangleIndices& vertices, const TriangleIndices& neighbours) {
    faces.push_back({vertices, neighbours, triangleAt(vertices, points).unitNormal()});
}

/// Replaces a face by the three that join its edges to the vertex.
void IncrementalHull::extrude(uint32_t face, uint32_t vertex) {
    // A copy, because adding faces can move the list.
    const Face old = faces[face];
    tangled |= !old.alive || old.has(vertex);
    if (tangled) return;

    const auto first = static_cast<uint32_t>(faces.size());
    for (uint32_t k = 0; k < 3; ++k) {
        const uint32_t a = old.vertices[(k + 1) % 3];
        const uint32_t b = old.vertices[(k + 2) % 3];
        // For k = 0 the face is the vertex with old corners 1 and 2. Its neighbours are the old
        // one across that edge and the two sister faces.
        addFace({vertex, a, b}, {old.neighbours[k], first + (k + 1) % 3, first + (k + 2) % 3});
        neighbourAcross(old.neighbours[k], a, b) = first + k;
    }
    for (uint32_t added = first; added < first + 3; ++added) {
        // If the face behind also holds the vertex, both have the same three corners and form a
        // wall inside the solid.
        const uint32_t behind = faces[added].neighbours[0];
        if (faces[behind].has(vertex)) removeBackToBack(added, behind);
    }
    faces[face].alive = false;
}

/// Two faces with the same vertices cancel, and their neighbours close ranks.
void IncrementalHull::removeBackToBack(uint32_t first, uint32_t second) {
    for (size_t k = 0; k < 3; ++k) {
        const uint32_t a = faces[first].vertices[(k + 1) % 3];
        const uint32_t b = faces[first].vertices[(k + 2) % 3];
        // Both links are read before either is written. On the edge where the two faces adjoin
        // each other, this merely writes back the links they had.
        const uint32_t beyondFirst = neighbourAcross(first, a, b);
        const uint32_t beyondSecond = neighbourAcross(second, a, b);
        neighbourAcross(beyondFirst, a, b) = beyondSecond;
        neighbourAcross(beyondSecond, a, b) = beyondFirst;
    }
    faces[first].alive = faces[second].alive = false;
}

// The place of a neighbour is that of the opposite vertex: the edge between corners 0 and 1
// belongs to neighbour 2. A missing edge sets `tangled` but still yields a valid place to write
// to. The reference holds only until the next face is added.
uint32_t& IncrementalHull::neighbourAcross(uint32_t face, uint32_t a, uint32_t b) {
    const std::optional<int> slot = edgeSlot(faces[face].vertices, a, b);
    tangled |= !slot;
    return faces[face].neighbours[2 - slot.value_or(0)];
}

}  // namespace ph
