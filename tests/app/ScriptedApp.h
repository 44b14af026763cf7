#pragma once

#include "tests/support/TestApp.h"
#include "tests/support/TestBundle.h"

namespace vexil {

/// An empty game that loads this folder's scripts, with a small key map and social catalogue.
struct ScriptedBundle {
    /// `orientationSetting` is the player setting: 2 is the game's landscape.
    explicit ScriptedBundle(int orientationSetting = 2);

    TestBundle bundle;
};

/// The application on a `ScriptedBundle`.
struct ScriptedApp : ScriptedBundle, TestApp {
    explicit ScriptedApp(int orientationSetting = 2) : ScriptedBundle(orientationSetting), TestApp(bundle.GetPath()) {}

    /// Puts a script on a game object of the same name.
    static void AddScript(const char* className);
};

}  // namespace vexil
