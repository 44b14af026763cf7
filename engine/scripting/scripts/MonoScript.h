#pragma once

#include <memory>

#include "engine/object/TextAsset.h"
#include "engine/scripting/runtime/Mono.h"

namespace vexil {

class MonoManager;
class ScriptMethods;

/// What a script's class turned out to be.
enum class ScriptKind {
    kNotInitialized = -1,
    kBehaviour = 0,
    kScriptableObject = 1,
    kUnusable = 2,  ///< Derives from neither, or is a behaviour of the editing tools.
    kEditorScriptableObject = 3,
    kClassNotFound = 4,
    kAbstract = 5,
};

constexpr bool IsScriptableObjectKind(ScriptKind kind) {
    return kind == ScriptKind::kScriptableObject || kind == ScriptKind::kEditorScriptableObject;
}

/// The asset that stands for one script class. Script components refer to their class through it.
class MonoScript final : public TextAsset {
    VEXIL_CLASS(MonoScript, TextAsset)
    VEXIL_DECLARE_TRANSFER()

public:
    /// An awake script, named after its class and known to the `MonoManager`. `assembly` is as
    /// `MonoManager::LookupScriptClass` takes it.
    static MonoScript& Create(std::string_view className, std::string_view nameSpace, std::string_view assembly);

    /// The script of a class; made now if the game has no asset for it.
    static MonoScript& FindOrCreateForClass(MonoClass* klass);

    /// Behaviours that use the script lose their instances.
    ~MonoScript() override;

    void AwakeAfterLoad(AwakeMode mode) override;
    void AwakeAfterThreadedLoad() override;
    bool IgnoresReferenceTracking() const override { return true; }

    std::string GetScriptClassName() const override { return m_ClassName; }
    std::string GetScriptFullClassName() const;
    bool IsEditorScript() const { return m_IsEditorScript; }

    /// Finds the class, classifies it and looks up its methods.
    void ResolveClass(const MonoManager& manager);

    MonoClass* GetClass() const { return m_Class; }
    ScriptKind GetKind() const { return m_Kind; }
    /// Null unless the class can have instances.
    const std::shared_ptr<const ScriptMethods>& GetMethods() const { return m_Methods; }

private:
    ScriptKind Classify() const;

    std::string m_ClassName;
    std::string m_Namespace;
    std::string m_AssemblyName;
    bool m_IsEditorScript = false;

    ScriptKind m_Kind = ScriptKind::kNotInitialized;
    MonoClass* m_Class = nullptr;
    std::shared_ptr<const ScriptMethods> m_Methods;
};

}  // namespace vexil
