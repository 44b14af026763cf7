#pragma once

#include "engine/scene/Component.h"

namespace vexil {

class TextAsset;

/// A type of component that a script asks to have beside it.
struct RequiredComponentType {
    ManagedClass* type;
    ClassID classID;    ///< What to add for it; `kUndefined` if nothing can be.
    TextAsset* script;  ///< The script to add when `classID` is `kMonoBehaviour`.
};

/// What the rules for adding and removing components need to know about scripts. The script runtime implements it;
/// every `TextAsset` here is a script asset.
class ScriptComponentPolicy {
public:
    virtual TextAsset* FindScriptByClassName(std::string_view name) = 0;
    /// Why the script cannot be a component; empty if it can.
    virtual std::string CheckScriptCanBeAdded(TextAsset& script) = 0;
    /// Empty for a script without a class.
    virtual std::vector<RequiredComponentType> GetRequiredComponents(TextAsset& script) = 0;

    /// Null if the script of this script component is missing.
    virtual TextAsset* GetScript(Component& scriptComponent) = 0;
    virtual void SetScript(Component& scriptComponent, TextAsset* script) = 0;
    /// Whether scripts see the component, of any class, as a `type`.
    virtual bool IsComponentOfScriptType(Component& component, ManagedClass* type) = 0;

protected:
    ~ScriptComponentPolicy() = default;
};

/// Must be set for as long as script components exist.
void SetScriptComponentPolicy(ScriptComponentPolicy* policy);
/// Null while no script runtime runs.
ScriptComponentPolicy* GetScriptComponentPolicy();

/// False without a type or a script runtime.
bool IsComponentOfScriptType(Component& component, ManagedClass* type);

}  // namespace vexil
