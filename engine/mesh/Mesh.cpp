/*
 * Keeps a mesh's geometry together with what is derived from it: bounds, a vertex buffer, reduced
 * skin influences and collision meshes. The setters for vertices and indices check their input,
 * replace the arrays and mark derived data as stale; GetVertexBuffer refills the buffer when it is
 * next asked for. SetChannelsDirty and NotifyUsers pass changes on to the linked users and drop
 * the frozen copy that GetMeshForCopiesOf hands out. The last two functions decide when a game
 * object gets a mesh of its own and what its copies begin with.
 */
#include "engine/mesh/Mesh.h"

#include <algorithm>

#include "base/Log.h"
#include "base/math/Matrix3x3.h"
#include "engine/assets/TransferUtility.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/mesh/MeshLink.h"
#include "engine/scene/Component.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

// An empty vector may still return a non-null pointer, while a null entry is how the stream
// description marks a channel as missing.
template <class T>
const void* GetDataOrNull(const std::vector<T>& channel) {
    return channel.empty() ? nullptr : channel.data();
}

/// Why the indices cannot be stored; null if they can.
template <class Index>
const char* FindIndexError(const MeshGeometry& geometry, std::span<const Index> indices, size_t subMesh, bool isStrip) {
    if (!indices.empty() && !indices.data()) return "failed setting triangles. triangles is NULL";
    if (subMesh >= geometry.subMeshes.size()) return "Failed setting triangles. Submesh index is out of bounds.";
    if (!isStrip && indices.size() % 3 != 0) {
        return "Failed setting triangles. The number of supplied triangle indices must be a multiple of 3.";
    }
    // The maximum of an empty range is undefined, hence the first test. With four vertices, index
    // 3 passes and 4 is refused.
    if (!indices.empty() && std::ranges::max(indices) >= geometry.vertices.size()) {
        return "Failed setting triangles. Some indices are referencing out of bounds vertices.";
    }
    return nullptr;
}

// Gives 4 for a list and 6 for a strip.
constexpr uint32_t GetTriangleFlags(bool isStrip) {
    return isStrip ? Mesh::kRebuildCollisionTriangles | Mesh::kIndicesAreStrip : Mesh::kRebuildCollisionTriangles;
}

}  // namespace

Mesh& Mesh::CreateHidden() {
    Mesh& mesh = CreateObject<Mesh>();
    // Nothing loads this mesh, so the step that normally follows loading is called by hand.
    mesh.AwakeAfterLoad(AwakeMode::kCreated);
    mesh.SetHideFlags(kHideFlagsEngineOwned);
    return mesh;
}

Mesh::~Mesh() {
    // The loop ends only because Set(nullptr) takes the link off m_Users. The front is read afresh
    // each time, since a handler may remove further links. Each user is told after its link is
    // cleared, so its handler no longer finds the dying mesh there.
    while (!m_Users.empty()) {
        MeshLink& link = m_Users.front();
        link.Set(nullptr);
        SendMessageToObject(link.GetUser(), messages::kOnDidModifyMeshDelete);
    }
}

void Mesh::AwakeAfterLoad(AwakeMode mode) {
    m_SkinCache.Clear();
    // Cooked data read from a file matches the geometry that came with it. In the other modes the
    // geometry may differ, so colliders are made to cook their own.
    if (!IsLoadedFromFile(mode)) MarkCollisionDirty();
    CreatePrecookedCollisionMeshes();
    // Called only to fill the buffer ahead of the first draw. Without a graphics device this is
    // skipped, and the dirty flags keep the work pending.
    if (gGfxDevice) GetVertexBuffer(GetAvailableChannels());
}

void Mesh::Clear() {
    m_Geometry.Clear();
    m_SkinCache.Clear();
    SetChannelsDirty(true, true);
    MarkCollisionDirty();
}

void Mesh::CopyTransformed(const Mesh& source, const Matrix4x4f& matrix) {
    m_Geometry = source.m_Geometry;
    m_LocalAABB = source.m_LocalAABB;
    m_SkinCache.Clear();

    // Normals need the inverse transpose to stay perpendicular to a surface that is scaled
    // unevenly. Scaling x by 2 turns the surface direction (1, -1, 0) into (2, -1, 0), and the
    // normal (1, 1, 0) into (0.5, 1, 0) before normalising; their dot product is still 0.
    Matrix3x3f normalMatrix = Matrix3x3f::FromMatrix4x4f(matrix);
    normalMatrix.InvertTranspose();
    for (Vector3f& position : m_Geometry.vertices) position = matrix.MultiplyPoint3(position);
    for (Vector3f& normal : m_Geometry.normals) normal = NormalizeSafe(normalMatrix.MultiplyVector3(normal));
    for (Vector4f& tangent : m_Geometry.tangents) {
        const Vector3f direction = NormalizeSafe(normalMatrix.MultiplyVector3({tangent.x, tangent.y, tangent.z}));
        // w is carried over as it is, because it is not part of the direction.
        tangent = {direction.x, direction.y, direction.z, tangent.w};
    }
    SetChannelsDirty(true, true);
    MarkCollisionDirty();
}

bool Mesh::SetVertices(std::span<const Vector3f> positions) {
    const size_t oldCount = GetVertexCount();
    const bool countChanges = positions.size() != oldCount;
    if (countChanges) {
        if (positions.size() > kMaxVertexCount) {
            LogError("Mesh.vertices is too large. A mesh may not have more than 65000 vertices.", GetInstanceID());
            return false;
        }
        // Refuses to shrink below the highest vertex in use, so stored indices stay in range.
        // Callers who want fewer vertices must replace the triangles first.
        if (!m_Geometry.indices.FitsVertexCount(positions.size())) {
            LogError(
                "Mesh.vertices is too small. The supplied vertex array has less vertices than are referenced by the "
                "triangles array.",
                GetInstanceID());
            return false;
        }
        m_Geometry.ResizeVertices(positions.size());
        // The skin was resized with the other arrays, so influences reduced from the old one no
        // longer fit.
        m_SkinCache.Clear();
    }
    std::ranges::copy(positions, m_Geometry.vertices.begin());
    // Later calls leave the bounds alone, even if the positions move outside them; the caller then
    // has to recalculate them.
    if (countChanges && oldCount == 0) RecalculateBoundsAndNotify();
    SetChannelsDirty(true, countChanges);
    MarkCollisionDirty();
    return true;
}

template <class T>
bool Mesh::CheckChannelSize(std::span<const T> values, const char* name) const {
    // An empty array passes whatever the vertex count, which is how a channel gets removed.
    if (values.empty() || values.size() == GetVertexCount()) return true;
    LogError(std::string("Mesh.") + name +
                 " is out of bounds. The supplied array needs to be the same size as the Mesh.vertices array.",
             GetInstanceID());
    return false;
}

template <class T>
bool Mesh::SetChannel(std::vector<T>& channel, std::span<const T> values, const char* name) {
    if (!CheckChannelSize(values, name)) return false;
    channel.assign(values.begin(), values.end());
    SetChannelsDirty(true, false);
    return true;
}

bool Mesh::SetNormals(std::span<const Vector3f> normals) {
    return SetChannel(m_Geometry.normals, normals, "normals");
}

bool Mesh::SetColors(std::span<const ColorRGBA32> colors) {
    return SetChannel(m_Geometry.colors, colors, "colors");
}

bool Mesh::SetColors(std::span<const ColorRGBAf> colors) {
    // Checked before the resize, since a refused array must leave the present colours as they
    // were.
    if (!CheckChannelSize(colors, "colors")) return false;
    m_Geometry.colors.resize(colors.size());
    std::ranges::transform(colors, m_Geometry.colors.begin(), &ColorRGBAf::ToColorRGBA32);
    SetChannelsDirty(true, false);
    return true;
}

bool Mesh::SetUV(std::span<const Vector2f> uv) {
    return SetChannel(m_Geometry.uv, uv, "uv");
}

bool Mesh::SetUV1(std::span<const Vector2f> uv) {
    return SetChannel(m_Geometry.uv1, uv, "uv1");
}

bool Mesh::SetTangents(std::span<const Vector4f> tangents) {
    return SetChannel(m_Geometry.tangents, tangents, "tangents");
}

bool Mesh::SetSkin(std::span<const BoneInfluence> skin) {
    // The cache is built from the skin and has to be emptied whenever the skin changes.
    m_SkinCache.Clear();
    return SetChannel(m_Geometry.skin, skin, "skin");
}

void Mesh::SetSubMeshCount(size_t count) {
    if (count > kMaxSubMeshCount)
        return LogError("Mesh.subMeshCount is too large. A mesh may not have more than 65000 sub-meshes.",
                        GetInstanceID());
    std::vector<SubMesh>& subMeshes = m_Geometry.subMeshes;
    std::vector<uint8_t>& bytes = m_Geometry.indices.bytes;
    if (count == subMeshes.size()) return;
    if (count < subMeshes.size()) {
        // Sub-meshes lie in the index bytes in order and without gaps, so everything from the
        // first dropped one onwards can be cut off.
        bytes.resize(subMeshes[count].firstByte);
        subMeshes.resize(count);
        RebuildCollisionTriangles();
    } else {
        SubMesh empty;
        // An empty sub-mesh starts at the end of the bytes, which keeps the ranges in order for a
        // later ResizeIndexRange.
        empty.firstByte = static_cast<uint32_t>(bytes.size());
        subMeshes.resize(count, empty);
    }
    SetChannelsDirty(false, true);
}

// The span points straight into the index bytes and becomes invalid when indices are set or
// sub-meshes removed.
std::span<const uint16_t> Mesh::GetSubMeshIndexData(const SubMesh& subMesh) const {
    return {reinterpret_cast<const uint16_t*>(m_Geometry.indices.bytes.data() + subMesh.firstByte), subMesh.indexCount};
}

/// Makes room for a sub-mesh's new indices and moves the later sub-meshes along.
void Mesh::ResizeIndexRange(size_t subMesh, size_t indexCount) {
    std::vector<SubMesh>& subMeshes = m_Geometry.subMeshes;
    std::vector<uint8_t>& bytes = m_Geometry.indices.bytes;
    const uint32_t indexSize = m_Geometry.indices.GetIndexSize();

    const auto start = bytes.begin() + subMeshes[subMesh].firstByte;
    const size_t oldSize = size_t{subMeshes[subMesh].indexCount} * indexSize;
    const size_t newSize = indexCount * indexSize;
    if (newSize > oldSize) {
        // Bytes are added or removed at the start of the range, which shifts the sub-mesh's old
        // indices about. That does no harm, as StoreIndices overwrites the whole range next.
        bytes.insert(start, newSize - oldSize, 0);
    } else {
        bytes.erase(start, start + (oldSize - newSize));
    }

    subMeshes[subMesh].indexCount = static_cast<uint32_t>(indexCount);
    for (size_t i = subMesh + 1; i < subMeshes.size(); ++i) {
        // Each start follows from the one before, so the loop must run upwards. With 16-bit
        // indices, a sub-mesh at byte 12 with 6 indices puts the next one at 24.
        subMeshes[i].firstByte = subMeshes[i - 1].firstByte + subMeshes[i - 1].indexCount * indexSize;
    }
}

template <class Index>
bool Mesh::StoreIndices(std::span<const Index> source, size_t subMeshIndex, uint32_t flags) {
    // All checks come before the first change, so a refused call leaves the mesh as it was. An
    // empty source is accepted and empties the sub-mesh.
    if (const char* error = FindIndexError(m_Geometry, source, subMeshIndex, flags & kIndicesAreStrip)) {
        LogError(error, GetInstanceID());
        return false;
    }
    // They may be another sub-mesh's, which are about to move.
    const std::vector<Index> indices(source.begin(), source.end());
    ResizeIndexRange(subMeshIndex, indices.size());
    SubMesh& subMesh = m_Geometry.subMeshes[subMeshIndex];
    // Set counts in indices, not bytes: byte 12 is position 6 with 16-bit indices.
    const size_t first = subMesh.firstByte / m_Geometry.indices.GetIndexSize();
    for (size_t i = 0; i < indices.size(); ++i) m_Geometry.indices.Set(first + i, indices[i]);

    subMesh.isTriStrip = flags & kIndicesAreStrip;
    // Measuring and bounds work on the stored sub-mesh, so they come after its indices and its
    // strip flag are written.
    m_Geometry.MeasureSubMesh(subMesh);
    subMesh.localAABB = m_Geometry.ComputeBounds(subMesh);
    NotifyUsers(messages::kOnDidModifyMeshBounds);

    // Without this flag the collision data is left as it is, and the caller must call
    // RebuildCollisionTriangles once done. That saves repeated work when several sub-meshes are
    // set in a row.
    if (flags & kRebuildCollisionTriangles) RebuildCollisionTriangles();
    SetChannelsDirty(false, true);
    return true;
}

bool Mesh::SetIndices(std::span<const uint32_t> indices, size_t subMesh, uint32_t flags) {
    return StoreIndices(indices, subMesh, flags);
}

bool Mesh::SetIndices(std::span<const uint16_t> indices, size_t subMesh, uint32_t flags) {
    return StoreIndices(indices, subMesh, flags);
}

bool Mesh::SetTriangles(std::span<const uint32_t> indices, size_t subMesh, bool isStrip) {
    return SetIndices(indices, subMesh, GetTriangleFlags(isStrip));
}

bool Mesh::SetTriangles(std::span<const uint16_t> indices, size_t subMesh, bool isStrip) {
    return SetIndices(indices, subMesh, GetTriangleFlags(isStrip));
}

void Mesh::GetTriangles(size_t subMesh, std::vector<uint32_t>& triangles) const {
    // On a bad index `triangles` keeps what it held.
    if (subMesh >= GetSubMeshCount()) {
        LogError("Failed getting triangles. Submesh index is out of bounds.", GetInstanceID());
        return;
    }
    m_Geometry.AppendTriangles(GetSubMesh(subMesh), triangles);
}

void Mesh::GetAllTriangles(std::vector<uint32_t>& triangles) const {
    triangles.clear();
    for (const SubMesh& subMesh : m_Geometry.subMeshes) m_Geometry.AppendTriangles(subMesh, triangles);
}

void Mesh::SetBounds(const AABB& bounds) {
    m_LocalAABB = bounds;
    NotifyUsers(messages::kOnDidModifyMeshBounds);
}

void Mesh::RecalculateBounds() {
    MinMaxBox box;
    for (const Vector3f& position : m_Geometry.vertices) box.Encapsulate(position);
    // Without vertices the box has never taken in a point, so a default AABB is used instead.
    m_LocalAABB = m_Geometry.vertices.empty() ? AABB{} : AABB::FromMinMaxBox(box);
    for (SubMesh& subMesh : m_Geometry.subMeshes) subMesh.localAABB = m_Geometry.ComputeBounds(subMesh);
}

void Mesh::RecalculateBoundsAndNotify() {
    RecalculateBounds();
    NotifyUsers(messages::kOnDidModifyMeshBounds);
}

VertexChannelMask Mesh::GetAvailableChannels() const {
    // Position is reported even for a mesh without vertices; the other channels only if their
    // arrays are filled.
    VertexChannelMask channels = ChannelBit(kChannelPosition);
    if (!m_Geometry.normals.empty()) channels |= ChannelBit(kChannelNormal);
    if (!m_Geometry.colors.empty()) channels |= ChannelBit(kChannelColor);
    if (!m_Geometry.uv.empty()) channels |= ChannelBit(kChannelTexCoord0);
    if (!m_Geometry.uv1.empty()) channels |= ChannelBit(kChannelTexCoord1);
    return channels;
}

VBO* Mesh::GetVertexBuffer(VertexChannelMask wanted) {
    if (m_Geometry.indices.bytes.empty()) return nullptr;

    // Vertices are uploaded again when they changed, when a channel is wanted that was never asked
    // for before, or when the device lost the buffer. If only indices changed, the vertex upload
    // is skipped.
    const bool needsVertices =
        m_AreVerticesDirty || (wanted & ~m_RequestedChannels) != 0 || m_VertexBuffer.IsVertexBufferLost();
    if (needsVertices || m_AreIndicesDirty) {
        // Wishes add up: after one pass asked for normals and another for UVs, the buffer holds
        // both and neither causes another upload. A channel the mesh lacks is recorded too, so
        // asking again does not refill the buffer each time.
        m_RequestedChannels |= wanted;
        const VertexStreamData source = GetVertexStreamSource(m_RequestedChannels);
        if (needsVertices) m_VertexBuffer.UpdateVertexData(source);
        m_VertexBuffer.UpdateIndexData(source);
        m_AreVerticesDirty = m_AreIndicesDirty = false;
    }
    return &m_VertexBuffer;
}

VertexStreamData Mesh::GetVertexStreamSource(VertexChannelMask wanted) {
    MeshGeometry& geometry = m_Geometry;
    // This changes the mesh itself, so GetAvailableChannels reports colours from then on. It must
    // come before the pointers below are taken, because resizing can move the array. Colours that
    // already exist are kept.
    if (wanted & ChannelBit(kChannelColor)) geometry.colors.resize(GetVertexCount(), ColorRGBA32::kWhite);

    VertexStreamData source{
        .channels = {GetDataOrNull(geometry.vertices), GetDataOrNull(geometry.normals), GetDataOrNull(geometry.colors),
                     GetDataOrNull(geometry.uv), GetDataOrNull(geometry.uv1.empty() ? geometry.uv : geometry.uv1),
                     GetDataOrNull(geometry.tangents)},
        .indices = geometry.indices.bytes.data(),
        .indexSize = static_cast<int>(geometry.indices.GetIndexSize()),
        .vertexCount = static_cast<int>(GetVertexCount()),
        .indexCount = static_cast<int>(GetTotalIndexCount()),
    };
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (!(wanted & ChannelBit(channel))) source.channels[channel] = nullptr;
    }
    return source;
}

SkinInfluences Mesh::GetSkinInfluence(int bonesPerVertex) {
    return m_SkinCache.Get(m_Geometry.skin, bonesPerVertex);
}

uint64_t Mesh::GetRequiredBoneCount() {
    return m_SkinCache.GetRequiredBoneCount(m_Geometry.skin);
}

void Mesh::SetChannelsDirty(bool verticesChanged, bool indicesChanged) {
    // The flags add up over several setters and are cleared only when GetVertexBuffer has uploaded
    // the data.
    m_AreVerticesDirty |= verticesChanged;
    m_AreIndicesDirty |= indicesChanged;
    NotifyUsers(messages::kOnDidModifyMesh);
}

void Mesh::NotifyUsers(const MessageIdentifier& message) {
    // The frozen copy no longer matches this mesh, so it is let go here and made anew on request.
    // Components that already refer to it are not affected.
    m_ForCopies = nullptr;
    for (auto next = m_Users.begin(); next != m_Users.end();) {
        // A handler may take its link out of the list.
        Object& user = next->GetUser();
        // Moves on before the message is sent, as removing the current link would leave the
        // iterator invalid.
        ++next;
        SendMessageToObject(user, message);
    }
}

Mesh& InstantiateMeshForComponent(Mesh* mesh, const Component& component) {
    const InstanceID owner = PPtr<GameObject>(component.GetGameObject()).GetInstanceID();
    // An owner of 0 marks a mesh that is nobody's private copy. Calling this again with the mesh
    // it returned for the same game object gives that mesh back and makes no second copy.
    if (mesh && mesh->m_Owner != 0 && mesh->m_Owner == owner) return *mesh;

    Mesh& instance = CreateObject<Mesh>();
    if (mesh) {
        CopySerialized(*mesh, instance);
    } else {
        instance.AwakeAfterLoad(AwakeMode::kCreated);
    }
    instance.SetName(mesh ? mesh->GetName() + " Instance" : component.GetName());
    instance.m_Owner = owner;
    return instance;
}

PPtr<Mesh> GetMeshForCopiesOf(const Component& component, PPtr<Mesh> reference) {
    Mesh* mesh = reference.GetIfLoaded();  // A mesh that is not loaded yet has no owner.
    const InstanceID owner = PPtr<GameObject>(component.GetGameObject()).GetInstanceID();
    // A mesh that is not this game object's private copy can be shared as it is, so the reference
    // goes back unchanged.
    if (!mesh || mesh->m_Owner == 0 || mesh->m_Owner != owner) return reference;

    // The first request after a change makes the frozen copy, and later ones reuse it. This
    // function gives it no owner, and it does not follow later edits to the original.
    if (!mesh->m_ForCopies.GetIfLoaded()) {
        Mesh& frozen = CreateObject<Mesh>();
        CopySerialized(*mesh, frozen);
        mesh->m_ForCopies = &frozen;
    }
    return mesh->m_ForCopies;
}

}  // namespace vexil
