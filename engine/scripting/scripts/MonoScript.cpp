/*
 * Ties a script asset to its managed class. The stored class name, namespace and assembly are
 * looked up through the `MonoManager`, and the kind of the class found decides whether a
 * `ScriptMethods` table is made for it. New and loaded scripts both get there through
 * `AwakeAfterThreadedLoad`, which ends in `ResolveClass`. Behaviours are matched to their script
 * by the address of that table.
 */
#include "engine/scripting/scripts/MonoScript.h"

#include <mono/metadata/assembly.h>

#include "engine/object/DefineTransfer.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scripting/behaviour/MonoBehaviour.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/scripting/scripts/ScriptMethods.h"

namespace vexil {
namespace {

std::string GetFullAssemblyName(MonoClass* klass) {
    MonoAssembly* assembly = mono_image_get_assembly(mono_class_get_image(klass));
    // The runtime allocates this text, so it is copied and then freed with the runtime's own
    // function.
    char* text = mono_stringify_assembly_name(mono_assembly_get_name(assembly));
    std::string name = text;
    mono_free(text);
    return name;
}

}  // namespace

template <class TransferFunction>
void MonoScript::Transfer(TransferFunction& transfer) {
    // A script has no text, so the fields of TextAsset are left out.
    NamedObject::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_ClassName, "m_ClassName", kMetaNotEditable);
    transfer.Transfer(m_Namespace, "m_Namespace", kMetaNotEditable);
    transfer.Transfer(m_AssemblyName, "m_AssemblyName", kMetaNotEditable);
    transfer.Transfer(m_IsEditorScript, "m_IsEditorScript", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(MonoScript)

MonoScript& MonoScript::Create(std::string_view className, std::string_view nameSpace, std::string_view assembly) {
    MonoScript& script = CreateObject<MonoScript>();
    script.m_Name = script.m_ClassName = className;
    script.m_Namespace = nameSpace;
    script.m_AssemblyName = assembly;
    GetMonoManager().RegisterScript(script);
    // Comes after the names are set, because awakening looks the class up by them.
    script.AwakeAfterLoad(AwakeMode::kCreated);
    return script;
}

MonoScript& MonoScript::FindOrCreateForClass(MonoClass* klass) {
    if (MonoScript* script = GetMonoManager().FindScriptByClass(klass)) return *script;

    // The runtime names a nested class "Outer/Inner", in the namespace of the outermost.
    std::string name = mono_class_get_name(klass);
    // For C within B within A the name grows from "C" to "B/C" to "A/B/C", and `klass` ends as A,
    // whose namespace is the one to store.
    while (MonoClass* outer = mono_class_get_nesting_type(klass)) {
        name = mono_class_get_name(klass = outer) + ("/" + name);
    }
    return Create(name, mono_class_get_namespace(klass), GetFullAssemblyName(klass));
}

MonoScript::~MonoScript() {
    // If the script is the sole owner of its methods, the search through all behaviours is
    // skipped.
    if (!m_Methods || m_Methods.use_count() == 1) return;

    for (Object* object : FindObjectsOfClass(ClassID::kMonoBehaviour)) {
        auto& behaviour = static_cast<MonoBehaviour&>(*object);
        if (behaviour.GetMethods() != m_Methods.get()) continue;
        if (GetManagerFromContext(kDelayedCallManagerIndex)) GetDelayedCallManager().CancelAllCalls(&behaviour);
        behaviour.ReleaseScriptInstance();
    }
}

void MonoScript::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // After a load on the loading thread, the class stays unresolved until
    // `AwakeAfterThreadedLoad` is called separately.
    if (mode != AwakeMode::kLoadedOnThread) AwakeAfterThreadedLoad();
}

void MonoScript::AwakeAfterThreadedLoad() {
    // A script that is read before the manager is in place gets resolved when that loads the assemblies.
    if (GetManagerFromContext(kMonoManagerIndex)) ResolveClass(GetMonoManager());
}

std::string MonoScript::GetScriptFullClassName() const {
    return m_Namespace.empty() ? m_ClassName : m_Namespace + "." + m_ClassName;
}

void MonoScript::ResolveClass(const MonoManager& manager) {
    m_Class = manager.LookupScriptClass(m_ClassName, m_Namespace, m_AssemblyName);
    // `Classify` reads `m_Class`, so the lookup comes first. Each call replaces the table, while
    // other owners keep the former one alive.
    m_Kind = Classify();
    const bool isUsable = m_Kind == ScriptKind::kBehaviour || IsScriptableObjectKind(m_Kind);
    m_Methods = isUsable ? std::make_shared<ScriptMethods>(m_Class, GetInstanceID()) : nullptr;
}

// The first match wins: an abstract class derived from ScriptableObject is `kAbstract` and gets no
// methods. An editor script keeps them as a scriptable object, but as a behaviour it is
// `kUnusable`.
ScriptKind MonoScript::Classify() const {
    if (!m_Class) return ScriptKind::kClassNotFound;
    if (IsAbstractClass(m_Class)) return ScriptKind::kAbstract;
    if (IsGenericClass(m_Class)) return ScriptKind::kUnusable;
    if (IsSubclassOf(m_Class, GetCommonClasses().scriptableObject)) {
        return m_IsEditorScript ? ScriptKind::kEditorScriptableObject : ScriptKind::kScriptableObject;
    }
    const bool isBehaviour = IsSubclassOf(m_Class, GetCommonClasses().monoBehaviour) && !m_IsEditorScript;
    return isBehaviour ? ScriptKind::kBehaviour : ScriptKind::kUnusable;
}

}  // namespace vexil
