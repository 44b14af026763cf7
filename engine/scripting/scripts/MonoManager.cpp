/*
 * Loads the managed assemblies by name and answers lookups of classes, methods and scripts in
 * their images. `ReloadAssemblies` drives it: it strips loaded objects of their managed halves,
 * fills `m_Images`, sets up the globals that depend on the engine assembly, and then resolves
 * scripts before it recreates their instances. `m_Images` runs parallel to `m_AssemblyNames`, with
 * null where nothing was loaded, and without the engine's image no script class is found.
 */
#include "engine/scripting/scripts/MonoManager.h"

#include <mono/metadata/assembly.h>

#include <algorithm>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/bindings/DeclaredCalls.h"
#include "engine/scripting/modules/ScriptGUI.h"
#include "engine/scripting/objects/FinalizerQueue.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/scripting/scripts/MonoScript.h"
#include "engine/scripting/scripts/StoredFields.h"

namespace vexil {
namespace {

constexpr const char* kEngineAssemblyName = "VexilEngine.dll";
constexpr const char* kEditorAssemblyName = "VexilEditor.dll";
// Positions in `m_AssemblyNames`, and so in `m_Images`. The engine and the editor take 0 and 1, in
// the order that `SetScriptAssemblies` writes.
constexpr size_t kEngineAssemblyIndex = 0;
constexpr size_t kFirstScriptAssemblyIndex = 2;

// Null if the file cannot be read or the runtime rejects it. `LoadAssemblies` logs either case.
MonoImage* LoadAssembly(const std::string& name) {
    const std::string path = AppendPathName(GetManagedFolder(), name);
    std::string bytes;
    if (!ReadStringFromFile(bytes, path)) return nullptr;

    // Under its path, so that the runtime finds the debug information beside it.
    MonoImageOpenStatus status = MONO_IMAGE_OK;
    // The first `true` makes the runtime copy the bytes, since `bytes` ends with this function.
    MonoImage* image = mono_image_open_from_data_with_name(bytes.data(), static_cast<uint32_t>(bytes.size()), true,
                                                           &status, false, path.c_str());
    if (!image || status != MONO_IMAGE_OK) {
        PrintConsole("Failed loading assembly Managed/%s\n", name.c_str());
        return nullptr;
    }
    MonoAssembly* assembly = mono_assembly_load_from_full(image, path.c_str(), &status, false);
    if (!assembly || status != MONO_IMAGE_OK) {
        PrintConsole("Failed loading assembly 'Managed/%s'\n", name.c_str());
        return nullptr;
    }
    return mono_assembly_get_image(assembly);
}

// Finds only what the runtime has loaded already; it loads nothing.
MonoImage* FindImageByFullName(const std::string& fullName) {
    MonoAssemblyName* name = mono_assembly_name_new(fullName.c_str());
    if (!name) return nullptr;
    MonoAssembly* assembly = mono_assembly_loaded(name);
    // This frees the parts of the name, and `mono_free` the structure itself.
    mono_assembly_name_free(name);
    mono_free(name);
    return assembly ? mono_assembly_get_image(assembly) : nullptr;
}

// Passes a null class on as a null method, so that callers can nest lookups. The parameter count
// is not checked, so the name should have no overloads.
MonoMethod* FindMethod(MonoClass* klass, const char* name) {
    constexpr int kAnyParameterCount = -1;
    return klass ? mono_class_get_method_from_name(klass, name, kAnyParameterCount) : nullptr;
}

template <class T, class Action>
void ForEachLoadedObject(Action action) {
    // Walks IDs, not pointers, and looks each one up just before its turn. An object that an
    // earlier action has destroyed is thus skipped.
    for (const InstanceID id : Object::FindInstanceIDsOfClass(T::kClassID)) {
        if (T* object = PPtr<T>(id).GetIfLoaded()) action(*object);
    }
}

// Clears the globals that refer to the engine assembly. From then on `SetPendingScriptException`
// falls back on a class of System, and `ForwardLogToScripts` drops the entries of other threads.
void ForgetEngineAssembly() {
    ReleaseInGameWindowsIDList();
    ForgetStoredFields();
    gCommonClasses = {};
    SetUpScriptWrappers(nullptr);
}

}  // namespace

template <class TransferFunction>
void MonoManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Scripts, "m_Scripts");
    transfer.Transfer(m_AssemblyNames, "m_AssemblyNames");
}
VEXIL_DEFINE_TRANSFER(MonoManager)

MonoManager::~MonoManager() {
    // A manager that has loaded nothing, such as a second one from a damaged file, must leave the
    // globals to the one in place.
    if (m_Images.empty()) return;
    ReleaseFinalizedRecords();
    ForgetEngineAssembly();
}

void MonoManager::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // A second manager comes from a damaged file. It would wait for the very load that awakens it.
    const Object* inPlace = GetManagerFromContext(kMonoManagerIndex);
    if (!m_AssemblyNames.empty() && (!inPlace || inPlace == this)) ReloadAssemblies();
}

// Only records the names; `ReloadAssemblies` acts on them. Given "Game.dll" alone, the list has
// three entries, with that one at index 2.
void MonoManager::SetScriptAssemblies(const std::vector<std::string>& names) {
    m_AssemblyNames = {kEngineAssemblyName, kEditorAssemblyName};
    m_AssemblyNames.insert(m_AssemblyNames.end(), names.begin(), names.end());
}

MonoManager::LoadResult MonoManager::ReloadAssemblies() {
    // Scripts may be read on the loading thread, so that must be at rest before classes and
    // instances are replaced.
    GetPreloadManager().WaitForAllAsyncOperationsToComplete();
    StopPreloadManager();
    // Only a report; the reload goes on.
    if (!m_Images.empty()) LogError("Reload Assembly may not be called multiple times in the player");

    // Instances and wrappers belong to classes of the old images, so they go before
    // `LoadAssemblies` replaces those.
    ForEachLoadedObject<MonoBehaviour>([](MonoBehaviour& behaviour) { behaviour.ReleaseScriptInstance(); });
    ForEachLoadedObject<Object>([](Object& object) { object.SetScriptWrapper(nullptr); });

    const bool allLoaded = LoadAssemblies();
    if (m_Images.empty() || !m_Images[kEngineAssemblyIndex]) {
        // Images of scripts are of no use without the engine's, so lookups now find nothing. The
        // vector keeps its length, and the destructor still cleans up.
        std::ranges::fill(m_Images, nullptr);
        ForgetEngineAssembly();
        return LoadResult::kNoEngineAssembly;
    }
    CollectManagedGarbage();
    SetUpEngineAssembly();
    // Runs once the engine's classes are known and before any script class is resolved.
    for (size_t i = kFirstScriptAssemblyIndex; i < m_Images.size(); ++i) {
        if (m_Images[i]) RefuseMisfits(m_Images[i]);
    }

    // Every script needs its class before a behaviour creates an instance of it.
    ForEachLoadedObject<MonoScript>([this](MonoScript& script) { script.ResolveClass(*this); });
    ForEachLoadedObject<MonoBehaviour>([](MonoBehaviour& behaviour) {
        // Fetched first, so that the behaviour is not touched again after its instance has been
        // created.
        GameObject* gameObject = behaviour.GetGameObject();
        behaviour.CreateScriptInstance();
        if (gameObject) gameObject->RefreshSupportedMessages();
    });
    return allLoaded ? LoadResult::kLoaded : LoadResult::kSomeFailed;
}

bool MonoManager::LoadAssemblies() {
    bool allLoaded = true;
    m_Images.assign(m_AssemblyNames.size(), nullptr);
    for (size_t i = 0; i < m_AssemblyNames.size(); ++i) {
        const std::string& name = m_AssemblyNames[i];
        // The editor's assembly, at index 1, never counts as shipped and is always skipped. A
        // script assembly without a file is skipped silently and does not make the result false,
        // whereas a missing engine assembly does.
        const bool isShipped =
            i >= kFirstScriptAssemblyIndex && IsFileCreated(AppendPathName(GetManagedFolder(), name));
        if (i != kEngineAssemblyIndex && !isShipped) continue;

        // Without a runtime the image stays null, and the failure is logged below.
        if (IsMonoRuntimeRunning()) m_Images[i] = LoadAssembly(name);
        if (!m_Images[i]) {
            DebugLog("Loading script assembly \"Managed/" + name + "\" failed!", kLogLine | kLogAssemblyError,
                     GetInstanceID());
            allLoaded = false;
        }
    }
    return allLoaded;
}

void MonoManager::SetUpEngineAssembly() {
    // Comes first, because code that calls into scripts takes its classes and methods from here.
    // The managed set-up calls follow at the end, once the wrappers are ready.
    gCommonClasses = CommonClasses::Find(*this);
    ForgetStoredFields();
    SetUpScriptWrappers(m_Images[kEngineAssemblyIndex]);

    const std::string& dataFolder = GetCurrentDirectory();
    // "/games/demo" becomes "/games/demo/", but an empty folder stays empty, as a lone slash would
    // mean the root.
    CallStaticMonoMethod(GetEngineMethodOrError("StackTraceUtility", "SetProjectFolder"),
                         {MonoStringNew(dataFolder.empty() ? "" : dataFolder + "/")});
    CallStaticMonoMethod(GetEngineMethodOrError("ClassLibrarySetup", "Init"));
}

// Gives -1 for an image that this manager did not load, such as the core library's.
int MonoManager::GetAssemblyIndexOfImage(MonoImage* image) const {
    const auto found = std::ranges::find(m_Images, image);
    return found == m_Images.end() ? -1 : static_cast<int>(found - m_Images.begin());
}

MonoClass* MonoManager::FindEngineClass(const char* name) const {
    MonoImage* image = m_Images.empty() ? nullptr : m_Images[kEngineAssemblyIndex];
    return image ? mono_class_from_name(image, kEngineNamespace, name) : nullptr;
}

// Logs a missing class but still returns null, so the caller has to cope with that.
// `FindEngineClass` is the silent form.
MonoClass* MonoManager::GetEngineClass(const char* name) const {
    MonoClass* klass = FindEngineClass(name);
    if (!klass) LogError(Format("Mono Class %s couldn't be found! This might lead to random crashes later on!", name));
    return klass;
}

MonoMethod* MonoManager::GetEngineMethod(const char* className, const char* methodName) const {
    // Searches the engine's namespace in all images, where `FindEngineClass` looks only into the
    // engine's own.
    return FindMethod(FindClassInImages(kEngineNamespace, className), methodName);
}

MonoMethod* MonoManager::GetEngineMethodOrError(const char* className, const char* methodName) const {
    MonoMethod* method = GetEngineMethod(className, methodName);
    if (!method) {
        LogError(Format("Mono Class %s and method %s couldn't be found! This might lead to random crashes later on!",
                        className, methodName));
    }
    return method;
}

MonoMethod* MonoManager::GetScriptingMethod(const char* className, const char* methodName) const {
    for (const char* nameSpace : {kEngineNamespace, "VexilEditor", "VexilEditorInternal"}) {
        // The first namespace that has the class decides. If the class lacks the method there, the
        // result is null and later namespaces are not tried.
        if (MonoClass* klass = FindClassInImages(nameSpace, className)) return FindMethod(klass, methodName);
    }
    return nullptr;
}

// Goes by index, so the engine's image wins if several hold a class of the same name.
MonoClass* MonoManager::FindClassInImages(const char* nameSpace, const char* name) const {
    for (MonoImage* image : m_Images) {
        if (MonoClass* klass = image ? mono_class_from_name(image, nameSpace, name) : nullptr) return klass;
    }
    return nullptr;
}

MonoClass* MonoManager::LookupScriptClass(const std::string& className, const std::string& nameSpace,
                                          const std::string& assembly) const {
    if (m_Images.empty() || !m_Images[kEngineAssemblyIndex]) return nullptr;

    const size_t index = std::ranges::find(m_AssemblyNames, assembly) - m_AssemblyNames.begin();
    // An unlisted name gets an index past the end: with three names it is 3, and the runtime is
    // asked by full name instead. A listed assembly that failed to load gives null, without that
    // second attempt.
    MonoImage* image = index < m_Images.size() ? m_Images[index] : FindImageByFullName(assembly);
    return image ? mono_class_from_name(image, nameSpace.c_str(), className.c_str()) : nullptr;
}

void MonoManager::RegisterScript(const MonoScript& script) {
    m_Scripts.emplace(&script);
}

template <class Predicate>
MonoScript* MonoManager::FindScript(Predicate matches) {
    for (auto entry = m_Scripts.begin(); entry != m_Scripts.end();) {
        MonoScript* script = entry->Dereference();
        if (script && matches(*script)) return script;
        // Drops entries whose script is gone as it passes them; those behind a match stay until a
        // later search.
        entry = script ? std::next(entry) : m_Scripts.erase(entry);
    }
    return nullptr;
}

MonoScript* MonoManager::FindScriptByClass(MonoClass* klass) {
    const auto matches = [klass](const MonoScript& script) { return script.GetClass() == klass; };
    PPtr<MonoScript>& known = m_ScriptsByClass[klass];
    MonoScript* script = known.GetIfLoaded();
    // A remembered script is checked again, because it may be gone or have another class since a
    // reload. A failed search stores null, so the next call searches anew.
    if (!script || !matches(*script)) known = script = FindScript(matches);
    return script;
}

// Remembers nothing, so each call walks `m_Scripts`. If several scripts share the name, the first
// in that order is returned.
MonoScript* MonoManager::FindScriptByClassName(std::string_view name) {
    return FindScript([name](const MonoScript& script) { return script.GetScriptClassName() == name; });
}

}  // namespace vexil
