/*
 * Holds the parts of an object that concern its name, its type tree and its script wrapper. The
 * wrapper is held by a pinned handle or, once made weak, by a handle alone with a null wrapper
 * pointer. The handle table has to be set before any wrapper is attached.
 */
#include "engine/object/Object.h"

#include "engine/object/DefineTransfer.h"
#include "engine/object/ScriptWrapperHandles.h"

namespace vexil {
namespace {

ScriptWrapperHandles* gWrapperHandles = nullptr;
bool gDisableImmediateDestruction = false;

}  // namespace

const std::string& Object::GetName() const {
    static const std::string kNoName;
    return kNoName;
}

std::string Object::GetScriptTypeName() const {
    return "VexilEngine." + GetClassName();
}

std::string Object::ToDisplayString(const Object* object) {
    if (!object) return "null";
    return object->GetName() + " (" + object->GetScriptTypeName() + ")";
}

void Object::VirtualTransferTypeTree(TypeTreeTransfer& transfer) {
    TransferObjectTypeTree(*this, transfer);
}

void Object::SetScriptWrapper(ManagedObject* wrapper) {
    if (m_ScriptWrapperHandle != 0) {
        if (m_ScriptWrapper) gWrapperHandles->SetNativePointer(m_ScriptWrapper, nullptr);
        gWrapperHandles->FreeHandle(m_ScriptWrapperHandle);
    }
    m_ScriptWrapper = wrapper;
    m_ScriptWrapperHandle = wrapper ? gWrapperHandles->NewPinnedHandle(wrapper) : 0;
    if (wrapper) gWrapperHandles->SetNativePointer(wrapper, this);
}

void Object::MakeScriptWrapperWeak() {
    if (!m_ScriptWrapper) return;
    // The weak handle is made while the pinned one still exists, since the next call frees that
    // one and zeroes the field.
    const uint32_t weakHandle = gWrapperHandles->NewWeakHandle(m_ScriptWrapper);
    SetScriptWrapper(nullptr);
    m_ScriptWrapperHandle = weakHandle;
}

bool Object::MakeScriptWrapperStrong() {
    if (m_ScriptWrapperHandle == 0) return false;
    // The target is fetched before its weak handle is freed. If the wrapper has been collected,
    // this is null and the object ends up without a handle.
    ManagedObject* survivor = gWrapperHandles->GetTarget(m_ScriptWrapperHandle);
    SetScriptWrapper(survivor);
    return survivor != nullptr;
}

void SetScriptWrapperHandles(ScriptWrapperHandles* handles) {
    gWrapperHandles = handles;
}

void SetDisableImmediateDestruction(bool disable) {
    gDisableImmediateDestruction = disable;
}

bool GetDisableImmediateDestruction() {
    return gDisableImmediateDestruction;
}

}  // namespace vexil
