#pragma once

#include <list>
#include <map>
#include <optional>
#include <unordered_map>

#include "tools/builder/Draft.h"

namespace vexil {

/// A game object in the making, with its components and its children; or the nameless top of a level.
class SceneObject {
public:
    /// A top, which only holds children.
    explicit SceneObject(DraftSet& drafts) : m_Drafts(drafts) {}
    SceneObject(SceneObject& parent, std::string name);

    SceneObject* GetParent() const { return m_Parent; }
    std::list<SceneObject>& GetChildren() { return m_Children; }
    SceneObject* FindChild(std::string_view childName);
    SceneObject& GetOrAddChild(const std::string& childName);

    /// The objects in this subtree, itself included, whose paths end in `pattern`, such as "Arm/Hand" or "Mite*".
    std::vector<SceneObject*> FindInSubtree(std::string_view pattern);

    /// Makes finding by name quick in this tree, whose objects and names stay as they are from now on.
    void IndexNames();

    Draft& GetGameObject() const { return *m_GameObject; }
    Draft& GetTransform() const { return *m_Components.front().draft; }
    /// 0 for the top, which is no object itself.
    int GetDepth() const { return IsTop() ? 0 : 1 + m_Parent->GetDepth(); }

    /// `key` is the component's class, perhaps with a suffix that tells two of a class apart: "AudioSource#2".
    Draft* FindComponentByKey(std::string_view key) const;
    Draft& AddComponent(const std::string& key, ClassID classID);

    /// The game object itself or, failing that, its first component of that class.
    Draft* FindOfClass(std::string_view className) const;

    /// Stores names, activity and hierarchy in the drafts of the subtree, and adds those to `drafts` in load order.
    void Finish(bool canBeActive, std::vector<Draft*>& drafts);

    const std::string& GetName() const { return m_Name; }
    void Rename(const std::string& name);

    std::optional<bool> isActive;  ///< Unset: as its parent.

private:
    struct Component {
        std::string key;
        Draft* draft;
    };

    bool IsTop() const { return m_Parent == nullptr; }
    bool IsActive() const { return isActive.value_or(IsTop() || m_Parent->IsActive()); }
    bool PathEndsIn(std::string_view pattern) const;
    void AddMatches(std::string_view pattern, std::vector<SceneObject*>& found);
    const SceneObject& GetTop() const { return IsTop() ? *this : m_Parent->GetTop(); }
    /// Counts this subtree from `place` on, parents before children, and answers the place after it.
    int AddToIndex(std::unordered_map<std::string, std::vector<SceneObject*>>& index, int place);
    void StoreLinks();

    std::string m_Name;
    DraftSet& m_Drafts;
    SceneObject* m_Parent = nullptr;
    Draft* m_GameObject = nullptr;
    std::vector<Component> m_Components;  ///< The transform first.
    std::list<SceneObject> m_Children;
    std::multimap<std::string, SceneObject*, std::less<>> m_ChildrenByName;

    std::unordered_map<std::string, std::vector<SceneObject*>> m_Index;  ///< Of the top: by name, in order of places.
    int m_Place = 0;                                                     ///< In the top's index.
    int m_PlaceAfterSubtree = 0;
};

}  // namespace vexil
