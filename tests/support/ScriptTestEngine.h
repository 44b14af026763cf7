#pragma once

#include <string>
#include <vector>

#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "tests/support/TestEngine.h"

namespace vexil {

/// Starts the managed runtime on the ahead-of-time code in the executable and on the assemblies in the build folder.
/// `assemblies` are those that each `ScriptTestEngine` will load, without ".dll". `vexil_script_test` does this.
void StartTestRuntime(const std::vector<std::string>& assemblies);

/// Makes the `MonoManager` name and load those assemblies.
void LoadTestAssemblies();

/// The script asset of a class in the global namespace.
MonoScript& GetTestScript(const char* className);

/// Calls a parameterless method of a script, or a static one of a class. Answers the result's `ToString`.
std::string CallScript(MonoBehaviour& script, const char* method);
std::string CallScript(const char* className, const char* method);

/// A `TestEngine` that runs scripts. Static fields of scripts keep their values from one engine to the next.
///
///     ScriptTestEngine engine;
///     MonoBehaviour& script = engine.AddScript("Spinner");
///     engine.RunFrames(3);
///     EXPECT_EQ(CallScript(script, "GetTurns"), "3");
class ScriptTestEngine : public TestEngine {
public:
    /// `useClasses` adds to the classes of the scene, the assets and the scripts.
    explicit ScriptTestEngine(const std::function<void()>& useClasses = {});

    /// Without a game object it makes one, named after the class.
    MonoBehaviour& AddScript(const char* className, GameObject* gameObject = nullptr);
};

}  // namespace vexil
