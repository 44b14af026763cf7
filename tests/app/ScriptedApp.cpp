/*
 * Builds the game that the application tests run on. The bundle's author callback sets the
 * orientation and the script assemblies, and the two text files are written once the bundle has a
 * data folder. ScriptedApp inherits ScriptedBundle before TestApp, so all of this is on the disk
 * before the application starts from it.
 */
#include "tests/app/ScriptedApp.h"

#include "engine/scene/ComponentRules.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/MonoScript.h"
#include "engine/settings/PlayerSettings.h"
#include "platform/storage/SafeFile.h"
#include "tests/support/ScriptTests.h"

namespace vexil {

const UseScriptTestEngine<ScriptedApp> kEngine;

ScriptedBundle::ScriptedBundle(int orientationSetting)
    : bundle([&](BundleAuthor& author) {
          GetPlayerSettings().defaultScreenOrientation = orientationSetting;
          MonoManager& scripts = CreateObject<MonoManager>();
          scripts.SetScriptAssemblies(
              {"VexilEngine.Testing.dll", "Assembly-CSharp-firstpass.dll", "app_test_scripts.dll"});
          author.managers[kMonoManagerIndex] = &scripts;
      }) {
    WriteFileAtomically(bundle.GetDataFolder() + "/keymap.txt",
                        "\uFEFF"
                        R"(stick W A S D 70 60 40
        tap Left_Shift 240 30
        follow Mouse_Right 1000 20)");
    // The challenge's number needs more than 32 bits.
    WriteFileAtomically(bundle.GetDataFolder() + "/social.txt", R"(
        leaderboard 55 Normal | The usual game.
        achievement 77 Joyrider | Board five vehicles in one game.
        challenge 5000000000 repeatable Beat my score | icon.png)");
}

// The class is looked up without a namespace, and the new object carries its name.
void ScriptedApp::AddScript(const char* className) {
    MonoScript& script = MonoScript::FindOrCreateForClass(GetMonoManager().FindClassInImages("", className));
    AddComponentWithChecks(CreateGameObjectWithComponents(className, {"Transform"}), ClassID::kMonoBehaviour, &script);
}

}  // namespace vexil
