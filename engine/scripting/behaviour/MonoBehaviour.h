#pragma once

#include <memory>

#include "engine/object/PPtr.h"
#include "engine/render/camera/RenderObjectCall.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/BehaviourManager.h"
#include "engine/scripting/scripts/MonoScript.h"
#include "engine/scripting/scripts/ScriptMethods.h"

namespace vexil {

class Coroutine;
class ImageFilters;
class RenderTexture;
class ScriptIDList;

/// A script on a game object, or without one the engine side of a `ScriptableObject`. It owns the script instance,
/// which is also its wrapper, and calls the instance's methods.
///
/// Any call into the script may destroy the behaviour before it returns.
class MonoBehaviour final : public Behaviour {
    VEXIL_CLASS(MonoBehaviour, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    static void InitializeClass();
    static void CleanupClass();

    MonoBehaviour();
    ~MonoBehaviour() override;

    /// The game object's name, if there is one.
    const std::string& GetName() const override;
    void SetName(std::string_view name) override;
    std::string GetScriptTypeName() const override;

    void AwakeAfterLoad(AwakeMode mode) override;
    uint32_t GetSupportedMessagesMask() override;
    void Deactivate(DeactivateOperation operation) override;
    void WillDestroyComponent() override;
    bool IsDestructionUnderWay() const override { return m_IsBeingDestroyed; }

    void Update() override { CallAfterStart(ScriptMethod::kUpdate); }
    void FixedUpdate() override { CallAfterStart(ScriptMethod::kFixedUpdate); }
    void LateUpdate() override { CallAfterStart(ScriptMethod::kLateUpdate); }

    // The script and its instance.

    /// A different script gets a new instance, or takes over `existing`.
    void SetScript(PPtr<MonoScript> script, MonoObject* existing = nullptr);
    MonoScript* GetScript() const { return m_Script.Dereference(); }

    /// Replaces the instance. A script that is missing or unusable is logged and leaves none.
    void CreateScriptInstance(MonoObject* existing = nullptr);
    /// Scripts that hold the instance see it as destroyed from now on.
    void ReleaseScriptInstance();

    MonoObject* GetInstance() const { return GetScriptWrapper(); }
    MonoClass* GetScriptClass() const { return m_Class; }
    /// Whether its Awake has been called. It may have been deactivated since.
    bool IsAwake() const { return m_DidAwake; }
    /// Null without an instance.
    const ScriptMethods* GetMethods() const { return GetInstance() ? m_Methods.get() : nullptr; }
    MonoMethod* FindMethod(ScriptMethod slot) const { return GetInstance() ? m_Methods->Get(slot) : nullptr; }
    MonoMethod* FindMethodByName(std::string_view name) const;

    // Calls.

    /// Runs Main and Start unless they have run. False if that destroyed the behaviour.
    bool CallStartIfNeeded();

    /// Calls a method with arguments that fit it. An enumerator that it returns is started, and answered unless it
    /// ended at once.
    Coroutine* CallMethod(MonoMethod* method, std::initializer_list<void*> arguments = {});
    /// The same with an argument of any class, or none; see `CallScriptMethod`.
    Coroutine* InvokeMethodWithArgument(MonoMethod* method, MonoObject* argument);

    /// Gives a `ScriptableObject` its disable calls. False if that destroyed it.
    bool PrepareScriptableObjectUnload();

    bool GetUseGUILayout() const { return m_UseGUILayout; }
    void SetUseGUILayout(bool use) { m_UseGUILayout = use; }
    /// Where OnGUI draws its control IDs from. Made on first use.
    ScriptIDList& GetIDList();

    List<Coroutine>& GetCoroutines() { return m_Coroutines; }

protected:
    void AddToManager() override;
    void RemoveFromManager() override;

private:
    static void ForwardMessage(Object& receiver, int messageID, const MessageData& data);
    static void RenderObject(Behaviour& self);
    static void RenderImage(Component& self, RenderTexture* source, RenderTexture* destination);

    // Each answers false if the script destroyed the behaviour.
    bool Call(ScriptMethod slot);
    bool CallDisable();
    bool DoAwake();

    void CallAfterStart(ScriptMethod slot);
    bool HasPendingStart() const;
    /// The filters of the camera beside it, if the script is an image filter.
    ImageFilters* FindImageFilters() const;
    void LeaveQueues();

    PPtr<MonoScript> m_Script;
    std::string m_Name;  ///< Used only without a game object.

    MonoClass* m_Class = nullptr;
    std::shared_ptr<const ScriptMethods> m_Methods;
    ScriptKind m_Kind = ScriptKind::kNotInitialized;
    bool m_DidAwake = false;
    bool m_DidStart = false;
    bool m_IsOn = false;  ///< Has been enabled, after its Awake, and not been told otherwise: it will hear OnDisable.
    bool m_IsBeingDestroyed = false;
    bool m_UseGUILayout = true;

    List<Coroutine> m_Coroutines;
    BehaviourListNode m_UpdateNode{this};
    BehaviourListNode m_FixedUpdateNode{this};
    BehaviourListNode m_LateUpdateNode{this};
    RenderObjectCall m_RenderObjectCall{*this, RenderObject};
    BehaviourListNode m_GUINode{this};
    std::unique_ptr<ScriptIDList> m_IDList;
};

}  // namespace vexil
