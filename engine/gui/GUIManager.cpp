/*
 * Queues input and runs each event through the OnGUI scripts in passes. `DoGUIEvent` first serves
 * the scripts without layout, then gives the others a layout pass that gathers their depths in
 * `m_SortedScripts`. It walks that list forwards for input and backwards for a repaint, with the
 * windows at the index from `FindWindowLayer`. A script may vanish during an OnGUI call, so the
 * passes hold references and check them before each run.
 */
#include "engine/gui/GUIManager.h"

#include <algorithm>
#include <optional>

#include "engine/gui/GUIScriptHost.h"
#include "engine/input/InputManager.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

using Type = InputEvent::Type;

// A script that sets no depth thus lies behind the windows.
constexpr int kDefaultDepth = 1;
constexpr char16_t kBackTab = 25;
constexpr int32_t kShiftModifier = 1;

std::optional<GUIManager> gGUIManager;

/// 1 or -1 for the tab key, else 0.
int GetTabDirection(const InputEvent& event) {
    if (event.type != Type::kKeyDown || (event.character != u'\t' && event.character != kBackTab)) return 0;
    return event.modifiers & kShiftModifier ? -1 : 1;
}

bool IsPressOrRelease(const InputEvent& event) {
    return event.type == Type::kMouseDown || event.type == Type::kMouseUp;
}

/// An earlier OnGUI may have destroyed or disabled the script.
bool IsRunning(PPtr<Behaviour> reference) {
    const Behaviour* script = reference.GetIfLoaded();
    return script && script->IsAddedToManager();
}

}  // namespace

void GUIManager::QueueEvent(const InputEvent& event) {
    if (event.type == Type::kIgnore) return;

    // Kept even for a mouse move, because `Repaint` starts from a copy of it.
    m_LastInputEvent = event;
    if (IsPressOrRelease(event) || event.type == Type::kKeyDown) {
        m_LastInputEventTime = static_cast<float>(GetTimeManager().GetRealtimeSinceStartup());
    }
    if (event.type != Type::kMouseMove) m_Events.push_back(event);
}

void GUIManager::SendQueuedEvents() {
    // The event leaves the queue only after its delivery, so the reference passed down stays
    // valid, even if more events are appended meanwhile.
    for (; !m_Events.empty(); m_Events.pop_front()) {
        DoGUIEvent(m_Events.front());
        // The control that held the mouse may be gone or disabled, and so not have heard of the release.
        if (m_Events.front().type == Type::kMouseUp) m_Host.ClearHotControl();
    }
}

void GUIManager::Repaint() {
    GetInputManager().textFieldInput = false;
    InputEvent event = m_LastInputEvent;
    event.type = Type::kRepaint;
    DoGUIEvent(event);
}

void GUIManager::SetMouseUsed(bool used) {
    // Outside a press or release `m_EventFingers` is empty, and neither branch changes anything.
    m_UsedFingers = used ? m_UsedFingers | m_EventFingers : m_UsedFingers & ~m_EventFingers;
}

bool GUIManager::CurrentScriptHasKeyboardFocus() const {
    // The second test keeps two null references from counting as focus.
    return m_CurrentScript == m_KeyboardScript && m_CurrentScript.GetIfLoaded();
}

void GUIManager::DoGUIEvent(const InputEvent& event) {
    const bool isRepaint = event.type == Type::kRepaint;
    // Comes before the early return, so that the finger sets stay current while there are no
    // scripts.
    FollowFingers(event);
    if (m_GUIScripts.empty()) return;
    const int tabDirection = GetTabDirection(event);
    // The search has to begin before the first script sees the key; it ends below only if nobody
    // used the key.
    if (tabDirection != 0) m_Host.BeginTabControlSearch();

    const std::vector<PPtr<Behaviour>> layoutScripts = SendToScriptsWithoutLayout(event);
    if (layoutScripts.empty()) return;
    RunLayoutPass(event, layoutScripts);
    KeepKeyboardFocusOnALiveScript();
    if (isRepaint) return RepaintBackToFront(event);

    const bool wasUsed = SendInputFrontToBack(event);
    if (wasUsed || EndsAtWindow(event)) SetMouseUsed(true);
    if (wasUsed) return;
    // A press inside a window that no control used arrives here too, and clears the keyboard
    // focus.
    if (event.type == Type::kMouseDown) {
        m_Host.ClearKeyboardControl();
    } else if (tabDirection != 0) {
        m_Host.EndTabControlSearch(tabDirection);
    }
}

void GUIManager::FollowFingers(const InputEvent& event) {
    const FingerSet fingers = GetFingersOnMouse();
    // The exclusive or leaves the fingers that differ: with finger 0 down before and fingers 0 and
    // 1 now, it is finger 1.
    m_EventFingers = IsPressOrRelease(event) ? fingers ^ m_FormerFingers : FingerSet();
    // A new press starts as unused, whatever became of the finger's last one.
    if (event.type == Type::kMouseDown) SetMouseUsed(false);
    if (event.type != Type::kRepaint) return;
    // Not before: in Update, scripts also ask about a finger that has just left.
    m_UsedFingers &= fingers;
    // Moves on only at a repaint, so all presses and releases between two repaints are compared
    // with the same state.
    m_FormerFingers = fingers;
}

std::vector<PPtr<Behaviour>> GUIManager::SendToScriptsWithoutLayout(const InputEvent& event) {
    std::vector<PPtr<Behaviour>> layoutScripts;
    // A script that leaves meanwhile is not visited, and one that joins waits for the next event.
    List<Behaviour> waiting;
    waiting.swap(m_GUIScripts);
    while (!waiting.empty()) {
        Behaviour& script = waiting.front();
        // Relinking takes the node out of `waiting`, which ends the loop. It is done before OnGUI
        // runs, so that the script can leave the list from inside its own call.
        m_GUIScripts.push_back(waiting.begin().GetNode());
        if (m_Host.UsesLayout(script)) {
            layoutScripts.emplace_back(&script);
        } else {
            // The event goes on to the remaining scripts even if this one used it.
            if (DoGUI(&script, event, false, false)) SetMouseUsed(true);
        }
    }
    return layoutScripts;
}

void GUIManager::RunLayoutPass(InputEvent event, const std::vector<PPtr<Behaviour>>& scripts) {
    event.type = Type::kLayout;
    DoWindows(event);

    m_SortedScripts.clear();
    for (auto script = scripts.begin(); script != scripts.end(); ++script) {
        // The windows are laid out once every script has declared its own.
        const bool isLast = std::none_of(script + 1, scripts.end(), IsRunning);
        DoGUI(*script, event, true, isLast);
        // `DoGUI` has reset `m_Depth` and OnGUI may have set it, so it must be read before the
        // next script runs.
        if (IsRunning(*script)) m_SortedScripts.push_back({m_Depth, *script});
    }
    // Stable, so scripts of equal depth keep the order in which they joined.
    std::ranges::stable_sort(m_SortedScripts, {}, &SortedGUIScript::depth);
}

void GUIManager::KeepKeyboardFocusOnALiveScript() {
    // If the script with the focus is not in the list, the frontmost one takes over.
    if (std::ranges::count(m_SortedScripts, m_KeyboardScript, &SortedGUIScript::script) > 0) return;
    m_KeyboardScript = m_SortedScripts.empty() ? nullptr : m_SortedScripts.front().script;
}

size_t GUIManager::FindWindowLayer() const {
    const size_t inFront = std::ranges::count_if(m_SortedScripts, [](const auto& entry) { return entry.depth <= 0; });
    // Depths -1, 0, 1 and 5 give 2. With -1 and 0 alone the count is 2 too, but the limit makes it
    // 1, so that the windows still have a script to go with. For an empty list `size() - 1` wraps
    // round to the largest value, and the result is 0.
    return std::min(inFront, m_SortedScripts.size() - 1);
}

bool GUIManager::SendInputFrontToBack(const InputEvent& event) {
    const size_t windowLayer = FindWindowLayer();
    for (size_t i = 0; i < m_SortedScripts.size(); ++i) {
        if (i == windowLayer && DoWindows(event)) return true;
        // The press was meant for a window, so the scripts behind get nothing, though it counts as
        // unused.
        if (i == windowLayer && EndsAtWindow(event)) return false;
        if (SendEventToScript(i, event, i == windowLayer)) return true;
    }
    return false;
}

void GUIManager::RepaintBackToFront(const InputEvent& event) {
    DoWindows(event);
    const size_t windowLayer = FindWindowLayer();
    // The windows are drawn after the script at `windowLayer`, and so above it but below those of
    // depth 0 or less.
    for (size_t i = m_SortedScripts.size(); i-- > 0;) SendEventToScript(i, event, i == windowLayer);
}

bool GUIManager::SendEventToScript(size_t index, const InputEvent& event, bool endWithWindows) {
    // Not set in the layout pass or for scripts without layout.
    m_CurrentScript = m_SortedScripts[index].script;
    return DoGUI(m_CurrentScript, event, true, endWithWindows);
}

bool GUIManager::DoGUI(PPtr<Behaviour> script, const InputEvent& event, bool useLayout, bool endWithWindows) {
    m_Depth = kDefaultDepth;
    hasKeyboardControl = false;
    return IsRunning(script) && m_Host.DoGUI(*script.GetIfLoaded(), event, useLayout, endWithWindows);
}

bool GUIManager::EndsAtWindow(const InputEvent& event) const {
    return event.type == Type::kMouseDown && didGUIWindowsEatLastEvent;
}

bool GUIManager::DoWindows(const InputEvent& event) {
    // Cleared first, so that the flag speaks of this event alone.
    didGUIWindowsEatLastEvent = false;
    return m_Host.DoWindows(event);
}

void InitGUIManager(GUIScriptHost& host) {
    gGUIManager.emplace(host);
}

void CleanupGUIManager() {
    gGUIManager.reset();
}

GUIManager& GetGUIManager() {
    // Valid only between `InitGUIManager` and `CleanupGUIManager`.
    return *gGUIManager;
}

}  // namespace vexil
