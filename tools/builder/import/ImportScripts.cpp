/*
 * Loads the assemblies through the engine's own script manager, then reads their type tables
 * through Mono and adds a script asset for each class that fits. Loading must come first, because
 * the tables are read from images that are already in memory. The manager's object and its draft
 * are brought into line between the two steps, and the draft then collects a reference to each
 * script.
 */
#include "tools/builder/import/ImportScripts.h"

#include <mono/metadata/tokentype.h>

#include <algorithm>

#include "base/FileSystem.h"
#include "base/text/PathNames.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/MonoScript.h"

namespace vexil {
namespace {

constexpr const char* kClassLibrary = "mscorlib";
constexpr const char* kScriptingAPI = "VexilEngine";

// From the class itself up to the root, by bare names without namespaces. Null gives an empty
// list.
std::vector<std::string> ListClassAndBases(MonoClass* klass) {
    std::vector<std::string> names;
    for (; klass; klass = mono_class_get_parent(klass)) names.emplace_back(mono_class_get_name(klass));
    return names;
}

// Static classes and interfaces drop out as well, since their metadata marks them as abstract. The
// search starts at the parent, so MonoBehaviour and ScriptableObject do not count as scripts
// themselves.
bool CanBeScript(MonoClass* klass) {
    if (!klass || mono_class_get_nesting_type(klass) || (mono_class_get_flags(klass) & MONO_TYPE_ATTR_ABSTRACT))
        return false;
    const std::vector<std::string> bases = ListClassAndBases(mono_class_get_parent(klass));
    return std::ranges::count(bases, "MonoBehaviour") || std::ranges::count(bases, "ScriptableObject");
}

void AddScript(MonoClass* klass, const std::string& assemblyFile, Draft& monoManager, AssetLibrary& assets) {
    const std::string name = mono_class_get_name(klass);
    Draft& script = assets.Add(ClassID::kMonoScript, name, assemblyFile);
    script.scriptClasses = ListClassAndBases(klass);
    script["m_ClassName"].Set(name);
    script["m_Namespace"].Set(std::string(mono_class_get_namespace(klass)));
    script["m_AssemblyName"].Set(assemblyFile);
    // Brings the names to the object, where the next step needs them to find the class.
    script.Commit();
    script.GetObject().AwakeAfterLoad(AwakeMode::kDefault);  // Finds its class, so that it can have instances.
    monoManager["m_Scripts"].Append().Set(script.GetReference());
}

void AddScriptsOf(const std::string& assembly, Draft& monoManager, AssetLibrary& assets) {
    // Only looks among the images that are loaded, by the assembly's name without its extension.
    // It does not load one itself.
    MonoImage* image = mono_image_loaded(assembly.c_str());
    if (!image) throw SourceError("the assembly '" + assembly + "' cannot be loaded");

    // Row 1 of the type table is the module itself.
    for (int row = 2; row <= mono_image_get_table_rows(image, MONO_TABLE_TYPEDEF); ++row) {
        // A token holds the table in its highest byte and the row in the rest, so row 2 is
        // 0x02000002. Rows count from 1, which is why the loop includes the last number.
        MonoClass* klass = mono_class_get(image, MONO_TOKEN_TYPE_DEF | static_cast<uint32_t>(row));
        if (CanBeScript(klass)) AddScript(klass, assembly + ".dll", monoManager, assets);
    }
}

void LoadAssemblies(const std::string& folder, const std::vector<std::string>& assemblies, Draft& monoManager) {
    if (!InitializeMonoRuntime({folder}, folder)) throw std::runtime_error("cannot start the script runtime");

    std::vector<std::string> files;
    for (const std::string& assembly : assemblies) files.push_back(assembly + ".dll");
    // From here on the work is done on the object, past the fields of its draft.
    auto& manager = static_cast<MonoManager&>(monoManager.GetObject());
    manager.SetScriptAssemblies(files);
    manager.AwakeAfterLoad(AwakeMode::kDefault);
    // The table gets just the address, so the draft must keep its object for as long as the engine
    // may ask for the manager.
    GetManagerTable().managers[kMonoManagerIndex] = &manager;
    // Without this the draft would not know what the object has taken on. It must happen before
    // AddScript appends to m_Scripts.
    monoManager.TakeFieldsFromObject();
}

}  // namespace

std::vector<std::string> ImportScripts(const std::string& folder, const std::vector<std::string>& assemblies,
                                       Draft& monoManager, AssetLibrary& assets) {
    LoadAssemblies(folder, assemblies, monoManager);

    std::vector<std::string> withAPI = assemblies;
    // The scripting API is scanned like the named assemblies, and before them, as it may have
    // classes that can be scripts too.
    withAPI.insert(withAPI.begin(), kScriptingAPI);
    // The class library is listed without a look at the folder, and is not scanned for scripts.
    std::vector<std::string> files = {std::string(kClassLibrary) + ".dll"};
    for (const std::string& assembly : withAPI) {
        AddScriptsOf(assembly, monoManager, assets);
        // The symbols give stack traces their file names and lines.
        for (const char* extension : {".dll", ".dll.mdb"}) {
            // An assembly "Game" adds Game.dll and, if it is there, Game.dll.mdb. Files that are
            // missing are left out without an error.
            if (IsFileCreated(AppendPathName(folder, assembly + extension))) files.push_back(assembly + extension);
        }
    }
    return files;
}

}  // namespace vexil
