#pragma once

#include <string>
#include <vector>

#include "engine/scripting/MonoBehaviour.h"
#include "tests/support/TestEngine.h"

namespace vexil {

/// Starts the managed runtime on the ahead-of-time code in the executable and on the assemblies in the build folder.
/// `assemblies` are those that each `ScriptTestEngine` will load, without ".dll". `vexil_script_test` does this.
void StartTestRuntime(const std::vector<std::string>& assemblies);

/// A `TestEngine` that runs scripts. Static fields of scripts keep their values from one engine to the next.
///
///     ScriptTestEngine engine;
///     MonoBehaviour& script = engine.AddScript("Spinner");
///     engine.RunFrames(3);
///     EXPECT_EQ(engine.Call(script, "GetTurns"), "3");
class ScriptTestEngine : public TestEngine {
public:
    /// `useClasses` adds to the classes of the scene, the assets and the scripts.
    explicit ScriptTestEngine(const std::function<void()>& useClasses = {});

    /// The script asset of a class in the global namespace.
    MonoScript& GetScript(const char* className);

    /// Without a game object it makes one, named after the class.
    MonoBehaviour& AddScript(const char* className, GameObject* gameObject = nullptr);

    /// Calls a parameterless method of a script, or a static one of a class. Answers the result's `ToString`.
    std::string Call(MonoBehaviour& script, const char* method);
    std::string Call(const char* className, const char* method);
};

}  // namespace vexil
