// Spheres and capsules on a height field.

#include "physics/collision/ContactWriter.h"
#include "physics/collision/heightfield/HeightFieldContacts.h"
#include "physics/collision/heightfield/HeightFieldFootprint.h"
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
                  LowContactCallback& receiver)
        : ContactWriter(receiver, fieldPose), radius(roundRadius), field(surface) {}

    void addSphere(const PhVec3& center, bool withEdges) {
        if (const std::optional<float> offset = field.findSolidOffset(center, kSunkenShare * radius)) {
            const PhVec3 normal = field.toFreeSide(kAxisY);
            const std::optional<uint32_t> triangle = field.getSolidTriangleAt(center);
            if (triangle) add(center, normal, normal.y * *offset - radius, *triangle);
            return;
        }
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

        // Only the column edges stand in for their ends, which serves the vertices that are not active.
        const bool atEnd = t == 0 || t == 1;
        if (atEnd && edge % 3 != HeightGrid::kColumnEdge) return;
        const SurfaceFeature feature =
            atEnd ? SurfaceFeature{kVertex, field.getEdgeVertices(edge)[t == 1]} : SurfaceFeature{kEdge, edge};
        addFeature(axis.pointAt(s), {feature, segment.pointAt(t), *triangle});
    }

    void addVertex(const PhSegment& axis, uint32_t vertex) {
        const PhVec3 position = field.getVertex(vertex);
        const auto [distanceSquared, s] = PhSegmentPointDistSq(axis, position);
        if (distanceSquared < square(radius) && field.isVertexActive(vertex)) {
            addFeature(axis.pointAt(s), {{kVertex, vertex}, position, *field.getSolidVertexTriangle(vertex)});
        }
    }

private:
    void addFeature(const PhVec3& center, const FeaturePoint& closest) {
        const PhVec3 offset = center - closest.point;
        if (!field.isFreeSide(offset.y) || offset.lengthSquared() > square(radius)) return;
        // The slanted normal of an edge that lies beside the true contact would trip a body rolling over flat ground.
        if (!field.isLocallyClosest(closest.feature, offset)) return;

        const float distance = offset.length();
        const PhVec3 normal = chooseNormal(closest.point, offset, distance).unit();
        add(center - normal * radius, normal, distance - radius, closest.triangle);
    }

    PhVec3 chooseNormal(const PhVec3& point, const PhVec3& offset, float distance) const {
        if (field.getDesc().flags.has(LowHeightFieldFlag::kSmoothSphereCollisions)) return field.getSmoothNormal(point);
        return distance > kSunkenShare * radius ? offset : field.getSurfaceNormal(point);
    }

    float radius;
    const LowHeightField& field;
};

}  // namespace

bool LowContactSphereHeightField(const PhSphere& sphere, const LowHeightField& field, const PhMat34& fieldPose,
                                 LowContactCallback& callback) {
    const PhSphere local{fieldPose.inverseTransform(sphere.center), sphere.radius};
    if (field.isBeyondSolid(local.bounds())) return false;

    RoundContacts contacts(local.radius, field, fieldPose, callback);
    contacts.addSphere(local.center, true);
    return contacts.wroteAny();
}

bool LowContactCapsuleHeightField(const PhCapsule& capsule, const LowHeightField& field, const PhMat34& fieldPose,
                                  LowContactCallback& callback) {
    const PhSegment axis{fieldPose.inverseTransform(capsule.segment.p0),
                         fieldPose.inverseTransform(capsule.segment.p1)};
    const PhBounds3 bounds = axis.bounds().fattened(capsule.radius);
    if (field.isBeyondSolid(bounds)) return false;

    RoundContacts contacts(capsule.radius, field, fieldPose, callback);
    contacts.addSphere(axis.p0, false);
    contacts.addSphere(axis.p1, false);
    const GridRange range = field.getRangeUnder(bounds);
    range.forEachVertex([&](uint32_t row, uint32_t column) {
        for (const uint32_t edge : field.getOwnEdges(row, column, range)) contacts.addEdge(axis, edge);
        contacts.addVertex(axis, field.vertexAt(row, column));
    });
    // The axis of a thin capsule can pass under a ridge in one step, while both of its ends stay in the open.
    if (const auto footprint = HeightFieldFootprint::under(std::array{axis.p0, axis.p1}, field)) {
        footprint->addSunkenCrossings(axis, capsule.radius, contacts);
    }
    return contacts.wroteAny();
}

}  // namespace ph
