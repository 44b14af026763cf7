/*
 * Turns faces that index positions, texture coordinates and colors separately into a mesh with one
 * index per vertex, split into submeshes by material and smoothing groups. `addFace` collects the
 * faces, whose corners are entries of a common list. `build` then compacts the values, merges
 * equal corners, sorts the faces and emits each run of like faces as a submesh. The order matters:
 * corners are compared by their indices, so equal values need equal numbers first, and normals
 * find faces by their sorted places. `build` moves the values and the result out, so a builder
 * serves once.
 */
#include "physics/cooking/cleaning/GeoMeshBuilder2.h"

#include "physics/cooking/cleaning/VertexReducer.h"
#include "physics/foundation/math/VertexNormals.h"
#include "physics/geo/TriangleGeometry.h"
#include "physics/mesh/stream/CookedChunk.h"

namespace ph {
namespace {

using enum MeshBuilderOption;

// In a corner it means that the channel has no value there; in `vertexOfCorner`, that the corner
// has no vertex yet.
constexpr uint32_t kNone = MeshBuilderResult::kNoIndex;
constexpr uint32_t kAllGroups = UINT32_MAX;

// Comparing with the last entry is enough, because submeshes arrive sorted by material.
void addToMaterials(GeoScratch<MeshBuilderResult::Material>& materials, const MeshBuilderResult::Submesh& submesh) {
    if (materials.empty() || materials.back().id != submesh.material) materials.push_back({submesh.material});
    materials.back().faceCount += submesh.faceCount;
    materials.back().vertexCount += submesh.vertexCount;
    ++materials.back().submeshCount;
}

bool isIdentity(std::span<const uint32_t> remap) {
    uint32_t position = 0;
    return std::ranges::all_of(remap, [&](uint32_t index) { return index == position++; });
}

}  // namespace

GeoMeshBuilder2::GeoMeshBuilder2(const MeshBuilderCreate& create)
    : options(create.options), capacity(create.faceCount) {
    values[kPosition].assign(create.positions.begin(), create.positions.end());
    values[kTexCoord].assign(create.texCoords.begin(), create.texCoords.end());
    values[kColor].assign(create.colors.begin(), create.colors.end());
    // An unused third coordinate is cleared before values are compared, or texture coordinates
    // that differ only in it would not be merged.
    if (!has(kThreeTexCoords)) {
        for (PhVec3& texCoord : values[kTexCoord]) texCoord.z = 0;
    }
    faces.reserve(capacity);
    corners.reserve(3 * size_t{capacity});
}

bool GeoMeshBuilder2::addFace(const MeshBuilderFace& face) {
    // Indices that are absent pass the test, and their corners get `kNone` below.
    const auto inRange = [&](const std::optional<TriangleIndices>& indices, Channel channel) {
        return !indices || allBelow(*indices, values[channel].size());
    };
    if (faces.size() == capacity || face.index > capacity || !inRange(face.positions, kPosition) ||
        !inRange(face.texCoords, kTexCoord) || !inRange(face.colors, kColor)) {
        return false;
    }
    if (has(kDropDegenerates) && triangleAt(face.positions, values[kPosition]).scaledNormal().lengthSquared() == 0) {
        // A degenerate face counts as accepted but is not stored, so it takes up none of the
        // capacity.
        return true;
    }

    const auto first = static_cast<uint32_t>(corners.size());
    // Every face gets three new corners here, even if equal ones exist; `mergeCorners` unites them
    // later.
    for (size_t k = 0; k < 3; ++k) {
        corners.push_back({face.positions[k], face.texCoords ? (*face.texCoords)[k] : kNone,
                           face.colors ? (*face.colors)[k] : kNone});
    }
    // Without vertex normals all faces share group 1, so that submeshes are divided by material
    // alone.
    faces.push_back(
        {{first, first + 1, first + 2}, face.index, face.material, has(kVertexNormals) ? face.smoothingGroups : 1});
    if (face.reversed) swapWinding(faces.back().corners);
    return true;
}

std::optional<MeshBuilderResult> GeoMeshBuilder2::build() && {
    // With `kFixedPositions` the position indices keep the caller's numbering, so positions are
    // neither dropped nor merged.
    if (!has(kFixedPositions)) compact(kPosition);
    compact(kTexCoord);
    compact(kColor);
    // Merging positions may have removed the last face, so this test has to follow it.
    if (faces.empty()) return std::nullopt;

    // The copies made here must come after `compact`, which would merge them again, and before
    // `mergeCorners`, which has to see them as different corners.
    if (has(kVertexNormals)) separateFlatFaces();
    mergeCorners();
    sortFaces();
    // The list holds places in `faces`, so it is made only when these are final.
    if (has(kVertexNormals)) listFacesByPosition();

    GeoScratch<uint32_t> vertexOfCorner(corners.size(), kNone);
    for (auto first = faces.begin(); first != faces.end();) {
        const auto end = std::find_if(first, faces.end(), [&](const Face& face) {
            return face.material != first->material || face.smoothingGroups != first->smoothingGroups;
        });
        emitSubmesh({first, end}, vertexOfCorner);
        first = end;
    }

    // An indexed channel has put out only indices so far. Its values can leave now that no submesh
    // needs them for vertices or normals.
    for (const Channel channel : {kPosition, kTexCoord, kColor}) {
        if (isIndexed(channel)) outputOf(channel).values = std::move(values[channel]);
    }
    // An empty remap stands for faces that are still in the caller's order.
    if (isIdentity(result.faceRemap)) result.faceRemap.clear();
    return std::move(result);
}

TriangleIndices GeoMeshBuilder2::positionsOf(const Face& face) const {
    return {corners[face.corners[0]][kPosition], corners[face.corners[1]][kPosition],
            corners[face.corners[2]][kPosition]};
}

PhTriangle GeoMeshBuilder2::triangleOf(const Face& face) const {
    return triangleAt(positionsOf(face), values[kPosition]);
}

void GeoMeshBuilder2::compact(Channel channel) {
    if (values[channel].empty()) return;
    const auto renumber = [&](std::span<const uint32_t> numbers) {
        for (Corner& corner : corners) {
            if (corner[channel] != kNone) corner[channel] = numbers[corner[channel]];
        }
    };

    // The array serves twice: 0 first marks a value as used, then the new number replaces the
    // mark. If only values 1 and 4 of five are used, they become 0 and 1, and the others remain
    // `kNone`.
    GeoScratch<uint32_t> numbers(values[channel].size(), kNone);
    for (const Corner& corner : corners) {
        if (corner[channel] != kNone) numbers[corner[channel]] = 0;
    }
    GeoScratch<PhVec3> used;
    for (size_t index = 0; index < numbers.size(); ++index) {
        if (numbers[index] == kNone) continue;
        numbers[index] = static_cast<uint32_t>(used.size());
        used.push_back(values[channel][index]);
    }
    renumber(numbers);
    values[channel] = std::move(used);

    auto reduced = VertexReducer<PhVec3>::reduce(values[channel]);
    if (reduced.unique.size() == values[channel].size()) return;
    renumber(reduced.remap);
    values[channel] = std::move(reduced.unique);
    // Two corners of a face may have had equal positions under different indices. Such a face has
    // collapsed to a line or a point and is dropped.
    if (channel == kPosition)
        std::erase_if(faces, [&](const Face& face) { return hasRepeatedIndex(positionsOf(face)); });
}

/// With positions of its own, a face in no smoothing group is smoothed with nothing but itself.
void GeoMeshBuilder2::separateFlatFaces() {
    for (Face& face : faces) {
        if (face.smoothingGroups != 0) continue;
        // A mask of 0 shares no bit with any mask, itself included, so `emitNormal` would find no
        // face at all for it.
        face.smoothingGroups = kAllGroups;
        if (has(kFixedPositions)) continue;
        for (const uint32_t corner : face.corners) {
            // Of 8 positions, a corner at position 3 gets a copy numbered 8. No other face uses
            // that number, so none adds to its normal.
            values[kPosition].push_back(values[kPosition][corners[corner][kPosition]]);
            corners[corner][kPosition] = static_cast<uint32_t>(values[kPosition].size() - 1);
        }
    }
}

void GeoMeshBuilder2::mergeCorners() {
    // With positions alone, a corner's number can be its position's number, and no search for
    // duplicates is needed. The faces must be converted before `corners` is cleared, since
    // `positionsOf` reads it.
    if (values[kTexCoord].empty() && values[kColor].empty()) {
        // There is one corner to a position.
        for (Face& face : faces) face.corners = positionsOf(face);
        corners.clear();
        for (uint32_t position = 0; position < values[kPosition].size(); ++position)
            corners.push_back({position, kNone, kNone});
        return;
    }
    auto reduced = VertexReducer<Corner>::reduce(corners);
    for (Face& face : faces) {
        for (uint32_t& corner : face.corners) corner = reduced.remap[corner];
    }
    corners = std::move(reduced.unique);
}

void GeoMeshBuilder2::sortFaces() {
    GeoRadixSorter sorter;
    GeoScratch<uint32_t> keys(faces.size());
    std::ranges::transform(faces, keys.begin(), &Face::smoothingGroups);
    // The less important key is sorted first, and the second sort relies on the sorter to keep
    // that order among equal materials. Faces with (material, groups) of (2, 1), (1, 4), (1, 2)
    // end up as (1, 2), (1, 4), (2, 1).
    sorter.Sort(keys);
    std::ranges::transform(faces, keys.begin(), &Face::material);

    GeoScratch<Face> sorted;
    sorted.reserve(faces.size());
    for (const uint32_t face : sorter.Sort(keys)) sorted.push_back(faces[face]);
    faces = std::move(sorted);
}

void GeoMeshBuilder2::listFacesByPosition() {
    for (uint32_t face = 0; face < faces.size(); ++face) {
        for (const uint32_t position : positionsOf(faces[face])) facesByPosition.emplace_back(position, face);
    }
    // Sorting the pairs by position is what lets `emitNormal` use a binary search.
    std::ranges::sort(facesByPosition);
}

/// `vertexOfCorner` has no entries before and after.
void GeoMeshBuilder2::emitSubmesh(std::span<const Face> run, std::span<uint32_t> vertexOfCorner) {
    const uint32_t firstVertex = result.vertexCount;
    // With relative indices each submesh counts from 0: after 10 earlier vertices, its first one
    // is 0 instead of 10.
    const uint32_t origin = has(kRelativeIndices) ? firstVertex : 0;
    for (const Face& face : run) {
        TriangleIndices& triangle = result.topology.emplace_back();
        for (size_t k = 0; k < 3; ++k) {
            uint32_t& vertex = vertexOfCorner[face.corners[k]];
            if (vertex == kNone) {
                // `vertexCount` grows by one for each call of `emitVertex`, which keeps the
                // numbers in step with the entries of the output arrays.
                vertex = result.vertexCount++ - origin;
                emitVertex(corners[face.corners[k]], face.smoothingGroups);
            }
            triangle[k] = vertex;
        }
        result.faceRemap.push_back(face.index);
        if (has(kFaceNormals)) result.faceNormals.push_back(triangleOf(face).unitNormal());
    }
    // Clearing the entries makes the next submesh emit vertices of its own for corners it shares
    // with this one. Only the entries this run touched are reset, not the whole array.
    for (const Face& face : run) {
        for (const uint32_t corner : face.corners) vertexOfCorner[corner] = kNone;
    }

    result.submeshes.push_back(
        {run[0].material, run[0].smoothingGroups, static_cast<uint32_t>(run.size()), result.vertexCount - firstVertex});
    addToMaterials(result.materials, result.submeshes.back());
}

void GeoMeshBuilder2::emitVertex(const Corner& corner, uint32_t smoothingGroups) {
    for (const Channel channel : {kPosition, kTexCoord, kColor}) {
        if (values[channel].empty()) continue;
        if (isIndexed(channel)) {
            outputOf(channel).indices.push_back(corner[channel]);
        } else {
            // A corner without a value gets a zero vector, so that the array still has one entry
            // per vertex.
            outputOf(channel).values.push_back(corner[channel] != kNone ? values[channel][corner[channel]] : PhVec3());
        }
    }
    if (has(kVertexNormals)) emitNormal(corner[kPosition], smoothingGroups);
}

void GeoMeshBuilder2::emitNormal(uint32_t position, uint32_t smoothingGroups) {
    // The place of the count is kept as an index, because the array grows below. A normal made
    // from faces 4 and 9 adds 2, 4, 9, where the numbers are places in the sorted order.
    const size_t countEntry = result.normalInfo.size();
    if (has(kNormalInfo)) result.normalInfo.push_back(0);

    PhVec3 sum;
    const auto users =
        std::ranges::equal_range(facesByPosition, position, {}, [](const auto& pair) { return pair.first; });
    for (const auto& [_, index] : users) {
        const Face& face = faces[index];
        // One common bit is enough: groups 0b011 and 0b110 are smoothed together, 0b001 and 0b110
        // are not.
        if ((face.smoothingGroups & smoothingGroups) == 0) continue;
        const TriangleIndices positions = positionsOf(face);
        const auto corner = static_cast<int>(std::ranges::find(positions, position) - positions.begin());
        const PhTriangle triangle = triangleOf(face);
        // The normals have unit length, so a face's area has no influence; its angle at this
        // position counts only with `kWeightByAngle`.
        sum += triangle.unitNormal() * (has(kWeightByAngle) ? PhTriangleVertexAngle(triangle, corner) : 1);
        if (has(kNormalInfo)) {
            ++result.normalInfo[countEntry];
            result.normalInfo.push_back(index);
        }
    }
    result.vertexNormals.push_back(sum.unit());
}

MeshBuilderResult::Attribute& GeoMeshBuilder2::outputOf(Channel channel) {
    return channel == kPosition ? result.positions : (channel == kTexCoord ? result.texCoords : result.colors);
}

bool GeoMeshBuilder2::isIndexed(Channel channel) const {
    return has(channel == kPosition ? kIndexedPositions : (channel == kTexCoord ? kIndexedTexCoords : kIndexedColors));
}

}  // namespace ph
