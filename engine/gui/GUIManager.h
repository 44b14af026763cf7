#pragma once

#include <deque>
#include <vector>

#include "engine/input/InputEvent.h"
#include "engine/input/MouseEmulation.h"
#include "engine/object/PPtr.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/BehaviourManager.h"

namespace vexil {

class GUIScriptHost;

/// Delivers the input events of a frame, and then one repaint event, to the scripts that have OnGUI.
///
/// A script that uses the automatic layout first gets a layout event, in which it states its depth. Input then goes
/// from front to back until someone uses it, and the repaint from back to front. The windows form one layer between the
/// depths 0 and 1, and a press inside one goes no further. Scripts without layout get every event first, in the order
/// in which they joined.
class GUIManager {
public:
    explicit GUIManager(GUIScriptHost& host) : m_Host(host) {}

    /// The script leaves by taking its node out of the list.
    void AddGUIScript(BehaviourListNode& node) { m_GUIScripts.push_back(node); }

    /// A mouse move is not delivered; it only moves the mouse of the next repaint.
    void QueueEvent(const InputEvent& event);
    /// Before the scripts' Update.
    void SendQueuedEvents();
    /// After the cameras have rendered.
    void Repaint();

    /// Of the running script; lower is nearer the front.
    int GetDepth() const { return m_Depth; }
    void SetDepth(int depth) { m_Depth = depth; }

    /// Whether the GUI took the press of a finger that is down or has left in this frame.
    bool GetMouseUsed() const { return m_UsedFingers.any(); }
    /// Only counts in the frame of a press or release.
    void SetMouseUsed(bool used);

    /// In seconds since start-up: the last press, release or key.
    float GetLastInputEventTime() const { return m_LastInputEventTime; }

    void SetKeyboardScriptInstanceID(InstanceID id) { m_KeyboardScript.SetInstanceID(id); }
    bool CurrentScriptHasKeyboardFocus() const;

    // What scripts report for the host of the GUI.
    int keyboardDirection = 0;               ///< 1 or -1: the focus wants to leave a script that way.
    bool hasKeyboardControl = false;         ///< Cleared before each OnGUI call.
    bool didGUIWindowsEatLastEvent = false;  ///< It was meant for a window, whether or not a control there used it.

private:
    struct SortedGUIScript {
        int depth;
        PPtr<Behaviour> script;
    };

    void DoGUIEvent(const InputEvent& event);
    void FollowFingers(const InputEvent& event);
    /// Answers the other scripts.
    std::vector<PPtr<Behaviour>> SendToScriptsWithoutLayout(const InputEvent& event);
    void RunLayoutPass(InputEvent event, const std::vector<PPtr<Behaviour>>& scripts);
    void KeepKeyboardFocusOnALiveScript();
    /// The index of the script just behind the windows.
    size_t FindWindowLayer() const;
    /// True if the event was used.
    bool SendInputFrontToBack(const InputEvent& event);
    void RepaintBackToFront(const InputEvent& event);

    bool SendEventToScript(size_t index, const InputEvent& event, bool endWithWindows);
    bool DoGUI(PPtr<Behaviour> script, const InputEvent& event, bool useLayout, bool endWithWindows);
    bool DoWindows(const InputEvent& event);
    /// Whether the event is a press that the windows have just had.
    bool EndsAtWindow(const InputEvent& event) const;

    GUIScriptHost& m_Host;
    List<Behaviour> m_GUIScripts;
    std::vector<SortedGUIScript> m_SortedScripts;  ///< Front to back, for the present event.
    PPtr<Behaviour> m_CurrentScript;
    PPtr<Behaviour> m_KeyboardScript;

    std::deque<InputEvent> m_Events;
    InputEvent m_LastInputEvent;
    float m_LastInputEventTime = 0;

    int m_Depth = 1;
    FingerSet m_FormerFingers;  ///< That were down at the last repaint.
    FingerSet m_EventFingers;   ///< That have come or gone since, if the present event is a press or release.
    FingerSet m_UsedFingers;    ///< Whose press the GUI took.
};

void InitGUIManager(GUIScriptHost& host);
void CleanupGUIManager();
GUIManager& GetGUIManager();

}  // namespace vexil
