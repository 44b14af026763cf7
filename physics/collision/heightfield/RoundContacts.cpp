// Spheres and capsules on a height field.

#include "physics/collision/ContactWriter.h"
#include "physics/collision/RimRule.h"
#include "physics/collision/heightfield/HeightFieldContacts.h"
#include "physics/collision/heightfield/HeightFieldFootprint.h"
#include "physics/collision/heightfield/HeightFieldWalls.h"
#include "physics/geo/Distance.h"

namespace ph {
namespace {

using enum SurfaceFeature::Kind;

/// Closer to the surface than this share of the radius, the way to the centre is no reliable normal.
constexpr float kSunkenShare = 0.1f;

/// The contacts of all that lies within a radius of some centres, which are given in the field's frame.
class RoundContacts : public ContactWriter {
public:
    RoundContacts(float roundRadius, const LowHeightField& surface, const PhMat34& fieldPose,
                  LowContactCallback& receiver, const LowContactMethodContext& context)
        : ContactWriter(receiver, fieldPose),
          radius(roundRadius),
          sinkDepth(context.closeness(roundRadius)),
          rim(context.restDepth),
          field(surface) {}

    void addSphere(const PhVec3& center, bool withEdges) {
        if (const std::optional<float> offset = field.findSolidOffset(center, kSunkenShare * radius)) {
            if (const std::optional<uint32_t> triangle = field.getSolidTriangleAt(center)) {
                leadOut(center, *offset, *triangle);
            } else {
                addWalls(center);
            }
            return;
        }
        if (!field.isInsideExtents(center)) addWalls(center);
        field.getRangeUnder(PhSphere{center, radius}.bounds()).forEachCell([&](uint32_t row, uint32_t column) {
            for (const FeaturePoint& closest : field.findClosestFeatures(row, column, center, withEdges)) {
                addFeature(center, closest);
            }
        });
    }

    void addEdge(const PhSegment& axis, uint32_t edge) {
        const PhSegment segment = field.getEdgeSegment(edge);
        const auto [distanceSquared, s, t] = SegmentSegmentDistSq(axis, segment);
        const auto triangle = distanceSquared < square(radius) ? field.getSolidEdgeTriangle(edge) : std::nullopt;
        if (!triangle) return;

        // A vertex ends several edges. Only those along a column stand in for theirs.
        const bool atEnd = t == 0 || t == 1;
        if (atEnd && edge % 3 != HeightGrid::kColumnEdge) return;
        const SurfaceFeature feature =
            atEnd ? SurfaceFeature{kVertex, field.getEdgeVertices(edge)[t == 1]} : SurfaceFeature{kEdge, edge};
        addFeature(axis.pointAt(s), {feature, segment.pointAt(t), *triangle});
    }

    /// The corner of a wall, which the ends of a capsule can miss on either side.
    void addWallCorner(const PhSegment& axis, uint32_t vertex) {
        const PhVec3 top = field.getVertex(vertex);
        const PhVec3 foot(top.x, field.isFlipped() ? std::max(axis.p0.y, axis.p1.y) : std::min(axis.p0.y, axis.p1.y),
                          top.z);
        if (!field.isSolidSide(foot.y - top.y)) return;
        const auto [distanceSquared, s, t] = SegmentSegmentDistSq(axis, {top, foot});
        if (distanceSquared >= square(radius) || distanceSquared == 0 || s == 0 || s == 1 || t == 0) return;
        if (!findWayOffWall(field, vertex)) return;
        const PhVec3 corner = PhSegment{top, foot}.pointAt(t);
        addRound({axis.pointAt(s), radius}, (axis.pointAt(s) - corner).unit(), std::sqrt(distanceSquared),
                 *field.getSolidVertexTriangle(vertex));
    }

    /// Beside a wall the edge on top of it is no measure of how deep the solid lies.
    bool isTooDeep(uint32_t edge, float depth) const { return depth > sinkDepth && isWallEdge(field, edge); }

private:
    void leadOut(const PhVec3& center, float offset, uint32_t triangle) {
        const PhVec3 normal = field.toFreeSide(kAxisY);
        const float lift = -normal.y * offset;
        const auto exit = lift > sinkDepth ? findShorterExit(field, center, lift, 2 * radius) : std::nullopt;
        if (exit) {
            addRound({center, radius}, exit->direction, -exit->length, exit->triangle);
        } else {
            addRound({center, radius}, normal, -lift, triangle);
        }
    }

    /// For a centre beside the solid: the walls within the radius. Where one goes on in line with the next, the end of
    /// the farther one is no contact.
    void addWalls(const PhVec3& center) {
        struct Nearest {
            PhVec3 offset;
            float distance;
            uint32_t triangle;
        };
        std::optional<Nearest> end;
        bool touchesSide = false;
        const auto addWall = [&](const PhVec3& offset, float distance, uint32_t triangle) {
            addRound({center, radius}, -offset / distance, distance, triangle);
        };
        forEachWall(field, field.getRangeUnder(PhSphere{center, radius}.bounds()),
                    [&](uint32_t edge, uint32_t triangle) {
                        const std::optional<WayToWall> way =
                            findWayToWall(field.getEdgeSegment(edge), field.toFreeSide(kAxisY), center);
                        if (!way || !field.isSolidSide(field.isFlipped() ? way->depth : -way->depth)) return;
                        const float distance = way->offset.length();
                        if (!(distance > 0 && distance < radius)) return;
                        if (!way->atEnd) {
                            addWall(way->offset, distance, triangle);
                            touchesSide = true;
                        } else if (!end || distance < end->distance) {
                            end = Nearest{way->offset, distance, triangle};
                        }
                    });
        if (end && !touchesSide) addWall(end->offset, end->distance, end->triangle);
    }

    void addFeature(const PhVec3& center, const FeaturePoint& closest) {
        const PhVec3 offset = center - closest.point;
        if (!field.isFreeSide(offset.y) || offset.lengthSquared() > square(radius)) return;
        // The slanted normal of an edge that lies beside the true contact would trip a body rolling over flat ground.
        if (!field.isLocallyClosest(closest.feature, offset)) return;

        const float distance = offset.length();
        const auto height = [&] { return dot(field.getSurfaceNormal(closest.point).unit(), offset); };
        if (closest.feature.kind != kTriangle && rim.isRollingOnto(radius, distance, height)) return;
        const PhVec3 normal = chooseNormal(closest.point, offset, distance).unit();
        addRound({center, radius}, normal, distance, closest.triangle);
    }

    PhVec3 chooseNormal(const PhVec3& point, const PhVec3& offset, float distance) const {
        if (field.getDesc().flags.has(LowHeightFieldFlag::kSmoothSphereCollisions)) return field.getSmoothNormal(point);
        return distance > kSunkenShare * radius ? offset : field.getSurfaceNormal(point);
    }

    float radius;
    float sinkDepth;  ///< A solid that has come from above lies about this deep.
    RimRule rim;
    const LowHeightField& field;
};

}  // namespace

bool LowContactSphereHeightField(const PhSphere& sphere, const LowHeightField& field, const PhMat34& fieldPose,
                                 LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhSphere local{fieldPose.inverseTransform(sphere.center), sphere.radius};
    if (field.isBeyondSolid(local.bounds())) return false;

    RoundContacts contacts(local.radius, field, fieldPose, callback, context);
    contacts.addSphere(local.center, true);
    return contacts.wroteAny();
}

bool LowContactCapsuleHeightField(const PhCapsule& capsule, const LowHeightField& field, const PhMat34& fieldPose,
                                  LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhSegment axis{fieldPose.inverseTransform(capsule.segment.p0),
                         fieldPose.inverseTransform(capsule.segment.p1)};
    const PhBounds3 bounds = axis.bounds().fattened(capsule.radius);
    if (field.isBeyondSolid(bounds)) return false;

    RoundContacts contacts(capsule.radius, field, fieldPose, callback, context);
    contacts.addSphere(axis.p0, false);
    contacts.addSphere(axis.p1, false);
    const GridRange range = field.getRangeUnder(bounds);
    range.forEachVertex([&](uint32_t row, uint32_t column) {
        for (const uint32_t edge : field.getOwnEdges(row, column, range)) contacts.addEdge(axis, edge);
        contacts.addWallCorner(axis, field.vertexAt(row, column));
    });
    // The axis of a thin capsule can pass under a ridge in one step, while both of its ends stay in the open.
    if (const auto footprint = HeightFieldFootprint::under(std::array{axis.p0, axis.p1}, field)) {
        footprint->addSunkenCrossings(
            axis, capsule.radius, [&](uint32_t edge, float depth) { return contacts.isTooDeep(edge, depth); },
            contacts);
    }
    return contacts.wroteAny();
}

}  // namespace ph
