#pragma once

#include <functional>

#include "engine/scripting/runtime/GCHandle.h"

namespace vexil {

/// A download with the managed `WWW` that a coroutine yields to wait for it. That object may outlive it, and then
/// counts as done. It must go before the runtime does.
class ScriptDownload {
public:
    explicit ScriptDownload(std::function<bool()> isDone);
    ~ScriptDownload();

    MonoObject* GetManagedObject() const { return m_Managed.Get(); }

    static bool IsDone(MonoObject* managedObject);

private:
    std::function<bool()> m_IsDone;
    GCHandle m_Managed;
};

}  // namespace vexil
