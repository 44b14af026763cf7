/*
 * Keeps a tree of objects with their drafts, finds objects in it by the ends of their paths, and
 * finally writes the hierarchy into the drafts. Each parent owns its children in a list, whose
 * elements never move, so parent pointers, the map by name and the index may all point at them.
 * Until the top is indexed, a search walks the tree; afterwards it mostly uses the index, which
 * later additions and renamings do not update. Finish appends to the drafts, so it may run only
 * once on a tree.
 */
#include "tools/builder/SceneObject.h"

#include <algorithm>

#include "tools/builder/AssetLibrary.h"

namespace vexil {

// Does not enter the object with its parent; GetOrAddChild does that. The transform is added
// before anything else because GetTransform takes the first component.
SceneObject::SceneObject(SceneObject& parent, std::string objectName)
    : m_Name(std::move(objectName)),
      m_Drafts(parent.m_Drafts),
      m_Parent(&parent),
      m_GameObject(&m_Drafts.Create(ClassID::kGameObject)) {
    AddComponent("Transform", ClassID::kTransform);
}

// Renaming can give siblings the same name. lower_bound then answers the first one entered, where
// find on a multimap could answer any of them.
SceneObject* SceneObject::FindChild(std::string_view childName) {
    const auto child = m_ChildrenByName.lower_bound(childName);
    return child != m_ChildrenByName.end() && child->first == childName ? child->second : nullptr;
}

SceneObject& SceneObject::GetOrAddChild(const std::string& childName) {
    if (SceneObject* child = FindChild(childName)) return *child;
    SceneObject& child = m_Children.emplace_back(*this, childName);
    m_ChildrenByName.emplace(childName, &child);
    return child;
}

// Picks the entry by its pointer, as a sibling of the same name may have one too. The old name is
// needed to find it, so m_Name changes last. The top has no parent and cannot be renamed.
void SceneObject::Rename(const std::string& name) {
    auto& siblings = m_Parent->m_ChildrenByName;
    const auto [first, last] = siblings.equal_range(m_Name);
    siblings.erase(std::find_if(first, last, [this](const auto& entry) { return entry.second == this; }));
    siblings.emplace(name, this);
    m_Name = name;
}

std::vector<SceneObject*> SceneObject::FindInSubtree(std::string_view pattern) {
    std::vector<SceneObject*> found;
    const std::string lastName(pattern.substr(pattern.rfind('/') + 1));
    const auto& index = GetTop().m_Index;
    if (index.empty() || lastName.find('*') != std::string::npos) {
        AddMatches(pattern, found);
    } else if (const auto named = index.find(lastName); named != index.end()) {
        // The objects of a name are sorted by place, and a subtree fills one run of places. If
        // this object has place 4 and its subtree ends before 9, only the places 4 to 8 are tried.
        auto object = std::ranges::lower_bound(named->second, m_Place, {}, &SceneObject::m_Place);
        for (; object != named->second.end() && (*object)->m_Place < m_PlaceAfterSubtree; ++object) {
            if ((*object)->PathEndsIn(pattern)) found.push_back(*object);
        }
    }
    return found;
}

// Has to be called on the top, since FindInSubtree reads the index there.
void SceneObject::IndexNames() {
    m_Index.clear();
    AddToIndex(m_Index, 0);
}

// For a top with the children A and C, and B below A, the places are 0 for the top, 1 for A, 2 for
// B and 3 for C. A's subtree then ends before 3.
int SceneObject::AddToIndex(std::unordered_map<std::string, std::vector<SceneObject*>>& index, int place) {
    m_Place = place++;
    if (!IsTop()) index[m_Name].push_back(this);
    for (SceneObject& child : m_Children) place = child.AddToIndex(index, place);
    return m_PlaceAfterSubtree = place;
}

// Finds parents before children, the same order as the index gives. "/Arm/Hand" has two slashes,
// so the walk turns back at depth 2.
void SceneObject::AddMatches(std::string_view pattern, std::vector<SceneObject*>& found) {
    if (PathEndsIn(pattern)) found.push_back(this);
    // A path from the top leads no deeper than it has names. Most references to prefabs are of this kind.
    if (pattern.starts_with('/') && GetDepth() >= std::ranges::count(pattern, '/')) return;
    for (SceneObject& child : m_Children) child.AddMatches(pattern, found);
}

// Matches from the last name upwards: for "Arm/Hand" this object has to match "Hand" and its
// parent "Arm". A leading slash demands that the first name lies directly below the top. The top
// itself never matches, so a pattern longer than the path fails there.
bool SceneObject::PathEndsIn(std::string_view pattern) const {
    const size_t slash = pattern.rfind('/');
    const bool isPath = slash != std::string_view::npos;
    if (IsTop() || !MatchesPattern(m_Name, pattern.substr(isPath ? slash + 1 : 0))) return false;
    if (!isPath) return true;
    return slash == 0 ? m_Parent->IsTop() : m_Parent->PathEndsIn(pattern.substr(0, slash));
}

Draft* SceneObject::FindComponentByKey(std::string_view key) const {
    const auto component = std::ranges::find(m_Components, key, &Component::key);
    return component != m_Components.end() ? component->draft : nullptr;
}

// Adds a component even if the key is taken, and FindComponentByKey would go on answering the
// earlier one.
Draft& SceneObject::AddComponent(const std::string& key, ClassID classID) {
    m_Components.push_back({key, &m_Drafts.Create(classID)});
    return *m_Components.back().draft;
}

Draft* SceneObject::FindOfClass(std::string_view className) const {
    if (m_GameObject && m_GameObject->IsA(className)) return m_GameObject;
    for (const Component& component : m_Components) {
        if (component.draft->IsA(className)) return component.draft;
    }
    return nullptr;
}

// An unset activity comes from the nearest ancestor that sets one, or else is true. A child set to
// active keeps that below an inactive parent, but `canBeActive` as false turns off the whole
// subtree.
void SceneObject::Finish(bool canBeActive, std::vector<Draft*>& drafts) {
    if (!IsTop()) {
        GetGameObject()["m_Name"].Set(m_Name);
        GetGameObject()["m_IsActive"].Set(canBeActive && IsActive());
        StoreLinks();
        drafts.push_back(m_GameObject);
        for (const Component& component : m_Components) drafts.push_back(component.draft);
    }
    for (SceneObject& child : m_Children) child.Finish(canBeActive, drafts);
}

void SceneObject::StoreLinks() {
    for (const auto& [key, component] : m_Components) {
        const auto entry = std::pair(component->GetObject().GetClassID(), component->GetReference());
        GetGameObject()["m_Component"].Append().Set(entry);
        (*component)["m_GameObject"].Set(m_GameObject->GetReference());
    }
    // The top has no transform to link to, so the objects directly below it get no father.
    if (m_Parent->IsTop()) return;
    GetTransform()["m_Father"].Set(m_Parent->GetTransform().GetReference());
    m_Parent->GetTransform()["m_Children"].Append().Set(GetTransform().GetReference());
}

}  // namespace vexil
