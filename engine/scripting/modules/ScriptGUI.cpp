/*
 * Runs the OnGUI methods of scripts, and the windows they share, through the managed GUI code. For
 * each script and event, Host builds a GUIFrame, whose constructor makes the managed begin call;
 * Run then calls the script, and End closes the frame and tells whether the event was used. The
 * frame keeps the first exception, which turns later calls of Run into nothing until End deals
 * with it. Managed code reaches the native ID lists through ScriptIDList objects, one taken from
 * each script and one for all windows.
 */
#include "engine/scripting/modules/ScriptGUI.h"

#include "engine/gui/GUIScriptHost.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/objects/NativeRecord.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/DestructionHold.h"
#include "engine/scripting/runtime/ExceptionLog.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/StackOverflow.h"

namespace vexil {
namespace {

/// The one built-in skin.
constexpr int32_t kGameSkin = 0;

/// Stands for the owner of the windows' own frames.
constexpr InstanceID kNoScript = 0;

/// Released with the assemblies, never by the exit of the process: the runtime may be gone by then.
ScriptIDList* gWindowsIDList = nullptr;

MonoObject* CreateManagedEvent(const InputEvent& event) {
    MonoObject* managed = AllocateObject(GetCommonClasses().event);
    // The assignment writes straight into the managed object's memory. The values are matched by
    // position, so they must follow the order of the fields in ManagedEvent.
    ManagedEvent::Of(managed) = {event.type,      {event.mousePosition, event.delta},
                                 event.button,    event.modifiers,
                                 event.pressure,  event.clickCount,
                                 event.character, event.keyCode};
    return managed;
}

/// One pass of the managed GUI over one event. Every step is skipped once an earlier one has thrown.
class GUIFrame {
public:
    GUIFrame(const InputEvent& event, InstanceID script, bool useLayout, MonoObject* idList)
        : m_Event(CreateManagedEvent(event)), m_IDList(idList), m_Script(script) {
        int32_t skin = kGameSkin;
        // The runtime takes value types by address and objects as they are. The addresses of the
        // local and the parameters are needed only until the call returns.
        Run(GetCommonClasses().beginGUI, nullptr, {m_Event, &skin, &script, &useLayout, idList});
    }

    void Run(MonoMethod* method, MonoObject* instance, ManagedArguments arguments = {}) {
        if (m_Exception) return;
        mono_runtime_invoke(method, instance, const_cast<void**>(arguments.begin()), &m_Exception);
        RestoreStackEnd();
    }

    bool HasFailed() const { return m_Exception; }

    /// True if the event was used.
    bool End(bool runLayout, bool doWindows) {
        Run(GetCommonClasses().endGUI, nullptr, {&runLayout, &doWindows, m_IDList});
        // The managed side decides about the exception. If it answers true, nothing is logged and
        // the event is examined as usual; otherwise the exception is logged for the script and the
        // event counts as unused.
        if (m_Exception &&
            !IsManagedTrue(CallStaticMonoMethod(GetCommonClasses().endGUIFromException, {m_Exception}))) {
            LogMonoException(m_Exception, m_Script);
            return false;
        }
        // Managed code marks the event as used by changing its type. That happens in the managed
        // copy, so the caller's InputEvent stays as it was and the answer has to be returned.
        return ManagedEvent::Of(m_Event).type == InputEvent::Type::kUsed;
    }

private:
    MonoObject* m_Event;
    MonoObject* m_IDList;
    MonoObject* m_Exception = nullptr;
    InstanceID m_Script;
};

GUIFrame BeginFrame(MonoBehaviour& script, const InputEvent& event, bool useLayout) {
    // The log callback may be called meanwhile.
    const DestructionHold hold;
    return {event, script.GetInstanceID(), useLayout, script.GetIDList().GetManagedObject()};
}

class Host final : public GUIScriptHost {
    bool UsesLayout(const Behaviour& script) override {
        return static_cast<const MonoBehaviour&>(script).GetUseGUILayout();
    }

    bool DoGUI(Behaviour& behaviour, const InputEvent& event, bool useLayout, bool endWithWindows) override {
        auto& script = static_cast<MonoBehaviour&>(behaviour);
        // Start may run here and take the script out of its manager, so membership is tested after
        // it.
        if (!script.CallStartIfNeeded() || !script.IsAddedToManager()) return false;
        if (!script.FindMethod(ScriptMethod::kOnGUI)) return false;

        GUIFrame frame = BeginFrame(script, event, useLayout);
        frame.Run(script.FindMethod(ScriptMethod::kOnGUI), script.GetInstance());
        // Read before End, which can fail by itself. A failure up to here means that End skips the
        // managed end call, and the windows with it, so a second frame without a script is opened
        // below just to do them.
        const bool hasFailed = frame.HasFailed();
        const bool wasUsed = frame.End(useLayout, endWithWindows);
        // The windows are those of all scripts.
        if (hasFailed && endWithWindows) GUIFrame(event, kNoScript, false, GetInGameWindowsIDList()).End(false, true);
        return wasUsed;
    }

    bool DoWindows(const InputEvent& event) override {
        MonoObject* idList = GetInGameWindowsIDList();
        int32_t owner = kNoScript;
        GUIFrame frame(event, owner, true, idList);
        frame.Run(GetCommonClasses().beginWindows, nullptr, {idList, &owner});
        return frame.End(false, false);
    }

    void BeginTabControlSearch() override { CallStaticMonoMethod(GetCommonClasses().beginTabControlSearch); }

    void EndTabControlSearch(int direction) override {
        CallStaticMonoMethod(GetCommonClasses().endTabControlSearch, {&direction});
    }

    void ClearKeyboardControl() override {
        int32_t none = 0;
        CallStaticMonoMethod(GetCommonClasses().setKeyboardControl, {&none});
    }

    void ClearHotControl() override {
        int32_t none = 0;
        CallStaticMonoMethod(GetCommonClasses().setHotControl, {&none});
    }
};

}  // namespace

ScriptIDList::ScriptIDList() : m_Managed(CreateManagedObject(GetCommonClasses().idList)) {
    // The managed object now holds the address of a member, so this ScriptIDList has to stay where
    // it is for as long as it lives.
    NativeRecord<IDList>(m_Managed.Get()).Set(&m_List);
}

ScriptIDList::~ScriptIDList() {
    NativeRecord<IDList>(m_Managed.Get()).Set(nullptr);
}

GUIScriptHost& GetGUIScriptHost() {
    static Host host;
    return host;
}

MonoObject* GetInGameWindowsIDList() {
    // Made on first use, and made anew if it is asked for after a release.
    if (!gWindowsIDList) gWindowsIDList = new ScriptIDList;
    return gWindowsIDList->GetManagedObject();
}

void ReleaseInGameWindowsIDList() {
    // The pointer is cleared as it is taken, so a second release deletes null, which does nothing.
    delete std::exchange(gWindowsIDList, nullptr);
}

ManagedEvent& ManagedEvent::Of(MonoObject* event) {
    if (!event) RaiseNullException();
    // The class has sequential layout, so the other fields follow the first.
    static const uint32_t kOffset = GetMonoFieldOffset(GetCommonClasses().event, "m_Type");
    // The structure is laid over the managed fields, so both must agree in order, sizes and
    // padding. A field changed on one side alone would shift all that follow it.
    return FieldAt<ManagedEvent>(event, kOffset);
}

}  // namespace vexil
