#pragma once

#include <optional>
#include <span>

#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/geo/GeoContainer.h"

namespace ph {

enum class MeshBuilderOption : uint32_t {
    kDropDegenerates = 1 << 0,
    kThreeTexCoords = 1 << 1,  ///< Without it the third texture coordinate is set to 0.
    kVertexNormals = 1 << 2,   ///< Smoothed over the faces that share a smoothing group.
    kFaceNormals = 1 << 3,
    kNormalInfo = 1 << 4,
    kIndexedPositions = 1 << 5,
    kIndexedTexCoords = 1 << 6,
    kIndexedColors = 1 << 7,
    kRelativeIndices = 1 << 8,  ///< Each submesh numbers its vertices from 0.
    kFixedPositions = 1 << 9,   ///< Positions are neither merged nor duplicated.
    kWeightByAngle = 1 << 10,   ///< A face adds to a vertex normal in proportion to its angle there.
};

struct MeshBuilderCreate {
    uint32_t faceCount = 0;
    std::span<const PhVec3> positions{};
    std::span<const PhVec3> texCoords{};
    std::span<const PhVec3> colors{};
    PhFlags<MeshBuilderOption> options{};
};

struct MeshBuilderFace {
    uint32_t index = 0;  ///< Comes back in the face remap.
    TriangleIndices positions{};
    std::optional<TriangleIndices> texCoords{};
    std::optional<TriangleIndices> colors{};
    uint32_t material = UINT32_MAX;
    uint32_t smoothingGroups = 1;  ///< A bit mask. A face in no group is flat.
    bool reversed = false;
};

struct MeshBuilderResult {
    /// Stands for the texture coordinate or colour that a face did not give.
    static constexpr uint32_t kNoIndex = UINT32_MAX;

    /// Indexed, `indices` has an entry for each vertex. Otherwise it is empty and `values` has.
    struct Attribute {
        GeoScratch<uint32_t> indices;
        GeoScratch<PhVec3> values;
    };

    struct Submesh {
        uint32_t material;
        uint32_t smoothingGroups;
        uint32_t faceCount;
        uint32_t vertexCount;
    };

    struct Material {
        uint32_t id;
        uint32_t faceCount = 0;
        uint32_t vertexCount = 0;
        uint32_t submeshCount = 0;
    };

    GeoScratch<TriangleIndices> topology;  ///< One submesh after the other.
    GeoScratch<uint32_t> faceRemap;        ///< The index given for each face; empty when that is its position.
    GeoScratch<PhVec3> faceNormals;        ///< In the order of `topology`.
    GeoScratch<Submesh> submeshes;         ///< Ascending by material, then by smoothing groups.
    GeoScratch<Material> materials;

    uint32_t vertexCount = 0;
    Attribute positions;
    Attribute texCoords;
    Attribute colors;
    GeoScratch<PhVec3> vertexNormals;
    GeoScratch<uint32_t> normalInfo;  ///< For each vertex, the number of faces in its normal and then those faces.
};

/// Turns faces that index positions, texture coordinates and colours separately into a mesh with one index to a corner.
/// Unused and repeated values go, and vertices are numbered in the order of their first use.
class GeoMeshBuilder2 {
public:
    explicit GeoMeshBuilder2(const MeshBuilderCreate& create);

    /// False when the builder is full or an index is out of range. A degenerate face that is dropped counts as added.
    bool addFace(const MeshBuilderFace& face);

    /// Nothing without faces. It uses the builder up.
    std::optional<MeshBuilderResult> build() &&;

private:
    enum Channel : size_t { kPosition, kTexCoord, kColor, kChannelCount };

    /// An index for each channel.
    using Corner = std::array<uint32_t, kChannelCount>;

    struct Face {
        TriangleIndices corners;
        uint32_t index;
        uint32_t material;
        uint32_t smoothingGroups;
    };

    bool has(MeshBuilderOption option) const { return options.has(option); }
    TriangleIndices positionsOf(const Face& face) const;
    PhTriangle triangleOf(const Face& face) const;

    void compact(Channel channel);
    void separateFlatFaces();
    void mergeCorners();
    void sortFaces();
    void listFacesByPosition();

    void emitSubmesh(std::span<const Face> run, std::span<uint32_t> vertexOfCorner);
    void emitVertex(const Corner& corner, uint32_t smoothingGroups);
    void emitNormal(uint32_t position, uint32_t smoothingGroups);
    MeshBuilderResult::Attribute& outputOf(Channel channel);
    bool isIndexed(Channel channel) const;

    PhFlags<MeshBuilderOption> options;
    uint32_t capacity;
    std::array<GeoScratch<PhVec3>, kChannelCount> values;
    GeoScratch<Corner> corners;
    GeoScratch<Face> faces;
    GeoScratch<std::pair<uint32_t, uint32_t>> facesByPosition;  ///< Sorted pairs of a position and a face that uses it.
    MeshBuilderResult result;
};

}  // namespace ph
