#include "engine/scripting/behaviour/MonoBehaviour.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "engine/gui/GUIManager.h"
#include "engine/object/DefineTransfer.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/DelayedCallManager.h"
#include "engine/scripting/behaviour/Coroutine.h"
#include "engine/scripting/behaviour/DirectCalls.h"
#include "engine/scripting/messages/ScriptMessages.h"
#include "engine/scripting/modules/ScriptGUI.h"
#include "engine/scripting/objects/ScriptWrapper.h"
#include "engine/scripting/runtime/DestructionHold.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ScriptReading.h"
#include "engine/scripting/scripts/ScriptFields.h"

namespace vexil {
namespace {

// Before the physics too, or a new object would meet others before its Start has set it up.
constexpr uint32_t kInAnyPass = kCallBeforePhysics | kCallInFixedStep | kCallAfterUpdate | kCallAtFrameStart;
// So far overdue that every Awake comes before every Start, and both before all ordinary calls.
constexpr float kAwakeDelay = -1000;
constexpr float kStartDelay = -10;

/// Tells after a script call whether the behaviour is still there. The instance outlives it and knows.
class LifeWatch {
public:
    explicit LifeWatch(const MonoBehaviour& behaviour) : m_Instance(behaviour.GetInstance()) {}
    bool IsAlive() const { return !m_Instance || GetCachedNativePointer(m_Instance); }

private:
    MonoObject* m_Instance;
};

void CallStart(Object* behaviour, void*) {
    static_cast<MonoBehaviour*>(behaviour)->CallStartIfNeeded();
}

/// Why a script cannot have instances.
std::string DescribeUnusable(const MonoScript* script) {
    if (!script) return "The referenced script on this Behaviour is missing!";
    const std::string className = script->GetScriptClassName();
    switch (script->GetKind()) {
        case ScriptKind::kClassNotFound:
            return Format("The class defined in script file named '%s' does not match the file name!",
                          script->GetName().c_str());
        case ScriptKind::kAbstract:
            return Format("The class in script file named '%s' is abstract. Change script to be not abstract!",
                          className.c_str());
        case ScriptKind::kNotInitialized:
            return Format("The class in script file named '%s' is not yet initialized!", className.c_str());
        default: return "The class defined in the script is not derived from MonoBehaviour or ScriptableObject!";
    }
}

}  // namespace

template <class TransferFunction>
void MonoBehaviour::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    PPtr<MonoScript> script = m_Script;
    transfer.Transfer(script, "m_Script", kMetaKeepOnRemap | kMetaNotOverridable);
    transfer.Transfer(m_Name, "m_Name", kMetaHidden);

    // The constructors of the script and of its fields' classes run while it is half read.
    const DestructionHold hold;
    const ScriptReading reading(ScriptReading::IsUnderWay() || transfer.HasFlag(kTransferSerializedFile));
    if (transfer.ChangesData()) SetScript(script);
    if (MonoObject* instance = GetInstance()) TransferScriptInstance(transfer, instance, m_Class);
}
VEXIL_DEFINE_TRANSFER(MonoBehaviour)

void MonoBehaviour::InitializeClass() {
    InitGUIManager(GetGUIScriptHost());
    RegisterMessageCallbackWithCheck(kClassID, ForwardMessage, [](Object& receiver, int messageID) {
        const ScriptMethods* methods = static_cast<MonoBehaviour&>(receiver).GetMethods();
        return methods && methods->GetForMessage(messageID);
    });
}

void MonoBehaviour::CleanupClass() {
    CleanupGUIManager();
}

MonoBehaviour::MonoBehaviour() = default;

MonoBehaviour::~MonoBehaviour() {
    ReleaseScriptInstance();
}

const std::string& MonoBehaviour::GetName() const {
    return GetGameObject() ? Super::GetName() : m_Name;
}

void MonoBehaviour::SetName(std::string_view name) {
    if (GetGameObject()) {
        Super::SetName(name);
    } else {
        m_Name = name;
    }
}

std::string MonoBehaviour::GetScriptTypeName() const {
    const MonoScript* script = GetScript();
    return script ? script->GetScriptFullClassName() : "";
}

void MonoBehaviour::SetScript(PPtr<MonoScript> script, MonoObject* existing) {
    if (script == m_Script) {
        if (script.GetInstanceID() == 0) LogWarning(DescribeUnusable(nullptr), GetInstanceID());
        return;
    }
    m_Script = script;

    const LifeWatch watch(*this);
    const bool wasAdded = IsAddedToManager();
    if (wasAdded) RemoveFromManager();
    if (!watch.IsAlive()) return;

    const InstanceID id = GetInstanceID();
    CreateScriptInstance(existing);
    if (wasAdded && FindLoadedObject(id) && IsAddedToManager()) AddToManager();
}

void MonoBehaviour::CreateScriptInstance(MonoObject* existing) {
    ReleaseScriptInstance();

    // This may be the loading thread.
    const auto* script = ObjectCast<MonoScript>(ResolveInstanceID(m_Script.GetInstanceID()));
    if (!script || !script->GetMethods()) {
        LogWarning(DescribeUnusable(script), GetInstanceID());
        return;
    }
    m_Class = script->GetClass();
    m_Kind = script->GetKind();
    m_Methods = script->GetMethods();

    MonoObject* instance = BindScriptWrapper(existing ? existing : AllocateObject(m_Class), *this);
    if (!existing) CallDefaultConstructor(instance, GetInstanceID());
}

void MonoBehaviour::ReleaseScriptInstance() {
    Coroutine::StopAll(*this);
    DisownScriptWrapper(*this);
    m_IDList = nullptr;
    m_Class = nullptr;
    m_Methods = nullptr;
    m_Kind = ScriptKind::kNotInitialized;
}

MonoMethod* MonoBehaviour::FindMethodByName(std::string_view name) const {
    return GetInstance() ? m_Methods->FindMethodByName(name) : nullptr;
}

ScriptIDList& MonoBehaviour::GetIDList() {
    if (!m_IDList) m_IDList = std::make_unique<ScriptIDList>();
    return *m_IDList;
}

void MonoBehaviour::AwakeAfterLoad(AwakeMode mode) {
    if (GameObject* gameObject = GetGameObject()) gameObject->RefreshSupportedMessages();

    const LifeWatch watch(*this);
    Super::AwakeAfterLoad(mode);
    if (!watch.IsAlive() || !GetInstance()) return;

    if (!m_DidAwake && IsActive()) {
        if (mode == AwakeMode::kCreated || mode == AwakeMode::kActivated) {
            DoAwake();
        } else {
            const auto awake = [](Object* behaviour, void*) { static_cast<MonoBehaviour*>(behaviour)->DoAwake(); };
            GetDelayedCallManager().ScheduleCall(awake, this, kAwakeDelay, nullptr, 0, nullptr,
                                                 kInAnyPass | kCallAfterLevelLoad);
        }
    } else if (!m_DidAwake && IsScriptableObjectKind(m_Kind)) {
        m_DidAwake = true;
        if (Call(ScriptMethod::kOnEnable)) Call(ScriptMethod::kAwake);
    }

    if (!watch.IsAlive() || IsLoadedFromFile(mode)) return;
    if (m_Kind != ScriptKind::kBehaviour || GetGameObject()) Call(ScriptMethod::kOnValidate);
}

uint32_t MonoBehaviour::GetSupportedMessagesMask() {
    const ScriptMethods* methods = GetMethods();
    if (!methods) return 0;

    const auto bit = [methods](const MessageIdentifier& message, SupportedMessages value) -> uint32_t {
        return methods->GetForMessage(message.messageID) ? uint32_t{value} : 0;
    };
    return bit(messages::kOnCollisionEnter, SupportsCollisionEnterExit) |
           bit(messages::kOnCollisionExit, SupportsCollisionEnterExit) |
           bit(messages::kOnCollisionStay, SupportsCollisionStay) |
           bit(messages::kOnWillRenderObject, SupportsWillRenderObject);
}

void MonoBehaviour::Deactivate(DeactivateOperation operation) {
    if (operation != DeactivateOperation::kLevelLoad) Coroutine::StopAll(*this);
    Super::Deactivate(operation);
}

void MonoBehaviour::WillDestroyComponent() {
    if (std::exchange(m_IsBeingDestroyed, true)) {
        LogError("DestroyImmediate should not be called on the same game object when destroying a MonoBehaviour");
        return;
    }
    if (m_DidAwake && PrepareScriptableObjectUnload()) Call(ScriptMethod::kOnDestroy);
}

bool MonoBehaviour::PrepareScriptableObjectUnload() {
    return !IsScriptableObjectKind(m_Kind) || CallDisable();
}

void MonoBehaviour::AddToManager() {
    if (m_IsBeingDestroyed) return;
    if (HasPendingStart()) {
        GetDelayedCallManager().ScheduleCall(CallStart, this, kStartDelay, nullptr, 0, nullptr, kInAnyPass);
    }
    if (FindMethod(ScriptMethod::kUpdate)) GetBehaviourManager().AddBehaviour(m_UpdateNode);
    if (FindMethod(ScriptMethod::kFixedUpdate)) GetFixedBehaviourManager().AddBehaviour(m_FixedUpdateNode);
    if (FindMethod(ScriptMethod::kLateUpdate)) GetLateBehaviourManager().AddBehaviour(m_LateUpdateNode);
    if (FindMethod(ScriptMethod::kOnRenderObject)) GetRenderManager().AddRenderObjectCall(m_RenderObjectCall);

    // Awake and OnEnable may take the behaviour out of all these again, or add the camera that it filters for.
    if (FindMethod(ScriptMethod::kOnEnable) && (!DoAwake() || !IsAddedToManager())) return;
    if (m_DidAwake && !std::exchange(m_IsOn, true)) {
        if (!Call(ScriptMethod::kOnEnable) || !IsAddedToManager()) return;
    }
    if (ImageFilters* filters = FindImageFilters()) {
        filters->RemoveFilter({this, RenderImage});  // An OnEnable that switched it off and on has added it.
        filters->AddFilter({this, RenderImage});
    }
    if (FindMethod(ScriptMethod::kOnGUI)) GetGUIManager().AddGUIScript(m_GUINode);
}

ImageFilters* MonoBehaviour::FindImageFilters() const {
    Camera* camera = FindMethod(ScriptMethod::kOnRenderImage) ? FindComponent<Camera>() : nullptr;
    return camera ? &camera->GetImageFilters() : nullptr;
}

void MonoBehaviour::RemoveFromManager() {
    if (ImageFilters* filters = FindImageFilters()) filters->RemoveFilter({this, RenderImage});
    LeaveQueues();
    if (HasPendingStart()) GetDelayedCallManager().CancelCalls(this, CallStart);
    if (std::exchange(m_IsOn, false)) CallDisable();
}

void MonoBehaviour::LeaveQueues() {
    m_UpdateNode.RemoveFromList();
    m_FixedUpdateNode.RemoveFromList();
    m_LateUpdateNode.RemoveFromList();
    m_RenderObjectCall.link.RemoveFromList();
    m_GUINode.RemoveFromList();
}

bool MonoBehaviour::HasPendingStart() const {
    return !m_DidStart && (FindMethod(ScriptMethod::kStart) || FindMethod(ScriptMethod::kMain));
}

bool MonoBehaviour::DoAwake() {
    if (m_DidAwake || !GetInstance() || !IsActive()) return true;
    m_DidAwake = true;
    if (!Call(ScriptMethod::kAwake)) return false;
    if (!FindMethod(ScriptMethod::kOnEnable)) m_IsOn = IsAddedToManager();
    return true;
}

bool MonoBehaviour::CallStartIfNeeded() {
    if (m_DidStart || !GetInstance()) return true;
    m_DidStart = true;

    const LifeWatch watch(*this);
    for (const ScriptMethod slot : {ScriptMethod::kMain, ScriptMethod::kStart}) {
        if (MonoMethod* method = FindMethod(slot)) CallMethod(method);
        if (!watch.IsAlive()) return false;
    }
    return true;
}

void MonoBehaviour::CallAfterStart(ScriptMethod slot) {
    if (!(m_DidStart || CallStartIfNeeded()) || !IsAddedToManager()) return;
    if (slot == ScriptMethod::kOnRenderObject) {
        InvokeMethod(FindMethod(slot), GetInstance(), {}, GetInstanceID());
    } else {
        InvokeUpdateMethod(slot, FindMethod(slot), GetInstance(), GetInstanceID());
    }
}

void MonoBehaviour::RenderObject(Behaviour& self) {
    static_cast<MonoBehaviour&>(self).CallAfterStart(ScriptMethod::kOnRenderObject);
}

void MonoBehaviour::RenderImage(Component& self, RenderTexture* source, RenderTexture* destination) {
    auto& script = static_cast<MonoBehaviour&>(self);
    if (!script.CallStartIfNeeded()) return;
    InvokeMethod(script.FindMethod(ScriptMethod::kOnRenderImage), script.GetInstance(),
                 {GetOrCreateScriptWrapper(source), GetOrCreateScriptWrapper(destination)}, script.GetInstanceID());
}

bool MonoBehaviour::Call(ScriptMethod slot) {
    const LifeWatch watch(*this);
    InvokeMethod(FindMethod(slot), GetInstance(), {}, GetInstanceID());
    return watch.IsAlive();
}

bool MonoBehaviour::CallDisable() {
    return Call(ScriptMethod::kOnDisable) && Call(ScriptMethod::kOnDisableInternal);
}

Coroutine* MonoBehaviour::CallMethod(MonoMethod* method, std::initializer_list<void*> arguments) {
    const LifeWatch watch(*this);
    MonoObject* result = InvokeMethod(method, GetInstance(), arguments, GetInstanceID());
    return watch.IsAlive() ? Coroutine::StartIfReturnedBy(method, *this, result) : nullptr;
}

Coroutine* MonoBehaviour::InvokeMethodWithArgument(MonoMethod* method, MonoObject* argument) {
    const LifeWatch watch(*this);
    method = ChooseOverload(method, argument ? 1 : 0);
    MonoObject* result = CallScriptMethod(method, GetInstance(), argument, GetInstanceID());
    return watch.IsAlive() ? Coroutine::StartIfReturnedBy(method, *this, result) : nullptr;
}

void MonoBehaviour::ForwardMessage(Object& receiver, int messageID, const MessageData& data) {
    auto& behaviour = static_cast<MonoBehaviour&>(receiver);
    const ScriptMethods* methods = behaviour.GetMethods();
    MonoMethod* method = methods ? methods->GetForMessage(messageID) : nullptr;
    // A pause may come before the first frame, which awakens the scripts of the first level.
    if (!method || !behaviour.DoAwake()) return;

    const MessageIdentifier& message = GetMessageHandler().GetMessageIdentifier(messageID);
    if (behaviour.GetEnabled() || !message.HasOption(MessageOptionDontSendToDisabled)) {
        DeliverEngineMessage(behaviour, method, data);
    }
}

}  // namespace vexil
