/*
 * Maps directions to hull vertices through a table laid over the six faces of a cube. A direction
 * is projected onto its cube face and rounded to the nearest grid line, which gives the index of a
 * sample; the reverse mapping gives the direction for which that sample is built. Building,
 * loading and saving must agree with this numbering, since the table stores no directions.
 */
#include "physics/mesh/convex/SupportVertexMap.h"

#include "physics/mesh/convex/ConvexHull.h"
#include "physics/mesh/stream/CookedChunk.h"

namespace ph {
namespace {

constexpr std::string_view kSupportChunkId = "SUPM";
constexpr std::string_view kGaussChunkId = "GAUS";
constexpr uint32_t kSupportMapVersion = 0;
// With a subdivision of 1 there would be no distance between grid lines, and `getSampleDirection`
// would divide by zero.
constexpr uint32_t kMinSubdivision = 2;
constexpr uint32_t kMaxSubdivision = 256;

/// The samples lie on a grid whose outer lines are the edges of the face.
float samplesPerUnit(uint32_t subdivision) {
    // A face is 2 wide, so 5 lines leave 4 gaps and 2 samples per unit, at -1, -0.5, 0, 0.5 and 1.
    return static_cast<float>(subdivision - 1) / 2;
}

/// The nearest whole number; one half goes down.
uint32_t nearest(float value) {
    // The cast cuts off the fraction, so the value must not be negative.
    const auto whole = static_cast<uint32_t>(value);
    return value - static_cast<float>(whole) > 0.5f ? whole + 1 : whole;
}

}  // namespace

// Divides by the size of the largest component, which keeps the signs of the other two. For (1,
// -4, 2) the axis is y and the face 3, with u = 2 / 4 = 0.5 and v = 1 / 4 = 0.25.
CubeFacePoint ComputeCubeFace(const PhVec3& direction) {
    const int axis = largestAxis(absolute(direction));
    const float scale = 1 / std::fabs(direction[axis]);
    return {static_cast<uint32_t>(2 * axis + std::signbit(direction[axis])), direction[(axis + 1) % 3] * scale,
            direction[(axis + 2) % 3] * scale};
}

uint32_t GaussMap::getSampleIndex(const PhVec3& direction) const {
    const auto [face, u, v] = ComputeCubeFace(direction);
    // The zero vector gives NaN coordinates. An infinite component can still give finite ones,
    // because its scale is 0, so the direction is tested as well.
    if (!std::isfinite(u + v) || !direction.isFinite()) return 0;

    const auto line = [&](float coordinate) {
        // The clamp keeps a coordinate rounded to just below -1 from reaching the unsigned cast.
        // One just above 1 still rounds to the last line.
        return nearest(samplesPerUnit(subdivision) * std::max(coordinate + 1, 0.0f));
    };
    return line(v) + subdivision * (line(u) + subdivision * face);
}

PhVec3 GaussMap::getSampleDirection(uint32_t index) const {
    const uint32_t face = index / (subdivision * subdivision);
    const auto coordinate = [&](uint32_t line) { return static_cast<float>(line) / samplesPerUnit(subdivision) - 1; };
    const auto axis = static_cast<int>(face / 2);
    PhVec3 direction;
    direction[axis] = face % 2 == 0 ? 1 : -1;
    direction[(axis + 1) % 3] = coordinate(index / subdivision % subdivision);
    direction[(axis + 2) % 3] = coordinate(index % subdivision);
    return direction.unit();
}

std::optional<SupportVertexMap> SupportVertexMap::build(std::span<const PhVec3> vertices, uint32_t subdivision) {
    if (vertices.size() > kMaxHullVertices || subdivision < kMinSubdivision || subdivision > kMaxSubdivision) {
        return std::nullopt;
    }
    SupportVertexMap map;
    map.subdivision = subdivision;
    map.samples.reserve(map.getSampleCount());
    for (uint32_t index = 0; index < map.getSampleCount(); ++index) {
        const auto height = [direction = map.getSampleDirection(index)](const PhVec3& v) { return dot(v, direction); };
        map.samples.push_back(
            {static_cast<uint8_t>(std::ranges::max_element(vertices, {}, height) - vertices.begin()),
             static_cast<uint8_t>(std::ranges::min_element(vertices, {}, height) - vertices.begin())});
    }
    return map;
}

std::optional<SupportVertexMap> SupportVertexMap::load(ChunkReader& reader, uint32_t vertexCount) {
    if (!reader.ReadInnerHeader(kSupportChunkId) || !reader.ReadInnerHeader(kGaussChunkId)) return std::nullopt;
    SupportVertexMap map;
    map.subdivision = reader.Read<uint32_t>();
    const auto count = reader.Read<uint32_t>();
    // The range is tested before the count, so the multiplication in `getSampleCount` cannot
    // overflow: the most is 6 * 256 * 256 = 393216.
    if (map.subdivision < kMinSubdivision || map.subdivision > kMaxSubdivision || count != map.getSampleCount()) {
        return std::nullopt;
    }

    GeoScratch<uint8_t> stored(2 * count);
    reader.ReadArray<uint8_t>(stored);
    // The samples later index the vertices directly, so this is where their range is ensured.
    if (!reader.IsGood() || !allBelow(stored, vertexCount)) return std::nullopt;
    map.samples.resize(count);
    // All the highest vertices are stored before all the lowest. With subdivision 2 there are 24
    // samples, and sample 5 comes from bytes 5 and 29.
    for (uint32_t index = 0; index < count; ++index) map.samples[index] = {stored[index], stored[count + index]};
    return map;
}

void SupportVertexMap::save(ChunkWriter& writer) const {
    writer.WriteInnerHeader(kSupportChunkId, kSupportMapVersion);
    writer.WriteInnerHeader(kGaussChunkId, kSupportMapVersion);
    writer.Write(subdivision);
    writer.Write(getSampleCount());
    for (const Sample& sample : samples) writer.Write(sample.highest);
    for (const Sample& sample : samples) writer.Write(sample.lowest);
}

}  // namespace ph
