#pragma once

namespace vexil {

class Behaviour;
struct InputEvent;

/// How the GUI manager reaches managed code. The script runtime implements it; every `Behaviour` here is a script
/// component that has OnGUI.
class GUIScriptHost {
public:
    virtual bool UsesLayout(const Behaviour& script) = 0;

    /// Runs OnGUI; with `endWithWindows` the windows are laid out or drawn right after it. True if the event was used.
    virtual bool DoGUI(Behaviour& script, const InputEvent& event, bool useLayout, bool endWithWindows) = 0;

    /// Offers the event to the window that it is meant for. True if it was used.
    virtual bool DoWindows(const InputEvent& event) = 0;

    virtual void BeginTabControlSearch() = 0;
    /// Moves the keyboard focus to the next control, or with a `direction` of -1 to the one before.
    virtual void EndTabControlSearch(int direction) = 0;
    virtual void ClearKeyboardControl() = 0;
    /// No control holds the mouse any more.
    virtual void ClearHotControl() = 0;

protected:
    ~GUIScriptHost() = default;
};

}  // namespace vexil
