#pragma once

#include <set>
#include <unordered_map>

#include "engine/object/ManagerTable.h"
#include "engine/object/PPtr.h"
#include "engine/scripting/runtime/Mono.h"

namespace vexil {

class MonoScript;

/// The namespace of the scripting API.
inline constexpr const char* kEngineNamespace = "VexilEngine";

/// Names the script assemblies, loads them when it awakens, and knows the script assets of the game.
class MonoManager final : public GlobalGameManager {
    VEXIL_CLASS(MonoManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()

public:
    enum class LoadResult { kLoaded = 0, kSomeFailed = 1, kNoEngineAssembly = 2 };

    ~MonoManager() override;

    void AwakeAfterLoad(AwakeMode mode) override;

    /// Names the scripting API and these assemblies, given as file names, for the next load.
    void SetScriptAssemblies(const std::vector<std::string>& names);

    /// Loads the named assemblies from the managed folder. Every wrapper and script instance is made anew.
    LoadResult ReloadAssemblies();

    /// Its place among the named assemblies, 0 for the scripting API; -1 for any other image.
    int GetAssemblyIndexOfImage(MonoImage* image) const;

    /// A class of the scripting API, or null. `GetEngineClass` also logs that it is missing.
    MonoClass* FindEngineClass(const char* name) const;
    MonoClass* GetEngineClass(const char* name) const;

    /// A method, with any parameters, of a class in the API's namespace; or null, which the second also logs.
    MonoMethod* GetEngineMethod(const char* className, const char* methodName) const;
    MonoMethod* GetEngineMethodOrError(const char* className, const char* methodName) const;
    /// The same, also from the namespaces of the editing tools.
    MonoMethod* GetScriptingMethod(const char* className, const char* methodName) const;

    /// The first class of that name in any of the loaded assemblies.
    MonoClass* FindClassInImages(const char* nameSpace, const char* name) const;

    /// `assembly` is one of the named files, or the full name of any loaded assembly.
    MonoClass* LookupScriptClass(const std::string& className, const std::string& nameSpace,
                                 const std::string& assembly) const;

    void RegisterScript(const MonoScript& script);
    MonoScript* FindScriptByClass(MonoClass* klass);
    MonoScript* FindScriptByClassName(std::string_view name);

private:
    bool LoadAssemblies();
    void SetUpEngineAssembly();

    template <class Predicate>
    MonoScript* FindScript(Predicate matches);

    std::set<PPtr<MonoScript>> m_Scripts;
    std::unordered_map<MonoClass*, PPtr<MonoScript>> m_ScriptsByClass;  ///< Earlier finds; each is checked before use.
    /// The scripting API, then a place that the player never loads, then the game's assemblies.
    std::vector<std::string> m_AssemblyNames;
    std::vector<MonoImage*> m_Images;
};

inline MonoManager& GetMonoManager() {
    return GetManager<MonoManager>(kMonoManagerIndex);
}

}  // namespace vexil
