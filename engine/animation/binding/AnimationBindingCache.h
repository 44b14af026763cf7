#pragma once

#include <map>
#include <optional>

#include "engine/animation/binding/BindingKey.h"
#include "engine/animation/binding/BoundCurve.h"
#include "engine/transfer/TypeTree.h"

namespace vexil {

/// Finds the properties that curves name. Any serialized float or boolean can be animated: it is looked up in the type
/// tree of its component, and the trees of engine classes are kept. Main thread only.
class AnimationBindingCache {
public:
    static AnimationBindingCache& Get();

    /// Absent if the path, the component or the attribute is not there.
    std::optional<BoundCurve> BindCurve(const BindingKey& key, Transform& root);

    /// Forgets the type trees; for when the classes are unregistered.
    void Clear() { m_TypeTrees.clear(); }

private:
    std::optional<BoundCurve> BindProperty(ClassID classID, Component& component, std::string_view attribute);
    const TypeTree& GetTypeTree(Component& component);

    std::map<ClassID, TypeTree> m_TypeTrees;
};

}  // namespace vexil
