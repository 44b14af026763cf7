#include <optional>
#include <utility>

#include "physics/collision/primitives/BoxCorners.h"
#include "physics/collision/primitives/ContactGenerators.h"
#include "physics/geo/BoxPairAxes.h"
#include "physics/geo/Distance.h"

namespace ph {
namespace {

constexpr int kMaxContacts = 16;
/// The axis of the last step competes with this fraction of its overlap.
constexpr float kRememberedAxisBias = 0.999f;
/// Two edges are taken for the contact when they overlap by less than this fraction of what the best face does.
constexpr float kEdgeAxisBias = 0.9f;
/// The squared sine of the angle below which two edges count as parallel; the faces' axes then do their work.
constexpr float kParallelEdges = 1e-4f;

/// A face of one box as a frame: x is the depth below the face, y and z run along it from its centre.
struct ReferenceFace {
    PhMat34 frame;
    float halfWidth;   ///< Along y.
    float halfHeight;  ///< Along z.
};

ReferenceFace referenceFace(const PhBox& box, int axis, bool positiveSide) {
    const int second = (axis + 1) % 3;
    const int third = (axis + 2) % 3;
    const float turn = positiveSide ? -1 : 1;
    const PhVec3 inward = box.rot.column(axis) * turn;
    const PhMat33 axes = PhMat33::fromColumns(inward, box.rot.column(second) * turn, box.rot.column(third));
    return {{axes, box.center - inward * box.extents[axis]}, box.extents[second], box.extents[third]};
}

/// Reports the vertices of what is left of the incident box inside the prism below a reference face.
class BoxClipper {
public:
    BoxClipper(const ReferenceFace& reference, const PhBox& incident, const PhVec3& contactNormal,
               LowContactCallback& contactCallback)
        : face(reference), normal(contactNormal), callback(contactCallback) {
        const PhMat34 pose = face.frame.inverseTimes(incident.pose());
        corners = cornersByBits(pose.t, pose.M.column(0) * incident.extents.x, pose.M.column(1) * incident.extents.y,
                                pose.M.column(2) * incident.extents.z);
    }

    /// Returns the number of contacts.
    int clip() {
        for (size_t i = 0; i < corners.size(); ++i) {
            sunk[i] = !std::signbit(corners[i].x);
            inside[i] = sunk[i] && isUnderFace(corners[i]);
            if (inside[i]) report(corners[i]);
        }
        for (const auto [from, to] : kEdgesByBits) clipEdge(from, to);
        for (const BoxFace& incidentFace : kFacesByBits) findReferenceCorners(incidentFace);
        return count;
    }

private:
    bool isUnderFace(const PhVec3& point) const {
        return std::fabs(point.y) <= face.halfWidth && std::fabs(point.z) <= face.halfHeight;
    }

    void report(const PhVec3& point) {
        if (count == kMaxContacts) return;
        callback.addContact({face.frame.transform(point), normal, -point.x});
        ++count;
    }

    /// Where the edge crosses the plane in which coordinate `Axis` equals `level`.
    template <int Axis>
    void reportCrossing(const PhVec3& from, const PhVec3& to, float level) {
        PhVec3 point = lerp(from, to, (level - from[Axis]) / (to[Axis] - from[Axis]));
        point[Axis] = level;
        if (point.x >= 0 && isUnderFace(point)) report(point);
    }

    template <int Axis>
    void crossSides(const PhVec3& a, const PhVec3& b, float halfSize) {
        const PhVec3& low = a[Axis] <= b[Axis] ? a : b;
        const PhVec3& high = a[Axis] <= b[Axis] ? b : a;
        for (const float side : {halfSize, -halfSize}) {
            if (low[Axis] < side && side <= high[Axis]) reportCrossing<Axis>(low, high, side);
        }
    }

    void clipEdge(int from, int to) {
        if ((!sunk[from] && !sunk[to]) || (inside[from] && inside[to])) return;
        crossSides<1>(corners[from], corners[to], face.halfWidth);
        crossSides<2>(corners[from], corners[to], face.halfHeight);
        if (sunk[from] != sunk[to] && !inside[from] && !inside[to]) reportCrossing<0>(corners[from], corners[to], 0);
    }

    /// Whether the incident face covers the place (y, z) and turns toward the reference face.
    bool covers(const BoxFace& incidentFace, float y, float z) const {
        const PhVec3* previous = &corners[incidentFace.back()];
        for (const uint8_t index : incidentFace) {
            const PhVec3 edge = corners[index] - *previous;
            if (!(edge.y * (z - previous->z) - edge.z * (y - previous->y) < 0)) return false;
            previous = &corners[index];
        }
        return true;
    }

    /// The depth of the incident face at the place (y, z), exact for small tilts.
    float depthAt(const BoxFace& incidentFace, float y, float z) const {
        const PhVec3& origin = corners[incidentFace[0]];
        const PhVec3 offset{0, y - origin.y, z - origin.z};
        const auto gainAlong = [&](const PhVec3& edge) { return edge.x * dot(offset, edge) / edge.lengthSquared(); };
        return origin.x + gainAlong(corners[incidentFace[3]] - origin) + gainAlong(corners[incidentFace[1]] - origin);
    }

    /// Reports the corners of the reference face that lie under a wholly sunk incident face.
    void findReferenceCorners(const BoxFace& incidentFace) {
        const auto [a, b, c, d] = incidentFace;
        if (!(sunk[a] && sunk[b] && sunk[c] && sunk[d]) || (inside[a] && inside[b] && inside[c] && inside[d])) return;

        for (size_t corner = 0; corner < referenceCornerFound.size(); ++corner) {
            const float y = (corner & 1) != 0 ? face.halfWidth : -face.halfWidth;
            const float z = (corner & 2) != 0 ? face.halfHeight : -face.halfHeight;
            if (referenceCornerFound[corner] || !covers(incidentFace, y, z)) continue;
            if (const float depth = depthAt(incidentFace, y, z); depth >= 0) {
                report({depth, y, z});
                referenceCornerFound[corner] = true;
            }
        }
    }

    const ReferenceFace& face;
    PhVec3 normal;
    LowContactCallback& callback;
    std::array<PhVec3, 8> corners;  ///< Of the incident box, in the reference frame.
    std::array<bool, 8> sunk{};     ///< The corner is below the plane of the reference face.
    std::array<bool, 8> inside{};   ///< It is below the face itself.
    std::array<bool, 4> referenceCornerFound{};
    int count = 0;
};

/// An edge direction of each box, and the gap at right angles to both.
struct EdgePair {
    int axisA;
    int axisB;
    float gap;
};

/// The pair with the widest gap, if that is wider than `gapToBeat`, which is not positive.
std::optional<EdgePair> widestEdgeGap(const BoxPairAxes& axes, float gapToBeat) {
    std::optional<EdgePair> widest;
    for (int i = 0; i < 3; ++i) {
        const auto [gaps, lengthsSquared] = axes.edgeAxes(i);
        const Int4 shallower = (gaps * gaps < square(gapToBeat) * lengthsSquared) & (lengthsSquared > kParallelEdges);
        const Int4 candidates = (gaps > 0) | shallower;
        if (!any(candidates)) continue;
        for (int j = 0; j < 3; ++j) {
            if (candidates[j] == 0) continue;
            const float gap = gaps[j] / std::sqrt(lengthsSquared[j]);
            if (!widest || gap > widest->gap) widest = {i, j, gap};
        }
    }
    return widest;
}

/// Of the box's four edges along `axis`, the one that lies farthest toward `direction`, and then the runner-up.
std::array<PhSegment, 2> leadingEdges(const PhBox& box, int axis, const PhVec3& direction) {
    const PhVec3 local = box.rot.transposeMultiply(direction);
    PhVec3 first;
    for (int k = 0; k < 3; ++k) first[k] = std::copysign(box.extents[k], local[k]);

    const PhVec3 reach = multiply(first, local);
    const int next = (axis + 1) % 3;
    const int last = (axis + 2) % 3;
    PhVec3 second = first;
    second[reach[next] < reach[last] ? next : last] *= -1;

    const auto edgeFrom = [&](const PhVec3& start) {
        PhVec3 end = start;
        end[axis] = -start[axis];
        return PhSegment{box.toWorld(start), box.toWorld(end)};
    };
    return {edgeFrom(first), edgeFrom(second)};
}

// A face that lies almost flat across an edge has sunk with both its rims. Held at one only, it would rock for ever.
void reportCrossedEdges(const PhBox& a, const PhBox& b, const EdgePair& edges, LowContactCallback& callback) {
    PhVec3 normal = cross(a.rot.column(edges.axisA), b.rot.column(edges.axisB)).unit();
    if (dot(normal, a.center - b.center) < 0) normal = -normal;
    const std::array<PhSegment, 2> onA = leadingEdges(a, edges.axisA, -normal);
    const std::array<PhSegment, 2> onB = leadingEdges(b, edges.axisB, normal);

    const auto isInner = [](float parameter) { return parameter > 0 && parameter < 1; };
    for (const int i : {0, 1}) {
        for (const int j : {0, 1}) {
            const float gap = edges.gap + dot((onA[i].p0 - onA[0].p0) - (onB[j].p0 - onB[0].p0), normal);
            if (gap > 0) continue;
            const SegmentDistance closest = SegmentSegmentDistSq(onA[i], onB[j]);
            if (i + j != 0 && !(isInner(closest.s) && isInner(closest.t))) continue;
            callback.addContact({lerp(onA[i].pointAt(closest.s), onB[j].pointAt(closest.t), 0.5f), normal, gap});
        }
    }
}

}  // namespace

bool LowContactBoxBox(const PhBox& a, const PhBox& b, LowContactCallback& callback, LowPairCache& pairCache) {
    // The state is 1 + the face axis of the last step, and stays 0 unless a face turns out to be touched.
    const uint32_t remembered = std::exchange(pairCache.state, 0);

    const BoxPairAxes axes(a, b);
    std::array<float, BoxPairAxes::kFaceCount> gaps = axes.faceGaps();
    if (!std::ranges::all_of(gaps, [](float gap) { return gap <= 0; })) return false;

    if (const auto edges = widestEdgeGap(axes, kEdgeAxisBias * std::ranges::max(gaps))) {
        if (edges->gap > 0) return false;
        reportCrossedEdges(a, b, *edges, callback);
        return true;
    }

    if (remembered != 0) gaps[remembered - 1] *= kRememberedAxisBias;
    const int axis = static_cast<int>(std::ranges::max_element(gaps) - gaps.begin());
    const bool onA = axis < 3;
    const bool bIsAhead = !std::signbit(axes.centerOffset(axis));
    const ReferenceFace face = referenceFace(onA ? a : b, axis % 3, onA == bIsAhead);
    const PhVec3 inward = face.frame.M.column(0);
    if (BoxClipper(face, onA ? b : a, onA ? inward : -inward, callback).clip() == 0) return false;

    pairCache.state = static_cast<uint32_t>(axis) + 1;
    return true;
}

}  // namespace ph
