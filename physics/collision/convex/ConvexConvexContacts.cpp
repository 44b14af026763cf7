#include "physics/collision/ContactWriter.h"
#include "physics/collision/LowContactCache.h"
#include "physics/collision/RimRule.h"
#include "physics/collision/convex/ConvexContacts.h"

namespace ph {
namespace {

/// One solid of a pair, and how it sees the other.
struct Side {
    const LowConvexInterface& solid;
    const LowConvexInterface& other;
    const PhMat34& toWorld;
    PhMat34 fromOther;
    bool isFirst;
};

/// A direction out of one solid, in its frame, and how far the other has to move along it to be clear.
struct FaceAxis {
    PhVec3 direction;
    float depth = kMaxFloat;
    uint32_t polygon = 0;
};

struct FaceAxes {
    FaceAxis shallowest;
    FaceAxis deepestAtRim;  ///< With a depth of 0 if there is none.
};

struct EdgeAxis {
    PhVec3 direction;
    float depth = kMaxFloat;
    const HullEdge* ownEdge = nullptr;
    const HullEdge* otherEdge = nullptr;
};

class ConvexPair {
public:
    ConvexPair(const LowConvexInterface& a, const PhMat34& poseA, const LowConvexInterface& b, const PhMat34& poseB,
               LowContactCallback& target, const LowContactMethodContext& context)
        : first{a, b, poseA, poseA.inverseTimes(poseB), true},
          second{b, a, poseB, first.fromOther.inverse(), false},
          callback(target),
          size(std::min(a.getSize(), b.getSize())),
          closeness(context.closeness(size)),
          rim(context.restDepth, poseA.inverseRotate(context.settling)),
          scratch(context.threadCache),
          memory(context.pairCache.getFeatures<LowConvexCacheBlock>()) {}

    bool isStillApart() const;
    bool collide();

private:
    bool search(const PhPose& relativePose, const PhVec3& lastAxis);
    bool checkRims(const FaceAxes& ofFirst, const FaceAxes& ofSecond, const PhVec3& lastAxis);
    float overlapAlong(const Side& side, const PhVec3& direction) const;
    FaceAxes LowTestFaces(const Side& side) const;
    EdgeAxis LowTestEdges(const FaceAxis& faceOfFirst, const FaceAxis& faceOfSecond) const;
    void addOtherCorners(const Side& side, uint32_t reference, uint32_t incident, const PhVec3& direction,
                         ContactWriter& contacts) const;
    bool clip(const LowConvexCacheBlock::Faces& faces) const;
    bool clip(const EdgeAxis& edges) const;
    bool clip(const Side& side, uint32_t reference, uint32_t incident, const PhVec3& direction) const;

    bool leadsPastRim(const PhVec3& direction) const {
        return !carryingAxis.isZero() && RimRule::areAcross(dot(direction, carryingAxis));
    }

    /// Turns a direction out of the side's solid into one out of the first.
    PhVec3 seenFromFirst(const Side& side, const PhVec3& direction) const {
        return side.isFirst ? direction : -first.fromOther.rotate(direction);
    }

    /// Remembers a direction in the first solid's frame along which the pair is apart.
    bool separate(const PhVec3& axis) {
        memory.separatingAxis = axis;
        return false;
    }

    const Side first;
    const Side second;
    LowContactCallback& callback;
    const float size;  ///< Of the smaller solid.
    const float closeness;
    const RimRule rim;
    LowContactCache& scratch;
    LowConvexCacheBlock& memory;
    PhVec3 carryingAxis;  ///< In the first solid's frame. Unless it is zero, no way out across it counts.
};

PhVec3 towardOther(const Side& side) {
    return side.fromOther.transform(side.other.center) - side.solid.center;
}

PhVec3 directionOf(const Polyhedron& solid, const HullEdge& edge) {
    return solid.vertices[edge.vertices[1]] - solid.vertices[edge.vertices[0]];
}

/// An edge that lies wholly in front of one of the other solid's polygons cannot touch that solid.
void collectEdgesBehind(const Side& side, uint32_t polygonOfOther, LowArray<const HullEdge*>& edges) {
    const PhPlane plane = side.other.polygons[polygonOfOther].plane.transformed(side.fromOther);
    const auto isBehind = [&](uint8_t vertex) { return plane.distance(side.solid.vertices[vertex]) <= 0; };
    edges.clear();
    for (const HullEdge& edge : side.solid.edges) {
        if (std::ranges::any_of(edge.vertices, isBehind)) edges.push_back(&edge);
    }
}

float ConvexPair::overlapAlong(const Side& side, const PhVec3& direction) const {
    return side.solid.project(direction, scratch.vertexStamps).max -
           side.other.project(direction, side.fromOther, scratch.vertexStamps).min;
}

bool ConvexPair::isStillApart() const {
    return overlapAlong(first, memory.separatingAxis.isZero() ? towardOther(first) : memory.separatingAxis) < 0;
}

/// The polygon that the other solid has sunk into least, or the first that it is clear of.
FaceAxes ConvexPair::LowTestFaces(const Side& side) const {
    const PhVec3 offset = towardOther(side);
    FaceAxes best{.deepestAtRim = {.depth = 0}};
    for (uint32_t index = 0; index < side.solid.polygons.size() && best.shallowest.depth >= 0; ++index) {
        const PhPlane& plane = side.solid.polygons[index].plane;
        if (dot(plane.normal, offset) < 0) continue;
        const float depth = -plane.d - side.other.project(plane.normal, side.fromOther, scratch.vertexStamps).min;
        const FaceAxis axis{plane.normal, depth, index};
        if (depth >= 0 && leadsPastRim(seenFromFirst(side, plane.normal))) continue;
        if (depth < best.shallowest.depth) best.shallowest = axis;
        if (rim.isAtRim(depth) && depth >= best.deepestAtRim.depth) best.deepestAtRim = axis;
    }
    return best;
}

/// The same for the axes across an edge of each solid, seen from the first.
EdgeAxis ConvexPair::LowTestEdges(const FaceAxis& faceOfFirst, const FaceAxis& faceOfSecond) const {
    auto& [ownEdges, otherEdges] = scratch.nearEdges;
    collectEdgesBehind(first, faceOfSecond.polygon, ownEdges);
    collectEdgesBehind(second, faceOfFirst.polygon, otherEdges);

    EdgeAxis best;
    for (const HullEdge* otherEdge : otherEdges) {
        const PhVec3 across = first.fromOther.rotate(directionOf(second.solid, *otherEdge));
        for (const HullEdge* ownEdge : ownEdges) {
            // Two edges can meet first only if each is on its solid's outline, and they face each other.
            const auto outward = first.solid.outlineNormal(*ownEdge, across);
            if (!outward) continue;
            const auto opposed =
                second.solid.outlineNormal(*otherEdge, second.fromOther.rotate(directionOf(first.solid, *ownEdge)));
            if (!opposed || dot(*outward, first.fromOther.rotate(*opposed)) > 0) continue;

            const float depth = overlapAlong(first, *outward);
            if (depth >= 0 && leadsPastRim(*outward)) continue;
            if (depth < best.depth) best = {*outward, depth, ownEdge, otherEdge};
            if (depth < 0) return best;
        }
    }
    return best;
}

/// Whether the solid is as high as it is wide, and aslant too, as a ball, a wheel or a lying bottle.
bool mayRoll(const LowConvexInterface& solid, const PhVec3& up, VertexStamps& stamps) {
    constexpr float kRound = 1.2f;
    const PhVec3 extents = solid.getLocalBounds().extents();
    const int upright = largestAxis(absolute(up));
    const auto isRound = [&](int axis) {
        PhVec3 aslant;
        aslant[upright] = aslant[axis] = std::sqrt(0.5f);
        const Projection shadow = solid.project(aslant, stamps);
        const auto [least, most] = std::minmax({extents[upright], extents[axis], (shadow.max - shadow.min) / 2});
        return most < kRound * least;
    };
    return isRound((upright + 1) % 3) || isRound((upright + 2) % 3);
}

/// A rounded solid lies on more than one polygon. With contacts on a single one, a small solid would tip to the next in
/// each step.
void ConvexPair::addOtherCorners(const Side& side, uint32_t reference, uint32_t incident, const PhVec3& direction,
                                 ContactWriter& contacts) const {
    const HullPolygon& polygon = side.solid.polygons[reference];
    const PhPlane plane = polygon.plane.transformed((side.isFirst ? second : first).fromOther);
    const std::span<const uint8_t> clipped = side.other.polygons[incident].vertexRefs;
    for (uint32_t index = 0; index < side.other.vertices.size(); ++index) {
        const float height = plane.distance(side.other.vertices[index]);
        if (height >= 0 || std::ranges::find(clipped, index) != clipped.end()) continue;
        const PhVec3 corner = side.fromOther.transform(side.other.vertices[index]);
        if (!LowPointInConvexPolygon(corner, side.solid, polygon)) continue;
        contacts.add(corner, side.isFirst ? -direction : direction, height / dot(polygon.plane.normal, direction));
    }
}

bool ConvexPair::clip(const Side& side, uint32_t reference, uint32_t incident, const PhVec3& direction) const {
    ContactWriter contacts(callback, side.toWorld);
    const PhVec3 normal = side.isFirst ? -direction : direction;
    scratch.clipper.setIncident(side.other, side.other.polygons[incident], side.fromOther);
    scratch.clipper.LowContactPolygonPolygon(
        side.solid, side.solid.polygons[reference], direction, closeness,
        [&](const PhVec3& point, float separation) { contacts.add(point, normal, separation); });
    if (!contacts.wroteAny()) return false;
    if (!mayRoll(side.other, side.fromOther.inverseRotate(direction), scratch.vertexStamps))
        addOtherCorners(side, reference, incident, direction, contacts);
    return true;
}

bool ConvexPair::clip(const LowConvexCacheBlock::Faces& faces) const {
    const Side& side = faces.firstIsReference ? first : second;
    return clip(side, faces.reference, faces.incident, side.solid.polygons[faces.reference].plane.normal);
}

bool ConvexPair::clip(const EdgeAxis& edges) const {
    const PhVec3 opposed = second.fromOther.rotate(-edges.direction);
    return clip(first, first.solid.selectPolygonAt(*edges.ownEdge, edges.direction),
                second.solid.selectPolygonAt(*edges.otherEdge, opposed), edges.direction);
}

/// Returns false if the solids have no more than their rims in each other, unless one lies there on the other. Then
/// `carryingAxis` is that of the face that carries.
bool ConvexPair::checkRims(const FaceAxes& ofFirst, const FaceAxes& ofSecond, const PhVec3& lastAxis) {
    const auto seen = [&](FaceAxis axis) {
        axis.direction = seenFromFirst(second, axis.direction);
        return axis;
    };
    const FaceAxis face =
        ofSecond.shallowest.depth < ofFirst.shallowest.depth ? seen(ofSecond.shallowest) : ofFirst.shallowest;
    const FaceAxis rims[] = {ofFirst.deepestAtRim, seen(ofSecond.deepestAtRim)};
    const auto isAcrossFace = [&](const FaceAxis& axis) {
        return axis.depth > 0 && RimRule::areAcross(dot(axis.direction, face.direction));
    };
    const bool areAtRims = std::ranges::any_of(rims, isAcrossFace);

    if (!lastAxis.isZero() && (areAtRims || isAcrossFace({lastAxis})) &&
        rim.isStillCarrying(overlapAlong(first, lastAxis))) {
        carryingAxis = lastAxis;
        return true;
    }
    for (const FaceAxis& axis : rims) {
        if (!isAcrossFace(axis)) continue;
        if (rim.isSettling(face.direction, axis.depth)) carryingAxis = face.direction;
        if (rim.isSettling(axis.direction, face.depth)) carryingAxis = axis.direction;
    }
    return !areAtRims || !carryingAxis.isZero();
}

bool ConvexPair::search(const PhPose& relativePose, const PhVec3& lastAxis) {
    FaceAxes ofFirst = LowTestFaces(first);
    if (ofFirst.shallowest.depth < 0) return separate(ofFirst.shallowest.direction);
    FaceAxes ofSecond = LowTestFaces(second);
    if (ofSecond.shallowest.depth < 0) return separate(seenFromFirst(second, ofSecond.shallowest.direction));
    if (!checkRims(ofFirst, ofSecond, lastAxis)) return false;
    if (!carryingAxis.isZero()) {
        ofFirst = LowTestFaces(first);
        ofSecond = LowTestFaces(second);
    }

    const FaceAxis& faceOfFirst = ofFirst.shallowest;
    const FaceAxis& faceOfSecond = ofSecond.shallowest;
    const Side& side = faceOfSecond.depth < faceOfFirst.depth ? second : first;
    const FaceAxis& face = side.isFirst ? faceOfFirst : faceOfSecond;
    if (face.depth == kMaxFloat) return false;  // The face that carried has turned away.
    const PhVec3 inward = side.fromOther.inverseRotate(-face.direction);

    // When the deepest vertex has gone in through the polygon there is no need to ask the edges.
    const PhVec3 tip = side.fromOther.transform(side.other.vertices[side.other.findSupportVertex(inward)]);
    const bool isConclusive =
        side.solid.contains(tip) && LowPointInConvexPolygon(tip, side.solid, side.solid.polygons[face.polygon]);
    const EdgeAxis edges = isConclusive ? EdgeAxis() : LowTestEdges(faceOfFirst, faceOfSecond);
    if (edges.depth < 0) return separate(edges.direction);

    const LowConvexCacheBlock::Faces faces{relativePose, side.isFirst, static_cast<uint8_t>(face.polygon),
                                           static_cast<uint8_t>(side.other.selectPolygon(inward))};
    if (!isClearlyShallower(edges.depth, face.depth, closeness) && clip(faces)) {
        memory.faces = faces;
    } else if (!edges.ownEdge || !clip(edges)) {
        return false;
    }
    memory.carryingAxis = seenFromFirst(side, face.direction);
    return true;
}

bool ConvexPair::collide() {
    const PhPose relativePose = PhPose::fromMatrix(second.fromOther);
    if (memory.faces && isNearlySamePose(memory.faces->relativePose, relativePose, size) && clip(*memory.faces))
        return true;
    const PhVec3 lastAxis = std::exchange(memory, {}).carryingAxis;
    return search(relativePose, lastAxis);
}

}  // namespace

bool LowCollideConvexConvex(const LowConvexInterface& a, const PhMat34& poseA, const LowConvexInterface& b,
                            const PhMat34& poseB, LowContactCallback& callback,
                            const LowContactMethodContext& context) {
    ConvexPair pair(a, poseA, b, poseB, callback, context);
    uint32_t& wasTouching = context.pairCache.state;
    if (!wasTouching && pair.isStillApart()) return false;
    wasTouching = pair.collide();
    return wasTouching;
}

}  // namespace ph
