/*
 * Starts the managed runtime for a test program and builds engines that run scripts on it.
 * StartTestRuntime comes first and fills the list of assembly files, which LoadTestAssemblies
 * hands to the MonoManager again for each new engine. The functions that look up a class by name
 * ask the MonoManager, so they need an engine whose assemblies are loaded.
 */
#include "tests/support/ScriptTestEngine.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "engine/assets/AssetClasses.h"
#include "engine/scripting/ScriptingClasses.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/scripting/objects/FinalizerQueue.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {
namespace {

std::vector<std::string> gAssemblyFiles;

/// The runtime would abort over an assembly that was built after the machine code in this program.
void CheckAgeOfProgram(const std::string& assemblyFolder) {
    // On Linux this link leads to the running executable, however it was started.
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    // Works on a copy, so that the engine's own assembly is checked for age without joining the
    // list of test assemblies.
    std::vector<std::string> files = gAssemblyFiles;
    files.push_back("VexilEngine.dll");
    for (const std::string& file : files) {
        if (last_write_time(std::filesystem::path(assemblyFolder) / file) <= last_write_time(program)) continue;
        std::fprintf(stderr, "%s is older than %s. Build it again.\n", program.c_str(), file.c_str());
        std::exit(EXIT_FAILURE);
    }
}

MonoClass* GetClass(const char* name) {
    MonoClass* klass = GetMonoManager().FindClassInImages("", name);
    if (!klass) throw std::runtime_error(std::string("no script class ") + name);
    return klass;
}

std::string ToText(MonoObject* value) {
    // A null result, such as that of a void method, becomes empty text.
    return value ? MonoStringToString(mono_object_to_string(value, nullptr)) : "";
}

}  // namespace

void StartTestRuntime(const std::vector<std::string>& assemblies) {
    // Names are appended and never cleared, so a second call would add to the first list.
    for (const std::string& name : assemblies) gAssemblyFiles.push_back(name + ".dll");

    // Test programs and benchmarks lie one folder below the top of the build.
    const std::string folder = AppendPathName(DeleteLastPathNameComponent(GetAppBundlePath()), "managed/assemblies");
    CheckAgeOfProgram(folder);
    const CapturedLog quiet;
    // Mono has to know the ahead-of-time modules before it starts.
    RegisterAOTModules();
    if (!InitializeMonoRuntime({folder}, folder)) throw std::runtime_error("the managed runtime did not start");
}

void LoadTestAssemblies() {
    GetMonoManager().SetScriptAssemblies(gAssemblyFiles);
    GetMonoManager().ReloadAssemblies();
}

ScriptTestEngine::ScriptTestEngine(const std::function<void()>& useClasses)
    : TestEngine([&] {
          UseAssetClasses();
          UseScriptingClasses();
          if (useClasses) useClasses();
      }) {
    // The base constructor has built the managers by now, so the MonoManager is there to load
    // into.
    LoadTestAssemblies();
    // A fixed seed gives scripts the same random sequence on each new engine.
    GetScriptRandom().SetSeed(1);
    steps.endOfFrame = [] {
        DeliverLogToScripts();
        ReleaseFinalizedRecords();
    };
}

MonoScript& GetTestScript(const char* className) {
    return MonoScript::FindOrCreateForClass(GetClass(className));
}

MonoBehaviour& ScriptTestEngine::AddScript(const char* className, GameObject* gameObject) {
    std::string error;
    // The checks may refuse the component; then the result is null and the reason in `error` is
    // thrown.
    Component* script = AddComponentWithChecks(gameObject ? *gameObject : CreateGameObject(className),
                                               ClassID::kMonoBehaviour, &GetTestScript(className), &error);
    if (!script) throw std::runtime_error(error);
    return static_cast<MonoBehaviour&>(*script);
}

std::string CallScript(MonoBehaviour& script, const char* method) {
    return ToText(CallMethodByName(script.GetInstance(), method));
}

std::string CallScript(const char* className, const char* method) {
    // The 0 picks the method without parameters, and the first null stands for the instance that a
    // static method lacks.
    return ToText(
        CallScriptMethod(mono_class_get_method_from_name(GetClass(className), method, 0), nullptr, nullptr, 0));
}

}  // namespace vexil
