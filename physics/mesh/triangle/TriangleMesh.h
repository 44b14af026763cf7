#pragma once

#include "physics/mesh/MeshDescs.h"
#include "physics/mesh/stream/PhStream.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"
#include "physics/mesh/triangle/PenetrationMap.h"

namespace ph {

/// Where the solid of a height-field mesh lies.
struct HeightFieldMode {
    int axis;
    bool solidAbove;  ///< The extent is above the mesh on that axis, not below.
};

/// A piece of a mesh that a shape can map in and out by itself.
struct MeshPage {
    PhBounds3 bounds;
    GeoContainer<std::byte> data{};
};

/// A cooked triangle mesh. Until a load has succeeded it has no triangles, and no model to ask for.
class TriangleMesh : public InternalTriangleMesh, public PhAllocateable<PhMemoryTag{49}> {
public:
    /// Reads what `CookTriangleMeshToStream` wrote. False, with the mesh as it was, when the data is not sound.
    bool load(PhStream& stream);
    /// Leaves it as it was before its first load.
    void releaseMeshData() { *this = TriangleMesh(); }

    /// Nothing for an ordinary mesh.
    const std::optional<HeightFieldMode>& getHeightFieldMode() const { return heightFieldMode; }
    float getHeightFieldVerticalExtent() const { return heightFieldVerticalExtent; }

    /// False, with a report, for empty or unsound data. Unsound data also costs the mesh the map that it had.
    bool loadPMap(const PhPMap& pmap);
    const PenetrationMap* getPenetrationMap() const { return penetrationMap.get(); }

    // Both are 0 without a map.
    uint32_t getPMapSize() const;
    uint32_t getPMapDensity() const;

    /// Stores the map in `pmap.data`; false unless `pmap.dataSize` is `getPMapSize`.
    bool getPMapData(const PhPMap& pmap) const;

    /// The description points into the mesh.
    TriangleMeshCookDesc saveToDesc() const;

    /// Every mesh has the one submesh 0.
    PhInternalArrayView getInternalArray(uint32_t submesh, PhInternalArray array) const;

    /// Cooking makes none.
    GeoContainer<MeshPage> pages;

protected:
    static constexpr std::string_view kChunkId = "MESH";
    static constexpr uint32_t kChunkVersion = 1;
    static constexpr uint32_t kMaxCount =
        (1u << 28) - 1;  ///< Of vertices and of triangles: what a tree's leaf can name.
    static constexpr uint32_t kMaxPartCount = 65536;

    /// What the stored mesh holds, and how wide its vertex indices are: 32 bits unless a flag says otherwise.
    enum class SerialFlag : uint32_t {
        kMaterials = 1,
        kFaceRemap = 2,
        kPaged = 4,
        k8BitIndices = 8,
        k16BitIndices = 16
    };

    /// Makes this a height-field mesh if `extent` lies outside its bounds, and warns if it does not.
    void setHeightField(PhHeightFieldAxis axis, float extent);
    PhHeightFieldAxis getHeightFieldVerticalAxis() const;

    /// The flat parts are stored as indices of up to this value.
    uint32_t getFlatPartWidth() const { return flatPartCount <= UINT8_MAX ? UINT8_MAX : UINT16_MAX; }

    float convexEdgeThreshold = 0;

private:
    bool loadBody(ChunkReader& reader);
    bool loadGeometry(ChunkReader& reader, PhFlags<SerialFlag> flags);
    bool loadTriangleTables(ChunkReader& reader, PhFlags<SerialFlag> flags);

    std::optional<HeightFieldMode> heightFieldMode;
    float heightFieldVerticalExtent = 0;
    std::unique_ptr<PenetrationMap> penetrationMap;
};

}  // namespace ph
