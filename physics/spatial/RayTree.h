#pragma once

#include <array>
#include <bit>
#include <optional>
#include <span>

#include "physics/foundation/FunctionRef.h"
#include "physics/foundation/math/Float4.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"
#include "physics/spatial/LeafRange.h"

namespace ph::Spatial {

class AABBOptimizedTree;

/// The slab test of a ray against four boxes at once. Like `RaySlabs` it never misses a box that encloses one it hits.
class RaySlabs4 {
public:
    /// The lower faces of four boxes on each axis, then their upper faces.
    using Faces = std::array<Float4, 6>;

    /// A box that the ray misses by no more than `tolerance` counts as touched.
    RaySlabs4(const PhRay& ray, float tolerance) {
        for (int axis = 0; axis < 3; ++axis) {
            const float perUnit = 1 / ray.dir[axis];
            const bool headsDown = std::signbit(perUnit);
            const float ahead = headsDown ? -tolerance : tolerance;
            const int lower = axis;
            const int upper = axis + 3;
            entries[axis] = {headsDown ? upper : lower, ray.orig[axis] + ahead, perUnit * kRoundingAllowance};
            exits[axis] = {headsDown ? lower : upper, ray.orig[axis] - ahead, perUnit};
        }
    }

    /// Where the ray enters each box, or a hair before; 0 from inside.
    Float4 entriesInto(const Faces& faces) const { return farthest(entries, faces, Float4{}); }

    /// The lanes, as bits, of the boxes that it enters within `maxDistance`.
    uint32_t touched(const Faces& faces, Float4 entryDistances, float maxDistance) const {
        return laneBits(entryDistances <= nearest(exits, faces, splat(maxDistance)));
    }

private:
    /// Enough to also make up for the rounding of a hit on a triangle in the box.
    static constexpr float kRoundingAllowance = 1 - 64 * kFloatEpsilon;

    struct Crossing {
        int face;
        float origin;
        float perUnit;  ///< Distance along the ray per unit along the axis.

        Float4 distances(const Faces& faces) const { return (faces[face] - origin) * perUnit; }
    };
    using Crossings = std::array<Crossing, 3>;

    // A ray that runs within a face gives NaN for that face, which `maximum` and `minimum` pass over.

    static Float4 farthest(const Crossings& crossings, const Faces& faces, Float4 least) {
        const auto& [x, y, z] = crossings;
        return maximum(maximum(maximum(least, x.distances(faces)), y.distances(faces)), z.distances(faces));
    }

    static Float4 nearest(const Crossings& crossings, const Faces& faces, Float4 most) {
        const auto& [x, y, z] = crossings;
        return minimum(minimum(minimum(most, x.distances(faces)), y.distances(faces)), z.distances(faces));
    }

    Crossings entries;
    Crossings exits;
};

/// The tree in which rays search a mesh, nearest leaf first. A node has four boxes. It is made from the optimized tree,
/// which is the one that is stored, and divides its leaves further.
class RayTree {
public:
    struct Source {
        const AABBOptimizedTree& tree;
        FunctionRef<LeafRange(uint32_t leaf)> rangeOf;
        FunctionRef<PhBounds3(LeafRange)> bound;
    };

    /// Nothing if the source is damaged, or deeper than a walk can remember.
    static std::optional<RayTree> Build(const Source& source);

    /// Calls `visit(triangles, rank)` for the leaves that the ray touches within `maxDistance`, until it returns false.
    /// The rank, which is not 0, rises in the order of the source. `visit` may lower `maxDistance` as it goes.
    /// Returns how many nodes were tested.
    template <typename Visit>
    uint32_t Walk(const RaySlabs4& ray, const float& maxDistance, const Visit& visit) const {
        struct Branch {
            float entry;
            Child child;
        };
        std::array<Branch, kMaxDepth*(kLaneCount - 1)> open;
        size_t openCount = 0;
        uint32_t nodeTests = 0;
        Child child = root;
        for (;;) {
            if ((child.index & kLeaf) != 0) {
                if (!visit(LeafRange::unpack(child.triangles), child.index)) return nodeTests;
            } else {
                ++nodeTests;
                const Node& node = nodes[child.index];
                const Float4 entries = ray.entriesInto(node.faces);
                if (uint32_t lanes = ray.touched(node.faces, entries, maxDistance)) {
                    int nearest = std::countr_zero(lanes);
                    while ((lanes &= lanes - 1) != 0) {
                        int farther = std::countr_zero(lanes);
                        if (entries[farther] < entries[nearest]) std::swap(nearest, farther);
                        open[openCount++] = {entries[farther], node.children[farther]};
                    }
                    child = node.children[nearest];
                    continue;
                }
            }
            do {
                if (openCount == 0) return nodeTests;
                child = open[--openCount].child;
            } while (open[openCount].entry > maxDistance);
        }
    }

private:
    static constexpr uint32_t kMaxDepth = 32;
    static constexpr uint32_t kLeaf = 0x80000000;

    struct Child {
        uint32_t index;      ///< Of a node, or `kLeaf` and the leaf's number.
        uint32_t triangles;  ///< Of a leaf: its packed `LeafRange`.
    };

    struct Node {
        RaySlabs4::Faces faces;
        std::array<Child, kLaneCount> children;
    };

    /// What goes into one lane of a node.
    struct Part {
        PhBounds3 box;
        Child child;
    };

    std::optional<Part> addSubtree(const Source& source, uint32_t top, uint32_t depth);
    Part addLeaf(const Source& source, LeafRange triangles);
    Part addNode(std::span<const Part> parts);

    GeoContainer<Node> nodes;  ///< Children come before their parent.
    uint32_t leafCount = 0;
    Child root{};
};

}  // namespace ph::Spatial
