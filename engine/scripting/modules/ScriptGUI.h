#pragma once

#include "engine/gui/GUIClip.h"
#include "engine/gui/IDList.h"
#include "engine/scripting/runtime/GCHandle.h"

namespace vexil {

class GUIScriptHost;

/// An `IDList` with the managed object through which scripts use it. That object may outlive it, and then raises.
class ScriptIDList {
public:
    ScriptIDList();
    ~ScriptIDList();

    MonoObject* GetManagedObject() const { return m_Managed.Get(); }

private:
    IDList m_List;
    GCHandle m_Managed;
};

/// Wraps each OnGUI call in the frame that the managed GUI needs.
GUIScriptHost& GetGUIScriptHost();

/// The managed list that all windows share.
MonoObject* GetInGameWindowsIDList();
void ReleaseInGameWindowsIDList();

/// The fields of a managed `Event`.
struct ManagedEvent {
    /// Raises a `NullReferenceException` for null.
    static ManagedEvent& Of(MonoObject* event);

    InputEvent::Type type;
    GUIPointer pointer;
    int32_t button;
    int32_t modifiers;
    float pressure;
    int32_t clickCount;
    char16_t character;
    uint16_t keyCode;
};

}  // namespace vexil
