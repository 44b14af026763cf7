#include <utility>

#include "physics/collision/RimRule.h"
#include "physics/collision/primitives/BoxClipper.h"
#include "physics/collision/primitives/ContactGenerators.h"
#include "physics/foundation/VectorCode.h"
#include "physics/geo/BoxPairAxes.h"
#include "physics/geo/Distance.h"

namespace ph {
namespace {

/// The axis of the last step competes with this fraction of its overlap.
constexpr float kRememberedAxisBias = 0.999f;
/// Two edges are taken for the contact when they overlap by less than this fraction of what the best face does.
constexpr float kEdgeAxisBias = 0.9f;
/// The squared sine of the angle below which two edges count as parallel; the faces' axes then do their work.
constexpr float kParallelEdges = 1e-4f;

using FaceGaps = std::array<float, BoxPairAxes::kFaceCount>;

float widestOf(const FaceGaps& gaps) {
    return std::max(std::max(std::max(gaps[0], gaps[1]), std::max(gaps[2], gaps[3])), std::max(gaps[4], gaps[5]));
}

/// Leaves only the ways out that are more or less along `carrying`.
[[gnu::noinline]] void dropAcross(const BoxPairAxes& axes, FaceGaps& gaps, int carrying) {
    for (int axis = 0; axis < BoxPairAxes::kFaceCount; ++axis) {
        if (RimRule::areAcross(axes.cosineBetween(axis, carrying))) gaps[axis] = -kMaxFloat;
    }
}

/// How deep the boxes are in each other across `direction`, as far as they have no more than their rims there; else -1.
float measureRims(const BoxPairAxes& axes, const FaceGaps& gaps, const RimRule& rim, int direction) {
    float depth = -1;
    for (int axis = 0; axis < BoxPairAxes::kFaceCount; ++axis) {
        if (rim.isAtRim(-gaps[axis]) && RimRule::areAcross(axes.cosineBetween(axis, direction)))
            depth = std::max(depth, -gaps[axis]);
    }
    return depth;
}

/// Returns false if the boxes have no more than their rims in each other, unless they come to rest there.
[[gnu::noinline]] bool checkRims(const PhBox& a, const PhBox& b, const BoxPairAxes& axes, FaceGaps& gaps,
                                 const RimRule& rim) {
    if (measureRims(axes, gaps, rim, static_cast<int>(std::ranges::max_element(gaps) - gaps.begin())) < 0) return true;
    for (int axis = 0; axis < BoxPairAxes::kFaceCount; ++axis) {
        const PhVec3 direction = axis < 3 ? a.rot.column(axis) : b.rot.column(axis - 3);
        if (rim.isAtRim(-gaps[axis]) && rim.isSettling(direction, measureRims(axes, gaps, rim, axis))) {
            dropAcross(axes, gaps, axis);
            return true;
        }
    }
    return false;
}

/// An edge direction of each box, and the gap at right angles to both.
struct EdgePair {
    int axisA = 0;
    int axisB = 0;
    float gap = -kMaxFloat;

    bool exists() const { return gap > -kMaxFloat; }
};

/// The pair with the widest gap, if that is wider than `gapToBeat`, which is not positive.
EdgePair widestEdgeGap(const BoxPairAxes& axes, float gapToBeat) {
    EdgePair widest;
#pragma GCC unroll 3
    for (int i = 0; i < 3; ++i) {
        const auto [gaps, lengthsSquared] = axes.edgeAxes(i);
        const Int4 shallower = (gaps * gaps < square(gapToBeat) * lengthsSquared) & (lengthsSquared > kParallelEdges);
        const Int4 candidates = (gaps > 0) | shallower;
        if (!any(candidates)) continue;
        for (int j = 0; j < 3; ++j) {
            if (candidates[j] == 0) continue;
            const float gap = gaps[j] / std::sqrt(lengthsSquared[j]);
            if (gap > widest.gap) widest = {i, j, gap};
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

PH_VECTOR_CODE bool LowContactBoxBox(const PhVec3& extentsA, const PhMat34& poseA, const PhVec3& extentsB,
                                     const PhMat34& poseB, float restDepth, LowContactCallback& callback,
                                     LowPairCache& pairCache, const PhVec3& settling) {
    const PhBox a{poseA.t, extentsA, poseA.M};
    const PhBox b{poseB.t, extentsB, poseB.M};
    // The state is 1 + the face axis of the last step, and stays 0 if the boxes do not touch.
    const int remembered = static_cast<int>(std::exchange(pairCache.state, 0)) - 1;

    const BoxPairAxes axes(a, b);
    FaceGaps gaps = axes.faceGaps();
    const float faceGap = widestOf(gaps);
    if (!(faceGap <= 0)) return false;

    if (remembered < 0 || gaps[remembered] != faceGap) {
        const RimRule rim(restDepth, settling);
        if (remembered >= 0 && rim.isStillCarrying(-gaps[remembered])) {
            dropAcross(axes, gaps, remembered);
        } else if (rim.isAtRim(-faceGap) && !checkRims(a, b, axes, gaps, rim)) {
            return false;
        }
    }

    // At a rim only the faces count, unless the edges are apart.
    const float edgeGapToBeat = widestOf(gaps) == faceGap ? kEdgeAxisBias * faceGap : 0;
    if (const EdgePair edges = widestEdgeGap(axes, edgeGapToBeat); edges.exists()) {
        if (edges.gap > 0) return false;
        pairCache.state = 1 + static_cast<uint32_t>(std::ranges::max_element(gaps) - gaps.begin());
        reportCrossedEdges(a, b, edges, callback);
        return true;
    }

    if (remembered >= 0) gaps[remembered] *= kRememberedAxisBias;
    const int axis = static_cast<int>(std::ranges::find(gaps, widestOf(gaps)) - gaps.begin());
    const bool onA = axis < 3;
    const bool bIsAhead = !std::signbit(axes.centerOffset(axis));
    const BoxSide face{onA ? a : b, axis % 3, onA == bIsAhead};
    BoxClipBuffer buffer;
    const std::span<const LowContactPoint> points =
        LowBoxBoxClip(face, onA ? axes.bSeenFromA() : axes.aSeenFromB(), buffer);
    if (points.empty()) return false;

    callback.addContacts(onA ? -face.outwardNormal() : face.outwardNormal(), points);
    pairCache.state = static_cast<uint32_t>(axis) + 1;
    return true;
}

}  // namespace ph
