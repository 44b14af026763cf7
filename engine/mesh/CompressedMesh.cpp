/*
 * Turns a mesh's geometry into packed lists of quantised numbers and back. Compress flattens each
 * array into a run of floats or integers, packs it, and leaves out what the reader can derive: the
 * size of a direction's z, and a fourth bone weight. Decompress first checks that the item counts
 * agree, because the unpacking helpers index one list by the length of another. The skin lists
 * have no fixed length per vertex, so they are checked while they are read.
 */
#include "engine/mesh/CompressedMesh.h"

#include <cstring>

#include "base/Log.h"
#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Bits for each stored float.
struct Widths {
    int position = 0, uv = 0, direction = 0;
};

// A level outside kLow to kHigh, which includes kOff, gives zero for all three widths.
constexpr Widths GetWidths(MeshCompression level) {
    const bool isKnown = level >= MeshCompression::kLow && level <= MeshCompression::kHigh;
    return isKnown ? Widths{.position = 20, .uv = 16, .direction = 8} : Widths{};
}

// The shares of one vertex reach this sum, and the reader takes the vertex as finished once they
// do. A different value would split skin lists that are already stored at the wrong places.
constexpr uint32_t kFullWeight = 31;
constexpr int kMaxStoredWeights = 3;

/// Appends the first `count` components of each vector.
template <class Vector>
void AppendComponents(const std::vector<Vector>& vectors, int count, std::vector<float>& components) {
    for (const Vector& vector : vectors) {
        for (int i = 0; i < count; ++i) components.push_back(vector[i]);
    }
}

/// Takes a run of floats as values that consist of nothing else.
template <class T>
std::vector<T> FromComponents(std::span<const float> components) {
    // Counts whole values only: seven floats read as Vector3f are 28 bytes, which gives two values
    // and drops the last float.
    std::vector<T> values(components.size_bytes() / sizeof(T));
    // An empty vector may have a null data pointer, which memcpy must not be given even for zero
    // bytes.
    if (!values.empty()) std::memcpy(static_cast<void*>(values.data()), components.data(), values.size() * sizeof(T));
    return values;
}

/// Packs x and y of unit vectors, and the signs of their other components.
template <class Vector>
void PackDirections(const std::vector<Vector>& directions, int width, PackedFloatVector& xy, PackedIntVector& signs) {
    if (directions.empty()) return;
    std::vector<float> components;
    AppendComponents(directions, 2, components);
    xy.PackFloats(components, width);

    std::vector<uint32_t> isPositive;
    for (const Vector& direction : directions) {
        // Starts at the third component, so a Vector3f adds one sign and a Vector4f two, z before
        // w. Zero counts as not positive.
        for (size_t i = 2; i < sizeof(Vector) / sizeof(float); ++i) isPositive.push_back(direction[i] > 0);
    }
    signs.PackInts(isPositive);
}

// Solves x² + y² + z² = 1 for z, which leaves only its sign to be stored. With x 0.6 and y 0, z is
// 0.8 or -0.8.
Vector3f RestoreDirection(float x, float y, bool isZPositive) {
    const float zSquared = 1 - x * x - y * y;
    // Quantised x and y can have squares that add up to more than 1, as 0.8 and 0.62 do with
    // 1.0244. The square root would be NaN, so the vector is laid into the xy plane and made unit
    // length again.
    if (zSquared < 0) return Normalize({x, y, 0});
    return {x, y, isZPositive ? std::sqrt(zSquared) : -std::sqrt(zSquared)};
}

// Reads one sign for each x and y pair without checking, so HasConsistentCounts must have passed.
std::vector<Vector3f> UnpackNormals(const std::vector<float>& xy, const std::vector<uint32_t>& signs) {
    std::vector<Vector3f> normals(xy.size() / 2);
    for (size_t i = 0; i < normals.size(); ++i) normals[i] = RestoreDirection(xy[2 * i], xy[2 * i + 1], signs[i]);
    return normals;
}

std::vector<Vector4f> UnpackTangents(const std::vector<float>& xy, const std::vector<uint32_t>& signs) {
    std::vector<Vector4f> tangents(xy.size() / 2);
    for (size_t i = 0; i < tangents.size(); ++i) {
        // The signs lie in pairs, z then w. Since only the sign of w is stored, it comes back as
        // exactly 1 or -1.
        const Vector3f direction = RestoreDirection(xy[2 * i], xy[2 * i + 1], signs[2 * i]);
        tangents[i] = {direction.x, direction.y, direction.z, signs[2 * i + 1] ? 1.0f : -1.0f};
    }
    return tangents;
}

// The second set follows the whole first set, so n vertices give 2n or 4n floats. The reader tells
// the two apart by that count alone, which leaves no way to express a second set without a first.
void PackUV(const MeshGeometry& geometry, int width, PackedFloatVector& packed) {
    if (geometry.uv.empty()) {
        if (geometry.uv1.empty()) return;
        LogError(
            "Mesh compression doesn't work on Meshes wich only have a UV1 channel but no UV0 channel. UVs will be "
            "dropped.");
        return;
    }
    std::vector<float> components;
    AppendComponents(geometry.uv, 2, components);
    AppendComponents(geometry.uv1, 2, components);
    packed.PackFloats(components, width, PackedFloatVector::Precision::kOfUnit);
}

// Trailing zero weights are cut off first. A vertex whose weights are all zero still stores one
// share, which the top-up at the end raises to 31, so it follows its first bone fully.
void AppendInfluence(const BoneInfluence& influence, std::vector<uint32_t>& weights, std::vector<uint32_t>& bones) {
    int last = 3;
    while (last > 0 && influence.weight[last] == 0) --last;

    uint32_t sum = 0;
    int stored = 0;
    // Stops as soon as the sum is full, and any influences after that are dropped. A single weight
    // of 1 is stored as 31 with one bone.
    for (; stored < kMaxStoredWeights && stored <= last && sum < kFullWeight; ++stored) {
        weights.push_back(SaturatingCast<uint8_t>(influence.weight[stored] * kFullWeight));
        bones.push_back(influence.boneIndex[stored]);
        sum += weights.back();
    }
    if (sum >= kFullWeight) return;
    // A fourth influence stores its bone only: after shares of 10, 10 and 10 the reader gives it
    // the remaining 1.
    if (last == kMaxStoredWeights) {
        bones.push_back(influence.boneIndex[last]);
    } else {
        // With fewer influences, the last one takes what rounding lost, so shares of 15 and 15
        // become 15 and 16. Without this the reader would run on into the next vertex.
        weights.back() += kFullWeight - sum;
    }
}

/// False unless the two lists describe exactly `skin.size()` vertices.
bool UnpackSkin(const std::vector<uint32_t>& weights, const std::vector<uint32_t>& bones,
                std::vector<BoneInfluence>& skin) {
    auto weight = weights.begin();
    auto bone = bones.begin();
    for (BoneInfluence& influence : skin) {
        uint64_t sum = 0;
        for (int i = 0; sum < kFullWeight; ++i) {
            const bool isStored = i < kMaxStoredWeights;
            if (bone == bones.end() || (isStored && weight == weights.end())) return false;
            // The fourth share is whatever is missing from 31. It always completes the sum, so the
            // loop never goes beyond the four slots.
            const uint64_t share = isStored ? *weight++ : kFullWeight - sum;
            influence.weight[i] = static_cast<float>(static_cast<double>(share) / kFullWeight);
            influence.boneIndex[i] = static_cast<int32_t>(*bone++);
            sum += share;
        }
    }
    return weight == weights.end();
}

}  // namespace

// Arrays that are absent leave their packed lists untouched, so this expects a newly made
// CompressedMesh.
void CompressedMesh::Compress(const MeshGeometry& geometry, MeshCompression level) {
    const Widths widths = GetWidths(level);

    std::vector<float> positions;
    AppendComponents(geometry.vertices, 3, positions);
    m_Vertices.PackFloats(positions, widths.position);

    std::vector<uint32_t> indices(geometry.indices.GetCount());
    for (size_t i = 0; i < indices.size(); ++i) indices[i] = geometry.indices.Get(i);
    m_Triangles.PackInts(indices);

    PackUV(geometry, widths.uv, m_UV);
    PackDirections(geometry.normals, widths.direction, m_Normals, m_NormalSigns);
    PackDirections(geometry.tangents, widths.direction, m_Tangents, m_TangentSigns);

    std::vector<uint32_t> weights, bones;
    for (const BoneInfluence& influence : geometry.skin) AppendInfluence(influence, weights, bones);
    m_Weights.PackInts(weights);
    m_BoneIndices.PackInts(bones);
}

bool CompressedMesh::HasConsistentCounts() const {
    const auto areValid = [](const auto&... vectors) { return (vectors.IsValid() && ...); };
    if (!areValid(m_Vertices, m_UV, m_BindPoses, m_Normals, m_Tangents, m_Weights, m_NormalSigns, m_TangentSigns,
                  m_BoneIndices, m_Triangles)) {
        return false;
    }
    const uint64_t count = m_Vertices.m_NumItems / 3;
    // The product is formed in 64 bits, so a large count cannot wrap round and match by accident.
    // Four vertices allow 0, 8 or 16 UV floats.
    const auto holds = [&](const auto& vector, int perVertex) { return vector.m_NumItems == count * perVertex; };
    return (holds(m_UV, 0) || holds(m_UV, 2) || holds(m_UV, 4)) &&
           (holds(m_Normals, 0) || (holds(m_Normals, 2) && holds(m_NormalSigns, 1))) &&
           (holds(m_Tangents, 0) || (holds(m_Tangents, 2) && holds(m_TangentSigns, 2)));
}

bool CompressedMesh::Decompress(MeshGeometry& geometry, std::vector<Matrix4x4f>& bindPoses) const {
    if (!HasConsistentCounts()) return false;

    const std::vector<uint32_t> indices = m_Triangles.UnpackInts();
    // The index width is the one `geometry` already has, so it must be set before this call.
    geometry.indices.bytes.resize(indices.size() * geometry.indices.GetIndexSize());
    for (size_t i = 0; i < indices.size(); ++i) geometry.indices.Set(i, indices[i]);

    geometry.vertices = FromComponents<Vector3f>(m_Vertices.UnpackFloats());
    const size_t count = geometry.vertices.size();

    const std::vector<float> uv = m_UV.UnpackFloats();
    // A single set uses up all the floats, which leaves an empty span and so no second set.
    const size_t firstSetSize = uv.empty() ? 0 : 2 * count;
    geometry.uv = FromComponents<Vector2f>(std::span(uv).first(firstSetSize));
    geometry.uv1 = FromComponents<Vector2f>(std::span(uv).subspan(firstSetSize));

    // Without stored bind poses, those the caller passed in stay.
    if (m_BindPoses.m_NumItems != 0) bindPoses = FromComponents<Matrix4x4f>(m_BindPoses.UnpackFloats());
    geometry.normals = UnpackNormals(m_Normals.UnpackFloats(), m_NormalSigns.UnpackInts());
    geometry.tangents = UnpackTangents(m_Tangents.UnpackFloats(), m_TangentSigns.UnpackInts());

    // UnpackSkin takes the number of vertices from this size. With no weights it is zero and the
    // loop there does not run.
    geometry.skin.assign(m_Weights.m_NumItems == 0 ? 0 : count, {});
    return UnpackSkin(m_Weights.UnpackInts(), m_BoneIndices.UnpackInts(), geometry.skin);
}

template <class TransferFunction>
void CompressedMesh::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_Vertices, "m_Vertices");
    transfer.Transfer(m_UV, "m_UV");
    transfer.Transfer(m_BindPoses, "m_BindPoses");
    transfer.Transfer(m_Normals, "m_Normals");
    transfer.Transfer(m_Tangents, "m_Tangents");
    transfer.Transfer(m_Weights, "m_Weights");
    transfer.Transfer(m_NormalSigns, "m_NormalSigns");
    transfer.Transfer(m_TangentSigns, "m_TangentSigns");
    transfer.Transfer(m_BoneIndices, "m_BoneIndices");
    transfer.Transfer(m_Triangles, "m_Triangles");
}
// Transfer is defined here and not in the header, so the instantiations that other files link
// against must come from here.
VEXIL_INSTANTIATE_TRANSFER(CompressedMesh);

}  // namespace vexil
