#pragma once

#include "base/math/Matrix3x3.h"
#include "base/math/Matrix4x4.h"
#include "engine/scene/ChildList.h"
#include "engine/scene/Component.h"

namespace vexil {

/// What sort of scale a transform has. The kind of a whole parent chain may hold several bits.
enum ScaleKind : uint32_t {
    kScaleNone = 0x1,
    kScaleUniform = 0x2,     ///< The same positive factor on all axes.
    kScaleNonUniform = 0x4,  ///< Different factors, or one that is not positive.
    kScaleNegative = 0x8,    ///< Of a chain: an odd number of mirrored axes, which turns faces inside out.
};

/// The argument of "OnTransformChanged".
enum TransformChange : int32_t {
    kPositionChanged = 0x1,  ///< Always set for the descendants of the transform that changed.
    kRotationChanged = 0x2,
    kScaleChanged = 0x8,
    kAnimatedWithPhysics = 0x10,  ///< The change comes from an animation that runs in the fixed steps.
    kParentChanged = 0x20,
    kPoseAndScaleChanged = kPositionChanged | kRotationChanged | kScaleChanged,
};

/// The position, rotation and scale of a game object relative to its parent, and its place in the hierarchy.
///
/// World values are worked out from the parent chain on every call; only the local-to-world matrix is cached. Setters
/// clear the caches of the subtree and send it "OnTransformChanged".
///
/// The world matrix is the world position, rotation and scale applied in turn, but for the shear that a stretched
/// parent gives its turned children. A mirrored parent mirrors the rotations below it.
class Transform final : public Component {
    VEXIL_CLASS(Transform, Component)
    VEXIL_DECLARE_TRANSFER()

public:
    /// What stays the same when a transform gets a new parent.
    enum class Keep { kLocalPose = 0, kWorldPose = 1 };

    /// The most ancestors that a transform may have. Walks of the hierarchy are recursive and must fit the stack.
    static constexpr int kMaxDepth = 4096;

    void Reset() override;
    /// Zeroes values that are not finite and makes parents and children agree.
    void CheckConsistency() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    uint32_t GetSupportedMessagesMask() override;

    // Hierarchy.

    /// Null for a root.
    Transform* GetParent() const { return m_Father.Resolve(); }
    size_t GetChildCount() const { return m_Children.size(); }
    /// Null only for a child that cannot be loaded.
    Transform* GetChild(size_t index) const { return m_Children[index].Resolve(); }
    /// The children as they are now, for a walk that may move or delete them.
    std::vector<PPtr<Transform>> ListChildren() const;
    Transform& GetRoot();
    /// True also for `ancestor` itself.
    bool IsChildOf(const Transform& ancestor) const;
    /// The number of ancestors.
    int GetHierarchyDepth() const;

    /// Becomes the last child of `parent`, or a root. False, and nothing changes, if that would make a cycle or
    /// exceed `kMaxDepth`.
    bool SetParent(Transform* parent, Keep keep = Keep::kWorldPose);
    /// Leaves the parent without a word; for a transform about to be deleted.
    void RemoveFromParent() { SetFather(nullptr); }

    /// Keeps each child that has this parent, once. For a list that came from elsewhere.
    void DropStrayChildren();

    /// Follows a path of names such as "Arm/Hand". ".." is the parent; a leading "/" starts at an active root.
    Transform* Find(std::string_view path);
    /// Sends to this game object, then to those of the subtree.
    void SendMessageToHierarchy(const MessageIdentifier& message, const MessageData& data = {});

    // Local values.

    const Vector3f& GetLocalPosition() const { return m_LocalPosition; }
    const Quaternionf& GetLocalRotation() const { return m_LocalRotation; }
    const Vector3f& GetLocalScale() const { return m_LocalScale; }
    /// In degrees.
    Vector3f GetLocalEulerAngles() const;
    uint32_t GetScaleKind() const { return m_ScaleKind; }

    void SetLocalPosition(const Vector3f& position);
    void SetLocalRotation(const Quaternionf& rotation);
    void SetLocalRotationNoNormalize(const Quaternionf& rotation);
    void SetLocalEulerAngles(const Vector3f& degrees);
    void SetLocalScale(const Vector3f& scale);
    void SetLocalTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale);

    /// For animation, which writes many values and then calls `UpdateScaleKind` and `SendTransformChanged` once.
    Vector3f& EditLocalPosition() { return m_LocalPosition; }
    Quaternionf& EditLocalRotation() { return m_LocalRotation; }
    Vector3f& EditLocalScale() { return m_LocalScale; }
    void UpdateScaleKind();
    /// `changes` holds `TransformChange` bits.
    void SendTransformChanged(int32_t changes);
    /// Clears the caches of the subtree and tells nobody.
    void InvalidateCachedMatrices();

    // World values.

    Vector3f GetPosition() const;
    Quaternionf GetRotation() const;
    void GetPositionAndRotation(Vector3f& position, Quaternionf& rotation) const;
    /// How long the transform's own axes are in the world, with the signs of the whole chain. Lossy, because a turned
    /// child of a stretched parent is sheared.
    Vector3f GetLossyScale() const;
    Matrix3x3f GetWorldRotationAndScale() const;

    void SetPosition(const Vector3f& position);
    void SetRotation(const Quaternionf& rotation);
    void SetPositionAndRotation(const Vector3f& position, const Quaternionf& rotation);
    /// Makes a root look as `other` does below its parents. For one that is not awake yet, so it sends no message.
    void TakeWorldPoseOf(const Transform& other);
    /// Sends no message and leaves the caches as they are.
    void SetPositionAndRotationSilently(const Vector3f& position, const Quaternionf& rotation);

    /// Turns in place about a world axis. `angle` is in radians.
    void RotateAround(const Vector3f& worldAxis, float angle);
    /// Turns in place about an axis of the parent's space.
    void RotateAroundLocal(const Vector3f& axis, float angle);

    /// From local to world space.
    Vector3f TransformPointByChain(Vector3f point) const;
    /// A zero scale gives 0 on its axis.
    Vector3f InverseTransformPoint(const Vector3f& worldPoint) const;
    /// Both ignore scale.
    Vector3f TransformDirection(const Vector3f& direction) const;
    Vector3f InverseTransformDirection(const Vector3f& worldDirection) const;
    /// From a rotation in local space to the same one in the world, also in a mirrored space; and back.
    Quaternionf TransformRotation(Quaternionf rotation) const;
    Quaternionf InverseTransformRotation(const Quaternionf& worldRotation) const;

    // Matrices. A result of type `uint32_t` holds the `ScaleKind` bits of the parent chain.

    uint32_t GetLocalToWorldMatrix(Matrix4x4f& out) const;
    Matrix4x4f GetLocalToWorldMatrixCopy() const;
    Matrix4x4f GetWorldToLocalMatrix() const;

    /// World translation and rotation, without scale.
    Matrix4x4f GetWorldTRMatrix() const;
    Matrix4x4f GetInverseWorldTRMatrix() const;
    uint32_t GetWorldTRMatrixAndKind(Matrix4x4f& out) const;
    /// The whole matrix and its scale if that is uniform; otherwise `GetWorldTRMatrix` and 1.
    uint32_t GetWorldMatrixAndUniformScale(Matrix4x4f& out, float& scale) const;
    /// The part that `GetWorldMatrixAndUniformScale` leaves out.
    uint32_t GetNonUniformScaleMatrix(Matrix4x4f& out) const;
    /// The part that `GetWorldTRMatrix` leaves out.
    uint32_t GetScaleMatrix(Matrix4x4f& out) const;

private:
    Matrix4x4f GetLocalMatrix() const;
    void UpdateCache() const;
    uint32_t GetChainKind() const;
    /// The parents' scale in the transform's own axes. An axis that they flatten to nothing counts as 1, so that an
    /// object that is attached there keeps its size.
    Vector3f GetScaleByParents() const;
    /// The local scale that it would need as a root.
    Vector3f GetScaleAsRoot() const { return Scale(m_LocalScale, GetScaleByParents()); }
    /// Whether its own scale or one above is 0 on some axis.
    bool IsFlattened() const;
    /// Of the own scale and those above: 1 or -1 for each axis.
    Vector3f GetChainSigns() const;
    uint32_t GetScaleMatrixForKinds(Matrix4x4f& out, uint32_t kinds) const;
    void StoreWorldRotation(const Quaternionf& rotation);
    void StoreWorldPosition(const Vector3f& position);

    /// Changes both ends of the link, which nothing else does but reading and its repair.
    void SetFather(Transform* father);
    /// The number of generations below it.
    int GetHierarchyHeight() const;
    /// Why the chain of ancestors cannot stay as it is; null if it can.
    const char* FindFaultInAncestors() const;
    void EnsureChildIsListed(Transform& child);
    /// Appends the child, unless it stands where its `m_SiblingIndex` says.
    void ListChild(Transform& child);

    Quaternionf m_LocalRotation;
    Vector3f m_LocalPosition;
    Vector3f m_LocalScale = Vector3f::kOne;
    uint32_t m_ScaleKind = kScaleNone;
    mutable bool m_IsCacheValid = false;
    bool m_AreChildrenNumbered = false;

    ChildList m_Children;
    LazyPPtr<Transform> m_Father;

    uint32_t m_SiblingIndex = 0;  ///< Its place in its father's list, while the children there are numbered.

    mutable uint32_t m_CachedChainKind = kScaleNone;
    mutable Matrix4x4f m_CachedLocalToWorld;
};

/// The game objects of the child transforms as they are now, for a walk that runs scripts.
std::vector<PPtr<GameObject>> ListChildObjects(const GameObject& gameObject);

}  // namespace vexil
