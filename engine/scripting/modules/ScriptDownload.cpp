/*
 * Ties a native download to a managed object that points back to it and is cleared on destruction.
 * IsDone takes a missing pointer as finished, so a coroutine that waits on a destroyed download
 * can go on.
 */
#include "engine/scripting/modules/ScriptDownload.h"

#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/runtime/CommonClasses.h"

namespace vexil {

using Holder = NativeRecord<ScriptDownload>;

ScriptDownload::ScriptDownload(std::function<bool()> isDone)
    : m_IsDone(std::move(isDone)), m_Managed(Holder::Create(GetCommonClasses().download, this).GetHolder()) {}

ScriptDownload::~ScriptDownload() {
    Holder(m_Managed.Get()).Set(nullptr);
}

bool ScriptDownload::IsDone(MonoObject* managedObject) {
    const ScriptDownload* download = Holder(managedObject).Find();
    return !download || download->m_IsDone();
}

}  // namespace vexil
