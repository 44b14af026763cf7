/*
 * Lays out a hull's arrays in a single block. One list of arrays and counts drives two passes, the
 * first to add up the size and the second to place the arrays, so both passes agree on each
 * offset.
 */
#include "physics/mesh/convex/ConvexHull.h"

#include <memory>

namespace ph {
namespace {

/// Moves `cursor` past `count` elements that start at its next aligned position, and returns that position.
template <typename T>
size_t AlignedCarveSize(size_t& cursor, size_t count) {
    // Rounds up to the alignment: a cursor of 5 with an alignment of 4 starts at 8.
    const size_t start = (cursor + alignof(T) - 1) / alignof(T) * alignof(T);
    cursor = start + count * sizeof(T);
    return start;
}

template <typename T>
std::span<T> AlignedCarve(std::span<std::byte> block, size_t& cursor, size_t count) {
    T* first = reinterpret_cast<T*>(block.data() + AlignedCarveSize<T>(cursor, count));
    // Value construction is what zeroes the plain elements.
    std::uninitialized_value_construct_n(first, count);
    return {first, count};
}

}  // namespace

const ConvexHull::Arrays& ConvexHull::allocate(const Counts& counts) {
    // An array added to the hull must be listed here, or it gets no storage.
    const auto forEachArray = [&](auto visit) {
        visit(arrays.polygons, counts.polygons);
        visit(arrays.vertices, counts.vertices);
        visit(arrays.triangles, counts.triangles);
        visit(arrays.vertexNormals, counts.vertices);
        visit(arrays.edges, counts.edges);
        visit(arrays.edgeRefs, counts.corners);
        visit(arrays.vertexRefs, counts.corners);
    };

    size_t size = 0;
    forEachArray([&]<typename T>(std::span<T>&, size_t count) { AlignedCarveSize<T>(size, count); });
    // The block must have its final size before the second pass, since the spans point into it.
    block.resize(size);
    size_t cursor = 0;
    forEachArray([&]<typename T>(std::span<T>& array, size_t count) { array = AlignedCarve<T>(block, cursor, count); });

    // The base class sees the same memory through its own spans, so they must be renewed with each
    // new block.
    vertices = arrays.vertices;
    polygons = arrays.polygons;
    edges = arrays.edges;
    return arrays;
}

}  // namespace ph
