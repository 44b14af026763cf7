#pragma once

#include <span>

#include "base/containers/List.h"
#include "engine/graphics/device/VBO.h"
#include "engine/mesh/CollisionCooker.h"
#include "engine/mesh/CompressedMesh.h"
#include "engine/mesh/SkinInfluence.h"
#include "engine/object/NamedObject.h"
#include "engine/object/PPtr.h"

namespace vexil {

class Component;
class MeshLink;
class MessageIdentifier;

/// What is done ahead of time while a mesh loads on the loading thread.
enum MeshUsageFlags : int32_t {
    kMeshCookConvex = 2,
    kMeshCookTriangles = 4,
};

/// Triangles to draw, skin or collide with.
///
/// Setters that refuse their input log an error, change nothing and give false. They need no graphics device: the
/// vertex buffer is brought up to date when it is next asked for. Users hear of changes through a `MeshLink`.
class Mesh final : public NamedObject {
    VEXIL_CLASS(Mesh, NamedObject)
    VEXIL_DECLARE_TRANSFER()

public:
    static constexpr size_t kMaxVertexCount = 65535;
    static constexpr size_t kMaxSubMeshCount = 65000;

    enum IndexFlags : uint32_t {
        kIndicesAreStrip = 2,
        kRebuildCollisionTriangles = 4,
    };

    /// An empty mesh for the engine's own use, which survives level changes. The caller deletes it.
    static Mesh& CreateHidden();

    ~Mesh() override;
    void AwakeAfterThreadedLoad() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    bool IgnoresReferenceTracking() const override { return true; }

    const MeshGeometry& GetGeometry() const { return m_Geometry; }
    /// Leaves one empty sub-mesh. The bind poses and the bounds stay.
    void Clear();
    /// Becomes `source` with its positions, normals and tangents transformed. The bounds are copied as they are.
    void CopyTransformed(const Mesh& source, const Matrix4x4f& matrix);
    void SetMeshCompression(MeshCompression level) { m_MeshCompression = level; }
    void SetMeshUsageFlags(int32_t flags) { m_MeshUsageFlags = flags; }

    // Vertices. The other arrays must be as long as the positions; an empty one drops its channel.

    size_t GetVertexCount() const { return m_Geometry.vertices.size(); }
    /// A new count resizes the other arrays too. The first positions of an empty mesh also set its bounds.
    bool SetVertices(std::span<const Vector3f> positions);
    bool SetNormals(std::span<const Vector3f> normals);
    bool SetColors(std::span<const ColorRGBA32> colors);
    bool SetColors(std::span<const ColorRGBAf> colors);
    bool SetUV(std::span<const Vector2f> uv);
    bool SetUV1(std::span<const Vector2f> uv);
    bool SetTangents(std::span<const Vector4f> tangents);
    bool SetSkin(std::span<const BoneInfluence> skin);

    // Sub-meshes and their indices.

    size_t GetSubMeshCount() const { return m_Geometry.subMeshes.size(); }
    const SubMesh& GetSubMesh(size_t index) const { return m_Geometry.subMeshes[index]; }
    /// New sub-meshes are empty.
    void SetSubMeshCount(size_t count);

    bool Uses16BitIndices() const { return m_Geometry.indices.use16BitIndices != 0; }
    size_t GetTotalIndexCount() const { return m_Geometry.indices.GetCount(); }
    /// Requires `Uses16BitIndices`.
    std::span<const uint16_t> GetSubMeshIndexData(const SubMesh& subMesh) const;

    /// Updates the bounds of the sub-mesh, not those of the mesh. `flags` holds `IndexFlags`.
    bool SetIndices(std::span<const uint32_t> indices, size_t subMesh, uint32_t flags);
    bool SetIndices(std::span<const uint16_t> indices, size_t subMesh, uint32_t flags);
    /// `SetIndices`, keeping the collision triangles up to date.
    bool SetTriangles(std::span<const uint32_t> indices, size_t subMesh = 0, bool isStrip = false);
    bool SetTriangles(std::span<const uint16_t> indices, size_t subMesh = 0, bool isStrip = false);

    /// Appends three indices for each triangle, also of a strip.
    void GetTriangles(size_t subMesh, std::vector<uint32_t>& triangles) const;
    /// Replaces `triangles` by those of all sub-meshes.
    void GetAllTriangles(std::vector<uint32_t>& triangles) const;

    // Bounds.

    const AABB& GetBounds() const { return m_LocalAABB; }
    void SetBounds(const AABB& bounds);
    /// Of the mesh and of every sub-mesh.
    void RecalculateBounds();
    void RecalculateBoundsAndNotify();

    // Drawing.

    /// Never includes the tangent.
    VertexChannelMask GetAvailableChannels() const;
    /// The buffer, holding those of `wanted` and of all earlier wishes that the mesh can supply; its channel mask says
    /// which. Null for a mesh without indices.
    VBO* GetVertexBuffer(VertexChannelMask wanted);
    /// Describes the arrays of the wanted channels. A mesh without colours is given white ones, and the first UV set
    /// stands in for a missing second.
    VertexStreamData GetVertexStreamSource(VertexChannelMask wanted);

    // Skinning.

    const std::vector<Matrix4x4f>& GetBindPoses() const { return m_BindPose; }
    void SetBindPoses(std::span<const Matrix4x4f> poses) { m_BindPose.assign(poses.begin(), poses.end()); }
    /// The influences cut down to 1, 2 or 4 bones a vertex; none for any other number. Valid until the mesh changes.
    SkinInfluences GetSkinInfluence(int bonesPerVertex);
    /// The least number of bones that covers every bone index. Nothing covers a negative index.
    uint64_t GetRequiredBoneCount();

    // Collision. `scaleKind` holds the `ScaleKind` bits of `matrix`, of which only the scale and rotation count.

    void RebuildCollisionTriangles();
    bool CookCollisionMesh(CollisionMeshKind kind, const Matrix4x4f& matrix, uint32_t scaleKind,
                           std::vector<uint8_t>& stream) const;
    /// Null on failure.
    std::unique_ptr<CollisionMesh> CreateCollisionMesh(CollisionMeshKind kind, const Matrix4x4f& matrix,
                                                       uint32_t scaleKind) const;
    /// Unscaled, and cooked on first request. Loading the mesh again replaces them, but not for their present users.
    std::shared_ptr<CollisionMesh> GetSharedTriangleMesh() { return GetSharedCollisionMesh(m_SharedTriangleMesh); }
    std::shared_ptr<CollisionMesh> GetSharedConvexMesh() { return GetSharedCollisionMesh(m_SharedConvexMesh); }
    /// True once the mesh has changed since the shared ones were cooked; a collider then cooks its own.
    bool IsCollisionDirty() const { return m_IsCollisionDirty; }

private:
    friend class MeshLink;
    friend Mesh& InstantiateMeshForComponent(Mesh* mesh, const Component& component);
    friend PPtr<Mesh> GetMeshForCopiesOf(const Component& component, PPtr<Mesh> mesh);

    struct SharedCollisionMesh {
        CollisionMeshKind kind;
        std::vector<uint8_t> stream{};  ///< Cooked on the loading thread, and waiting for the main thread.
        std::shared_ptr<CollisionMesh> mesh{};
    };

    template <class T>
    bool CheckChannelSize(std::span<const T> values, const char* name) const;
    template <class T>
    bool SetChannel(std::vector<T>& channel, std::span<const T> values, const char* name);
    template <class Index>
    bool StoreIndices(std::span<const Index> indices, size_t subMesh, uint32_t flags);
    void ResizeIndexRange(size_t subMesh, size_t indexCount);
    void FinishReading(const CompressedMesh& compressed);

    void SetChannelsDirty(bool verticesChanged, bool indicesChanged);
    void NotifyUsers(const MessageIdentifier& message);

    std::shared_ptr<CollisionMesh> GetSharedCollisionMesh(SharedCollisionMesh& shared);
    void CreatePrecookedCollisionMeshes();
    void MarkCollisionDirty();

    MeshGeometry m_Geometry;
    std::vector<Matrix4x4f> m_BindPose;  ///< From the mesh's space to each bone's.
    AABB m_LocalAABB;
    MeshCompression m_MeshCompression = MeshCompression::kOff;
    int32_t m_MeshUsageFlags = 0;

    VBO m_VertexBuffer;
    VertexChannelMask m_RequestedChannels = 0;  ///< Only grows, so that passes with different needs settle.
    bool m_AreVerticesDirty = true;
    bool m_AreIndicesDirty = true;

    SkinCache m_SkinCache;

    SharedCollisionMesh m_SharedTriangleMesh{CollisionMeshKind::kTriangles};
    SharedCollisionMesh m_SharedConvexMesh{CollisionMeshKind::kConvex};
    bool m_IsCollisionDirty = false;

    List<MeshLink> m_Users;
    InstanceID m_Owner = 0;  ///< The game object whose private copy this is.
    PPtr<Mesh> m_ForCopies;  ///< Has the same geometry, until that changes.
};

/// A mesh that only the game object of `component` uses: `mesh` if it is that already, else a copy of it, and without
/// `mesh` a new empty one.
Mesh& InstantiateMeshForComponent(Mesh* mesh, const Component& component);
/// The mesh that copies of `component` begin with: `mesh`, or if it is the private copy of its game object, one that
/// stays as `mesh` is now.
PPtr<Mesh> GetMeshForCopiesOf(const Component& component, PPtr<Mesh> mesh);

}  // namespace vexil
