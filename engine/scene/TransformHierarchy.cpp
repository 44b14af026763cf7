// The members of Transform that link, repair and search the hierarchy.

#include <algorithm>
#include <utility>

#include "base/Log.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

// Counts the segments of one search, nested searches included, because FindFrom, FindInWorld and
// MatchPath call one another and each double slash in a path goes one round deeper.
constexpr int kMaxSearchDepth = 2000;

template <class Components>
void ZeroUnlessFinite(Components& values, int count) {
    for (int i = 0; i < count; ++i) {
        // Each component is judged alone: (NaN, 2, 3) becomes (0, 2, 3).
        if (!std::isfinite(values[i])) values[i] = 0;
    }
}

Transform* FindChildNamed(const Transform& parent, std::string_view name) {
    // Of several children with the same name the first in the list wins, whether active or not.
    for (size_t i = 0; i < parent.GetChildCount(); ++i) {
        Transform* child = parent.GetChild(i);
        if (child && child->GetName() == name) return child;
    }
    return nullptr;
}

Transform* FindInWorld(std::string_view path, int depth);

Transform* FindFrom(Transform* current, std::string_view path, int depth) {
    while (current && ++depth <= kMaxSearchDepth) {
        // Also reached in mid-path: "Arm//Hand" leaves "/Hand" after the first turn, which gives
        // up `current` and looks for an active root. The depth used so far is handed on.
        if (path.starts_with('/')) return FindInWorld(path, depth);

        const size_t slash = path.find('/');
        const std::string_view segment = path.substr(0, slash);
        // An empty segment, from an empty path or a trailing slash, looks for a child with an
        // empty name, so "Arm/" does not end at Arm here.
        current = segment == ".." ? current->GetParent() : FindChildNamed(*current, segment);
        if (slash == std::string_view::npos) return current;
        path.remove_prefix(slash + 1);
    }
    return nullptr;
}

/// Tries `start` as the first segment of the path. Its name may itself hold slashes.
Transform* MatchPath(const GameObject& start, std::string_view path, bool mustBeRoot, int depth) {
    if (!path.starts_with(start.GetName())) return nullptr;
    path.remove_prefix(start.GetName().size());
    // The name has to end where a segment ends. "Arm" is a prefix of "Armor/Hand", but the rest,
    // "or/Hand", rules it out.
    if (!path.empty() && path.front() != '/') return nullptr;

    Transform* transform = start.FindComponent<Transform>();
    if (!transform || (mustBeRoot && transform->GetParent())) return nullptr;

    // With nothing or a lone slash left, the start itself is the target. Otherwise an object named
    // "A/B" and the path "A/B/C" leave "C" to be found below it.
    Transform* found = path.size() <= 1 ? transform : FindFrom(transform, path.substr(1), depth);
    // The walk down may end at an inactive child. Null then lets FindInWorld go on to the next
    // candidate.
    return found && found->IsActive() ? found : nullptr;
}

Transform* FindInWorld(std::string_view path, int depth) {
    const bool isAbsolute = path.starts_with('/');
    if (isAbsolute) path.remove_prefix(1);
    if (path.empty()) return nullptr;

    // Without a leading slash the start may stand anywhere in the hierarchy. Tagged objects are
    // tried first, so they win over untagged ones that match as well.
    for (const List<GameObject>* list : {&GetActiveTaggedGameObjects(), &GetActiveUntaggedGameObjects()}) {
        for (const GameObject& candidate : *list) {
            if (Transform* found = MatchPath(candidate, path, isAbsolute, depth)) return found;
        }
    }
    return nullptr;
}

}  // namespace

Transform* GameObject::Find(std::string_view path) {
    return FindInWorld(path, 0);
}

Transform* Transform::Find(std::string_view path) {
    return FindFrom(this, path, 0);
}

std::vector<PPtr<Transform>> Transform::ListChildren() const {
    std::vector<PPtr<Transform>> children;
    children.reserve(GetChildCount());
    // Copies IDs without resolving them, so a child that cannot be loaded is in the result too,
    // and callers must check each entry.
    for (const LazyPPtr<Transform>& child : m_Children) children.emplace_back(child.GetInstanceID());
    return children;
}

Transform& Transform::GetRoot() {
    Transform* root = this;
    while (Transform* parent = root->GetParent()) root = parent;
    return *root;
}

bool Transform::IsChildOf(const Transform& ancestor) const {
    for (const Transform* link = this; link; link = link->GetParent()) {
        if (link == &ancestor) return true;
    }
    return false;
}

int Transform::GetHierarchyDepth() const {
    int depth = 0;
    for (const Transform* above = GetParent(); above; above = above->GetParent()) ++depth;
    return depth;
}

// A leaf has height 0. The recursion goes as deep as the subtree, which is one reason for
// `kMaxDepth`.
int Transform::GetHierarchyHeight() const {
    int height = 0;
    for (size_t i = 0; i < GetChildCount(); ++i) {
        if (const Transform* child = GetChild(i)) height = std::max(height, child->GetHierarchyHeight() + 1);
    }
    return height;
}

bool Transform::SetParent(Transform* parent, Keep keep) {
    // IsChildOf is true for the transform itself, so this also refuses to make it its own parent.
    if (parent && parent->IsChildOf(*this)) return false;
    // The deepest descendant counts: below a parent at depth 4090, a subtree of height 5 ends at
    // 4096 and fits, while one of height 6 is refused.
    if (parent && parent->GetHierarchyDepth() + 1 + GetHierarchyHeight() > kMaxDepth) {
        LogError("The parent was not set, because the hierarchy would be too deep.", GetInstanceID());
        return false;
    }

    // Taken before the link changes, because all three are worked out from the present parent
    // chain.
    const Vector3f worldPosition = GetPosition();
    const Quaternionf worldRotation = GetRotation();
    const Vector3f size = GetScaleAsRoot();

    SetFather(parent);
    if (keep == Keep::kWorldPose) {
        m_LocalPosition = Vector3f::kZero;  // A flat parent would keep a part of the place in the former one.
        SetRotation(worldRotation);
        SetPosition(worldPosition);
        const Vector3f byParents = GetScaleByParents();
        // With a size of 6 and new parents that scale by 3, the local scale becomes 2. Axes that
        // the parents flatten divide by 1, not 0.
        SetLocalScale({size.x / byParents.x, size.y / byParents.y, size.z / byParents.z});
        SendTransformChanged(kParentChanged);
    } else {
        // No setter ran on this path, so this one message must also report that the world pose and
        // scale may differ.
        SendTransformChanged(kParentChanged | kPoseAndScaleChanged);
    }
    return true;
}

void Transform::SetFather(Transform* father) {
    if (Transform* former = GetParent()) {
        former->m_Children.Remove(*this);
        // The siblings behind the removed one have moved up, so their `m_SiblingIndex` is one too
        // high until the list is numbered again.
        former->m_AreChildrenNumbered = false;
    }
    // Comes after the removal, so setting the same father again moves the transform to the end of
    // the list.
    if (father) father->ListChild(*this);
    m_Father = father;
}

void Transform::SendMessageToHierarchy(const MessageIdentifier& message, const MessageData& data) {
    // A handler may delete this transform, so it is looked up again before any member is used. The
    // loop below then needs only its own list, even if a child's handler deletes this one.
    const PPtr<Transform> self = this;
    SendMessageToGameObject(message, data);
    if (!self.GetIfLoaded()) return;

    for (const PPtr<Transform> reference : ListChildren()) {
        if (Transform* child = reference.Dereference()) child->SendMessageToHierarchy(message, data);
    }
}

void Transform::CheckConsistency() {
    ZeroUnlessFinite(m_LocalRotation, 4);
    ZeroUnlessFinite(m_LocalPosition, 3);
    ZeroUnlessFinite(m_LocalScale, 3);
    m_LocalRotation = NormalizeQuaternionSafe(m_LocalRotation);
    // The kind is derived from the scale, so it is worked out after the scale has been repaired.
    UpdateScaleKind();

    if (const char* fault = FindFaultInAncestors()) {
        LogError(std::string("CheckConsistency: ") + fault, GetInstanceID());
        SetFather(nullptr);
    }
    // The child's link to its father decides: a father that does not list it gets it added, and
    // DropStrayChildren removes listed children that name another father.
    if (Transform* parent = GetParent()) parent->EnsureChildIsListed(*this);
    DropStrayChildren();
}

const char* Transform::FindFaultInAncestors() const {
    size_t depth = 0;
    for (const Transform* above = GetParent(); above; above = above->GetParent()) {
        if (above == this) return "Transform is its own ancestor";
        // A chain longer than the number of objects has run into a cycle further up, which its members will break.
        if (++depth > GetLoadedObjectCount()) return nullptr;
    }
    // Exactly `kMaxDepth` ancestors are still allowed, which agrees with the limit in SetParent.
    return depth > kMaxDepth ? "Transform has too many ancestors" : nullptr;
}

/// One pass over the list serves all its children, in whatever order they are checked.
void Transform::EnsureChildIsListed(Transform& child) {
    // Without valid numbers ListChild could append a child that already stands elsewhere in the
    // list. Once numbered, each check is a single comparison.
    if (!m_AreChildrenNumbered) DropStrayChildren();
    ListChild(child);
}

void Transform::ListChild(Transform& child) {
    const uint32_t index = child.m_SiblingIndex;
    // The index may be stale, so it counts only if the entry there has the child's ID.
    if (index < GetChildCount() && m_Children[index].GetInstanceID() == child.GetInstanceID()) return;
    child.m_SiblingIndex = static_cast<uint32_t>(GetChildCount());
    m_Children.Append(child);
}

void Transform::DropStrayChildren() {
    // A child that the walk loads has no number yet and appends itself again. Its first entry is the one that stays.
    m_AreChildrenNumbered = true;
    std::vector<Transform*> own;
    // The size is read anew on each turn, because resolving a child can load it and make the list
    // grow.
    for (size_t i = 0; i < GetChildCount(); ++i) {
        // Through a copy of the entry, since the list moves when it grows.
        Transform* child = LazyPPtr(m_Children[i]).Resolve();
        if (!child) {
            LogError("CheckConsistency: Transform child can't be loaded", GetInstanceID());
        } else if (child->GetParent() != this) {
            LogError("CheckConsistency: Transform child has another parent", child->GetInstanceID());
        } else {
            own.push_back(child);
        }
    }
    m_Children = {};
    // Numbering from an empty list also drops duplicates: for A, B, A the first two get 0 and 1,
    // and the second A is found at 0 and skipped.
    for (Transform* child : own) ListChild(*child);
}

std::vector<PPtr<GameObject>> ListChildObjects(const GameObject& gameObject) {
    std::vector<PPtr<GameObject>> children;
    const Transform* transform = gameObject.FindComponent<Transform>();
    for (size_t i = 0; transform && i < transform->GetChildCount(); ++i) {
        const Transform* child = transform->GetChild(i);
        const GameObject* owner = child ? child->GetGameObject() : nullptr;
        // A child transform on this same game object is passed over, so the result does not lead a
        // walk back to where it started.
        if (owner && owner != &gameObject) children.emplace_back(owner);
    }
    return children;
}

}  // namespace vexil
