#pragma once

#include <functional>
#include <string>

// Tests that are written in C#: see scripts/ScriptTest.cs, and `vexil_script_test` in cmake/Managed.cmake.

namespace vexil {

/// Sets an engine up, calls `runTest` with a function that runs one frame, and takes the engine down again.
using ScriptTestFixture =
    std::function<void(const std::function<void(const std::function<void()>& runFrame)>& runTest)>;

void SetScriptTestFixture(const std::string& testClass, ScriptTestFixture fixture);

/// Runs each test of a C# class, or without a name of all other classes, on a new `Engine` in place of a plain
/// `ScriptTestEngine`. `Engine` needs a default constructor that leaves the scripting API loaded, and `RunFrames(1)`.
///
///     const UseScriptTestEngine<AudioScriptEngine> kEngine("AudioSourceTests");
template <class Engine>
struct UseScriptTestEngine {
    explicit UseScriptTestEngine(const std::string& testClass = "") {
        SetScriptTestFixture(testClass, [](const auto& runTest) {
            Engine engine;
            runTest([&] { engine.RunFrames(1); });
        });
    }
};

/// Makes a GoogleTest case of every C# test in the assembly.
void RegisterScriptTests(const std::string& assemblyName);

}  // namespace vexil
