/*
 * Turns bounds into the stored forms of a box, a centre and extents. The quantizing codec first
 * needs its steps, from fit when a tree is packed or from load when it is read; encode then counts
 * in those steps and widens the extents until the decoded box encloses the bounds.
 */
#include "physics/spatial/BoxCodecs.h"

namespace ph::Spatial {
namespace {

constexpr float kSteps = INT16_MAX;

int wholeSteps(float value, float step, int limit) {
    return step > 0 ? std::clamp(PhFloatTruncate(value / step), -limit, limit) : 0;
}

}  // namespace

FloatBox FloatCodec::encode(const PhBounds3& bounds) const {
    const PhVec3 center = bounds.center();
    const PhVec3 extents = bounds.extents();
    return {{center.x, center.y, center.z}, {extents.x, extents.y, extents.z}};
}

void QuantizingCodec::fit(const AABBTree& source, bool withLeaves) {
    PhVec3 largestCenter;
    PhVec3 largestExtents;
    for (const AABBTree::Node& node : source.GetNodes()) {
        if (node.IsLeaf() && !withLeaves) continue;
        largestCenter = maximum(largestCenter, absolute(node.box.center()));
        largestExtents = maximum(largestExtents, node.box.extents());
    }
    // The largest centre lands on 32767 steps, so centres fit in 16 signed bits.
    centerStep = toFloat4(largestCenter / kSteps);
    // The extents must be able to make up for a rounded centre, even along the normal of a flat mesh.
    extentsStep = toFloat4(maximum(largestExtents, toVec3(centerStep) * 2) / kSteps);
}

void QuantizingCodec::save(ChunkWriter& writer) const {
    for (const Float4 step : {centerStep, extentsStep}) {
        for (int axis = 0; axis < 3; ++axis) writer.Write<float>(step[axis]);
    }
}

void QuantizingCodec::load(ChunkReader& reader) {
    for (Float4* step : {&centerStep, &extentsStep}) {
        for (int axis = 0; axis < 3; ++axis) (*step)[axis] = reader.Read<float>();
    }
}

QuantizedBox QuantizingCodec::encode(const PhBounds3& bounds) const {
    QuantizedBox box;
    for (int axis = 0; axis < 3; ++axis) {
        // Truncation moves a centre towards zero by up to a step: with a step of 2, -101 is stored
        // as -50 and decodes to -100.
        box.center[axis] = static_cast<int16_t>(wholeSteps(bounds.center()[axis], centerStep[axis], INT16_MAX));
        const float center = box.center[axis] * centerStep[axis];
        const auto encloses = [&](int steps) {
            const float extent = static_cast<float>(steps) * extentsStep[axis];
            return center - extent <= bounds.min[axis] && center + extent >= bounds.max[axis];
        };
        // Measured from the decoded centre, so the extents absorb its error: bounds of -111 to -91
        // around -100 need 11, not 10. Truncating to whole steps can fall short, which the loop
        // below makes up.
        const float reach = std::max(center - bounds.min[axis], bounds.max[axis] - center);
        int steps = wholeSteps(reach, extentsStep[axis], UINT16_MAX);
        while (steps < UINT16_MAX && !encloses(steps)) ++steps;
        box.extents[axis] = static_cast<uint16_t>(steps);
    }
    return box;
}

}  // namespace ph::Spatial
