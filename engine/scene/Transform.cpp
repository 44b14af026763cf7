/*
 * Places an object in a tree of local positions, rotations and scales, and derives world values by
 * walking the parents up to the root. Points, rotations and matrices each have their own walk, and
 * mirroring by negative scales is carried into rotations as sign flips. Only the local-to-world
 * matrix and its scale kind are cached. A setter stores local values, refreshes the scale kind if
 * the scale changed, and then calls `SendTransformChanged`, which drops the caches of the whole
 * subtree and tells the listeners.
 */
#include "engine/scene/Transform.h"

#include "engine/object/DefineTransfer.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

constexpr float kScaleTolerance = 1e-4f;
constexpr float kRadiansPerDegree = 0.017453294f;
constexpr float kDegreesPerRadian = 57.295776f;

// A factor too close to zero inverts to 0 instead of a huge or infinite number, so (2, 0, 1)
// becomes (0.5, 0, 1) and a flattened axis stays flat on the way back.
float InvertFactor(float factor) {
    return std::abs(factor) > Vector3f::kEpsilon ? 1 / factor : 0;
}

Vector3f InvertScale(const Vector3f& scale) {
    return {InvertFactor(scale.x), InvertFactor(scale.y), InvertFactor(scale.z)};
}

// For a rotation times a scale these are the sizes of the scale factors. Their signs are lost, so
// callers multiply them in from `GetChainSigns`.
Vector3f GetColumnLengths(const Matrix3x3f& matrix) {
    return {Magnitude(matrix.GetColumn(0)), Magnitude(matrix.GetColumn(1)), Magnitude(matrix.GetColumn(2))};
}

Vector3f GetSigns(const Vector3f& scale) {
    return {scale.x < 0 ? -1.0f : 1.0f, scale.y < 0 ? -1.0f : 1.0f, scale.z < 0 ? -1.0f : 1.0f};
}

/// The rotation that looks, from outside a space scaled by `scale`, like `rotation` inside it. Mirroring twice gives
/// the rotation back.
Quaternionf MirrorRotation(const Quaternionf& rotation, const Vector3f& scale) {
    if (scale.x >= 0 && scale.y >= 0 && scale.z >= 0) return rotation;
    const Vector3f signs = GetSigns(scale);
    // Each component is flipped by the signs of the other two axes. With x mirrored, a quarter
    // turn about z becomes one the other way, while a turn about x stays. With all three axes
    // mirrored nothing changes.
    return {rotation.x * signs.y * signs.z, rotation.y * signs.z * signs.x, rotation.z * signs.x * signs.y, rotation.w};
}

Matrix3x3f ToMatrix(const Quaternionf& rotation) {
    Matrix3x3f matrix;
    QuaternionToMatrix(rotation, matrix);
    return matrix;
}

// (2, 2, 2) is uniform and (1, 2, 1) non-uniform. (-1, -1, -1) counts as non-uniform and negative,
// and so does a scale with a zero; `GetChainKind` later clears the negative bit if the signs do
// not mirror.
uint32_t ClassifyScale(const Vector3f& s) {
    const bool isUniform = std::abs(s.x - s.y) < kScaleTolerance && std::abs(s.y - s.z) < kScaleTolerance;
    if (isUniform && std::abs(s.x - 1) < kScaleTolerance) return kScaleNone;
    if (isUniform && s.x > 0) return kScaleUniform;
    return s.x <= 0 || s.y <= 0 || s.z <= 0 ? kScaleNonUniform | kScaleNegative : kScaleNonUniform;
}

}  // namespace

template <class TransferFunction>
void Transform::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_LocalRotation, "m_LocalRotation", kMetaSimple);
    transfer.Transfer(m_LocalPosition, "m_LocalPosition", kMetaSimple);
    transfer.Transfer(m_LocalScale, "m_LocalScale", kMetaSimple);
    transfer.Transfer(m_Children.GetStored(), "m_Children", kMetaOwnership);
    transfer.Transfer(m_Father, "m_Father", kMetaStructure | kMetaHidden | kMetaClearIfUnmapped);
    // The stored list may have been replaced, so numbers given to the old children no longer hold.
    if (transfer.ChangesData()) m_AreChildrenNumbered = false;
    // The kind is not stored. It has to be derived here, because `AwakeAfterLoad` returns early
    // for an object that comes from a file.
    UpdateScaleKind();
}
VEXIL_DEFINE_TRANSFER(Transform)

void Transform::Reset() {
    m_LocalRotation = Quaternionf::kIdentity;
    m_LocalPosition = Vector3f::kZero;
    m_LocalScale = Vector3f::kOne;
    UpdateScaleKind();
}

void Transform::AwakeAfterLoad(AwakeMode mode) {
    InvalidateCachedMatrices();
    if (IsLoadedFromFile(mode)) return;
    UpdateScaleKind();
    SendTransformChanged(kPoseAndScaleChanged);
}

uint32_t Transform::GetSupportedMessagesMask() {
    const GameObject* owner = GetGameObject();
    return owner && owner->WillHandleMessage(messages::kOnTransformChanged) ? uint32_t{SupportsTransformChanged} : 0;
}

void Transform::UpdateScaleKind() {
    m_ScaleKind = ClassifyScale(m_LocalScale);
}

void Transform::SendTransformChanged(int32_t changes) {
    // Dropped before anyone is told, so that a listener asking for the matrix gets the new one.
    m_IsCacheValid = false;
    if (GameObject* owner = GetGameObject()) {
        uint32_t supported = owner->GetSupportedMessages();
        // The unknown value has all bits set and would pass the test below even if nobody listens.
        if (supported == kSupportedMessagesUnknown) supported = owner->CollectSupportedMessages();
        if (supported & SupportsTransformChanged) {
            owner->SendMessageToComponents(messages::kOnTransformChanged, MessageData::Integer(changes));
        }
    }
    // The count is read again on each step, as a listener may have changed the children. A
    // parent's turn or scaling also moves its children, so they get the position bit on top of the
    // original changes.
    for (size_t i = 0; i < GetChildCount(); ++i) {
        if (Transform* child = GetChild(i)) child->SendTransformChanged(changes | kPositionChanged);
    }
}

// Goes down the whole tree even below a transform whose cache is already invalid, since a child
// can fill its own cache without filling its parent's. Children not yet loaded are skipped rather
// than loaded, and no message is sent.
void Transform::InvalidateCachedMatrices() {
    m_IsCacheValid = false;
    for (const LazyPPtr<Transform>& reference : m_Children) {
        if (Transform* child = reference.GetIfLoaded()) child->InvalidateCachedMatrices();
    }
}

// Local values.

Vector3f Transform::GetLocalEulerAngles() const {
    return QuaternionToEuler(NormalizeQuaternionSafe(m_LocalRotation)) * kDegreesPerRadian;
}

void Transform::SetLocalPosition(const Vector3f& position) {
    m_LocalPosition = position;
    SendTransformChanged(kPositionChanged);
}

void Transform::SetLocalRotation(const Quaternionf& rotation) {
    SetLocalRotationNoNormalize(NormalizeQuaternionSafe(rotation));
}

// The caller must pass a unit quaternion, because the world and matrix code uses the stored value
// as it is.
void Transform::SetLocalRotationNoNormalize(const Quaternionf& rotation) {
    m_LocalRotation = rotation;
    SendTransformChanged(kRotationChanged);
}

void Transform::SetLocalEulerAngles(const Vector3f& degrees) {
    SetLocalRotation(EulerToQuaternion(degrees * kRadiansPerDegree));
}

void Transform::SetLocalScale(const Vector3f& scale) {
    m_LocalScale = scale;
    UpdateScaleKind();
    SendTransformChanged(kPoseAndScaleChanged);
}

void Transform::SetLocalTRS(const Vector3f& position, const Quaternionf& rotation, const Vector3f& scale) {
    m_LocalPosition = position;
    m_LocalRotation = NormalizeQuaternionSafe(rotation);
    // Sends the one notice for all three values, so no listener sees a half-changed transform.
    SetLocalScale(scale);
}

// World values.

Vector3f Transform::GetPosition() const {
    const Transform* parent = GetParent();
    return parent ? parent->TransformPointByChain(m_LocalPosition) : m_LocalPosition;
}

Quaternionf Transform::GetRotation() const {
    const Transform* parent = GetParent();
    return parent ? parent->TransformRotation(m_LocalRotation) : m_LocalRotation;
}

void Transform::GetPositionAndRotation(Vector3f& position, Quaternionf& rotation) const {
    position = GetPosition();
    rotation = GetRotation();
}

// Measures the axes after all rotations and scales of the chain. A child turned a quarter about z
// under a parent scaled (2, 1, 1) gets (1, 2, 1). Skew from a non-uniform parent cannot be
// expressed in the result.
Vector3f Transform::GetLossyScale() const {
    return Scale(GetColumnLengths(GetWorldRotationAndScale()), GetChainSigns());
}

// Like `GetLossyScale` but without this transform's own scale. An axis that the parents flatten
// counts as 1 instead of 0.
Vector3f Transform::GetScaleByParents() const {
    const Transform* parent = GetParent();
    if (!parent) return Vector3f::kOne;
    Vector3f scale = GetColumnLengths(parent->GetWorldRotationAndScale() * ToMatrix(m_LocalRotation));
    for (int axis = 0; axis < 3; ++axis) {
        if (scale[axis] <= Vector3f::kEpsilon) scale[axis] = 1;
    }
    return Scale(scale, parent->GetChainSigns());
}

// Uses the same threshold as `InvertScale`, so it is true just when `InverseTransformPoint` would
// lose an axis somewhere in the chain.
bool Transform::IsFlattened() const {
    for (const Transform* link = this; link; link = link->GetParent()) {
        const auto& [x, y, z] = link->m_LocalScale;
        if (InvertFactor(x) == 0 || InvertFactor(y) == 0 || InvertFactor(z) == 0) return true;
    }
    return false;
}

Vector3f Transform::GetChainSigns() const {
    Vector3f signs = Vector3f::kOne;
    for (const Transform* link = this; link; link = link->GetParent())
        signs = Scale(signs, GetSigns(link->m_LocalScale));
    return signs;
}

Matrix3x3f Transform::GetWorldRotationAndScale() const {
    const Matrix3x3f local = ToMatrix(m_LocalRotation) * Matrix3x3f().SetScale(m_LocalScale);
    const Transform* parent = GetParent();
    return parent ? parent->GetWorldRotationAndScale() * local : local;
}

void Transform::StoreWorldPosition(const Vector3f& position) {
    const Transform* parent = GetParent();
    if (!parent) {
        m_LocalPosition = position;
        return;
    }
    // Along an axis without length all places are one. A child that gets its length back must find its own place again.
    const Vector3f hidden =
        parent->IsFlattened() ? m_LocalPosition - parent->InverseTransformPoint(GetPosition()) : Vector3f::kZero;
    // With an unrotated parent at the origin scaled (1, 0, 1) and a local position of (3, 5, 0),
    // the hidden part is (0, 5, 0). Moving to (4, 0, 0) then stores (4, 5, 0), not (4, 0, 0).
    m_LocalPosition = parent->InverseTransformPoint(position) + hidden;
}

void Transform::StoreWorldRotation(const Quaternionf& rotation) {
    const Transform* parent = GetParent();
    m_LocalRotation = NormalizeQuaternionSafe(parent ? parent->InverseTransformRotation(rotation) : rotation);
}

void Transform::SetPosition(const Vector3f& position) {
    StoreWorldPosition(position);
    SendTransformChanged(kPositionChanged);
}

void Transform::SetRotation(const Quaternionf& rotation) {
    StoreWorldRotation(rotation);
    SendTransformChanged(kRotationChanged);
}

void Transform::SetPositionAndRotation(const Vector3f& position, const Quaternionf& rotation) {
    SetPositionAndRotationSilently(position, rotation);
    SendTransformChanged(kPositionChanged | kRotationChanged);
}

// Leaves the cached matrices as they are and sends nothing; that is up to the caller, as in
// `SetPositionAndRotation`.
void Transform::SetPositionAndRotationSilently(const Vector3f& position, const Quaternionf& rotation) {
    StoreWorldPosition(position);
    StoreWorldRotation(rotation);
}

void Transform::TakeWorldPoseOf(const Transform& other) {
    SetPositionAndRotationSilently(other.GetPosition(), other.GetRotation());
    // Unlike the position and rotation, the scale is not converted to the space of this
    // transform's parent.
    m_LocalScale = other.GetScaleAsRoot();
    UpdateScaleKind();
}

void Transform::RotateAround(const Vector3f& worldAxis, float angle) {
    const Vector3f axis = InverseTransformDirection(worldAxis);
    if (Magnitude(axis) <= Vector3f::kEpsilon) return;
    Quaternionf turn = AngleAxis(angle, Normalize(axis));
    // The parents' mirroring will be applied to the stored rotation on its way to world space.
    // Mirroring the turn beforehand cancels that, so it goes the intended way about the world
    // axis.
    if (const Transform* parent = GetParent()) turn = MirrorRotation(turn, parent->GetChainSigns());
    SetLocalRotation(m_LocalRotation * turn);
}

void Transform::RotateAroundLocal(const Vector3f& axis, float angle) {
    if (Magnitude(axis) <= Vector3f::kEpsilon) return;
    // Multiplying from the left makes this an axis of the parent's space; `RotateAround`
    // multiplies from the right, in the transform's own space.
    SetLocalRotation(AngleAxis(angle, Normalize(axis)) * m_LocalRotation);
}

Vector3f Transform::TransformPointByChain(Vector3f point) const {
    for (const Transform* link = this; link; link = link->GetParent()) {
        // Scale, rotation, position, in this order: with scale 2 and position 5 along an axis, 1
        // becomes 7.
        point = RotateVectorByQuat(link->m_LocalRotation, Scale(point, link->m_LocalScale)) + link->m_LocalPosition;
    }
    return point;
}

// Recurses to the root first, then undoes each link in reverse order: 7 less 5, divided by 2, is 1
// again. A flattened axis gives 0.
Vector3f Transform::InverseTransformPoint(const Vector3f& worldPoint) const {
    const Transform* parent = GetParent();
    const Vector3f inParent = parent ? parent->InverseTransformPoint(worldPoint) : worldPoint;
    return Scale(RotateVectorByQuat(Inverse(m_LocalRotation), inParent - m_LocalPosition), InvertScale(m_LocalScale));
}

// Applies rotation alone, so the length stays and no scale factor enters.
Vector3f Transform::TransformDirection(const Vector3f& direction) const {
    return RotateVectorByQuat(GetRotation(), direction);
}

Vector3f Transform::InverseTransformDirection(const Vector3f& worldDirection) const {
    return RotateVectorByQuat(Inverse(GetRotation()), worldDirection);
}

Quaternionf Transform::TransformRotation(Quaternionf rotation) const {
    for (const Transform* link = this; link; link = link->GetParent()) {
        rotation = link->m_LocalRotation * MirrorRotation(rotation, link->m_LocalScale);
    }
    return rotation;
}

Quaternionf Transform::InverseTransformRotation(const Quaternionf& worldRotation) const {
    // The mirroring of all links together equals one mirroring by the product of their signs, so
    // it can be undone in one step once the world rotation is removed.
    return MirrorRotation(Inverse(GetRotation()) * worldRotation, GetChainSigns());
}

// Matrices.

Matrix4x4f Transform::GetLocalMatrix() const {
    return Matrix4x4f().SetTRS(m_LocalPosition, m_LocalRotation, m_LocalScale);
}

uint32_t Transform::GetChainKind() const {
    uint32_t kind = 0;
    for (const Transform* link = this; link; link = link->GetParent()) kind |= link->m_ScaleKind;

    if (kind & kScaleNonUniform) kind &= ~kScaleUniform;
    if (kind & kScaleNegative) {
        const Vector3f signs = GetChainSigns();
        // An even number of flips is a rotation, not a mirroring: (-1, -1, 1), or two links with x
        // negative, clears the bit. Zero factors count as positive here.
        const bool isMirrored = signs.x * signs.y * signs.z < 0;
        if (!isMirrored) kind &= ~kScaleNegative;
    }
    return kind;
}

// Walks the parents itself instead of using their caches, which may be invalid, and leaves those
// untouched.
void Transform::UpdateCache() const {
    m_CachedLocalToWorld = GetLocalMatrix();
    for (const Transform* above = GetParent(); above; above = above->GetParent()) {
        m_CachedLocalToWorld = above->GetLocalMatrix() * m_CachedLocalToWorld;
    }
    m_CachedChainKind = GetChainKind();
    m_IsCacheValid = true;
}

uint32_t Transform::GetLocalToWorldMatrix(Matrix4x4f& out) const {
    if (!m_IsCacheValid) UpdateCache();
    out = m_CachedLocalToWorld;
    return m_CachedChainKind;
}

Matrix4x4f Transform::GetLocalToWorldMatrixCopy() const {
    if (!m_IsCacheValid) UpdateCache();
    return m_CachedLocalToWorld;
}

// Multiplies the inverses of the links instead of inverting the finished matrix, which has no
// inverse if an axis is flattened. It is worked out on every call.
Matrix4x4f Transform::GetWorldToLocalMatrix() const {
    Matrix4x4f inverse;
    inverse.SetTRInverse(m_LocalPosition, m_LocalRotation);
    if (m_LocalScale != Vector3f::kOne) inverse = Matrix4x4f().SetScale(InvertScale(m_LocalScale)) * inverse;
    const Transform* parent = GetParent();
    return parent ? inverse * parent->GetWorldToLocalMatrix() : inverse;
}

Matrix4x4f Transform::GetWorldTRMatrix() const {
    return Matrix4x4f().SetTR(GetPosition(), GetRotation());
}

Matrix4x4f Transform::GetInverseWorldTRMatrix() const {
    return Matrix4x4f().SetTRInverse(GetPosition(), GetRotation());
}

uint32_t Transform::GetWorldTRMatrixAndKind(Matrix4x4f& out) const {
    out = GetWorldTRMatrix();
    return GetChainKind();
}

uint32_t Transform::GetWorldMatrixAndUniformScale(Matrix4x4f& out, float& scale) const {
    // Recomputed even when marked valid, so a pose stored silently is included.
    UpdateCache();
    scale = 1;
    if (m_CachedChainKind & kScaleNonUniform) {
        out = GetWorldTRMatrix();
    } else {
        out = m_CachedLocalToWorld;
        // Each link is uniform here, so its x factor stands for all three: 2 under 3 gives 6. A
        // non-uniform chain instead yields a matrix without scale, and 1.
        for (const Transform* link = this; link; link = link->GetParent()) scale *= link->m_LocalScale.x;
    }
    return m_CachedChainKind;
}

uint32_t Transform::GetScaleMatrixForKinds(Matrix4x4f& out, uint32_t kinds) const {
    const uint32_t kind = GetLocalToWorldMatrix(out);
    if (kind & kinds) {
        // Taking the world position and rotation out of the full matrix leaves scale and skew. The
        // position is then cleared of any rounding remainder.
        out = GetInverseWorldTRMatrix() * out;
        out.SetPosition(Vector3f::kZero);
    } else {
        out.SetIdentity();
    }
    return kind;
}

// A chain that is only uniformly scaled gives the identity here, but its scale in
// `GetScaleMatrix`. The returned kind is that of the chain in both.
uint32_t Transform::GetNonUniformScaleMatrix(Matrix4x4f& out) const {
    return GetScaleMatrixForKinds(out, kScaleNonUniform);
}

uint32_t Transform::GetScaleMatrix(Matrix4x4f& out) const {
    return GetScaleMatrixForKinds(out, kScaleUniform | kScaleNonUniform);
}

}  // namespace vexil
