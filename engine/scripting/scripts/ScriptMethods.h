#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "engine/object/ClassID.h"
#include "engine/scripting/runtime/Mono.h"

namespace vexil {

/// The methods that the engine calls on a script by a fixed name.
enum class ScriptMethod {
    kUpdate,
    kLateUpdate,
    kFixedUpdate,
    kAwake,
    kStart,
    kMain,
    kOnRenderObject,
    kOnEnable,
    kOnDisable,
    kOnDisableInternal,
    kOnRenderImage,
    kOnDrawGizmos,
    kOnGUI,
    kOnValidate,
    kOnSerializeNetworkView,
    kOnNetworkInstantiate,
    kOnDestroy,
    kCount,
};

/// The methods of one script class, looked up and checked once so that each call is an array access. A method with a
/// signature that does not fit its name is logged and counts as absent.
class ScriptMethods {
public:
    /// `script` is the context of those log entries.
    ScriptMethods(MonoClass* klass, InstanceID script);

    MonoMethod* Get(ScriptMethod slot) const { return m_Fixed[static_cast<size_t>(slot)]; }
    MonoMethod* GetForMessage(int messageID) const { return m_Messages[messageID]; }

    /// Any instance method below `MonoBehaviour` that is not generic. A class's own hides that of its base, whatever
    /// their parameters.
    MonoMethod* FindMethodByName(std::string_view name) const;

private:
    void CollectByName(MonoClass* klass);

    std::array<MonoMethod*, static_cast<size_t>(ScriptMethod::kCount)> m_Fixed{};
    std::vector<MonoMethod*> m_Messages;  ///< By message ID.
    std::map<std::string, MonoMethod*, std::less<>> m_ByName;
};

/// Whether the method is declared to return an `IEnumerator`, generic or not.
bool IsCoroutineMethod(MonoMethod* method);

}  // namespace vexil
