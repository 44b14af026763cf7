#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>

#include "engine/animation/binding/BindingKey.h"
#include "engine/animation/binding/BoundCurve.h"
#include "engine/transfer/TypeTree.h"

namespace vexil {

/// Whether a curve can drive the field `attribute` of a component with these fields.
bool IsAnimatable(const TypeTree& componentFields, std::string_view attribute);

/// Finds the properties that curves name. Any serialized float or boolean can be animated: it is looked up in the type
/// tree of its component. The trees of engine classes are kept, and so is where scripts have their fields. Main thread
/// only.
class AnimationBindingCache {
public:
    static AnimationBindingCache& Get();

    /// Absent if the path, the component or the attribute is not there.
    std::optional<BoundCurve> BindCurve(const BindingKey& key, Transform& root);

    /// Forgets all classes; for when they are unregistered.
    void Clear() {
        m_TypeTrees.clear();
        m_ScriptFields.clear();
    }

private:
    std::optional<BoundCurve> BindProperty(ClassID classID, Component& component, std::string_view attribute);
    const TypeTree& GetTypeTree(Component& component);
    std::optional<BoundCurve> BindScriptField(Component& script, std::string_view attribute);

    std::map<ClassID, TypeTree> m_TypeTrees;
    /// By class and attribute. Their components are those that were bound first.
    std::map<std::pair<const void*, std::string>, std::optional<BoundCurve>> m_ScriptFields;
};

}  // namespace vexil
