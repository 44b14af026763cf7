/*
 * Queues messages for scripts and later delivers them in the order they were added. Add stores a
 * message under a mutex, and DeliverAll takes the same mutex and empties the queue from the front.
 * For each message, Deliver finds the target by name, converts the argument to a managed value and
 * sends it; a message that fails is reported on the console and not tried again.
 */
#include "engine/scripting/messages/ScriptMessageQueue.h"

#include "base/Log.h"
#include "engine/scene/Transform.h"
#include "engine/scripting/messages/ScriptMessages.h"
#include "engine/scripting/runtime/ManagedArray.h"
#include "engine/scripting/runtime/ManagedString.h"

namespace vexil {
namespace {

// Numbers are boxed, text becomes a managed string, and a list becomes an object array built by
// recursion. An argument of any other kind gives null.
MonoObject* ArgumentToManaged(const ScriptMessageArgument& argument, int depth) {
    // Deliver starts at depth 1, so a list of integers sits at depth 1 and its integers at depth
    // 2. Anything nested deeper than kMaxDepth becomes null, while the array around it keeps its
    // length.
    if (depth > ScriptMessageQueue::kMaxDepth) return nullptr;
    if (const auto* integer = std::get_if<int32_t>(&argument)) return Box(mono_get_int32_class(), *integer);
    if (const auto* number = std::get_if<float>(&argument)) return Box(mono_get_single_class(), *number);
    if (const auto* text = std::get_if<std::string>(&argument)) {
        return reinterpret_cast<MonoObject*>(MonoStringNew(*text));
    }

    const auto* elements = std::get_if<std::vector<ScriptMessageArgument>>(&argument);
    if (!elements) return nullptr;
    MonoArray* array = AllocateArray(mono_get_object_class(), elements->size());
    for (size_t i = 0; i < elements->size(); ++i) {
        MonoObject* element = ArgumentToManaged((*elements)[i], depth + 1);
        StoreReference(GetArrayElements<MonoObject*>(array)[i], element);
    }
    return reinterpret_cast<MonoObject*>(array);
}

// The argument is converted only once the target is found, so a message to a missing object
// allocates no managed memory.
void Deliver(const ScriptMessage& message) {
    const char* objectName = message.objectName.c_str();
    const Transform* target = GameObject::Find(objectName);
    if (!target) {
        PrintConsole("SendMessage: object %s not found!\n", objectName);
    } else if (!SendMessageToScripts(*target->GetGameObject(), message.methodName,
                                     ArgumentToManaged(message.argument, 1))) {
        PrintConsole("SendMessage: object %s does not have receiver for function %s!\n", objectName,
                     message.methodName.c_str());
    }
}

}  // namespace

ScriptMessageQueue& ScriptMessageQueue::Get() {
    // Built on the first call; C++ guarantees that this happens once, even if several threads
    // arrive together.
    static ScriptMessageQueue queue;
    return queue;
}

void ScriptMessageQueue::Add(ScriptMessage message) {
    const std::lock_guard lock(m_Mutex);
    m_Messages.push_back(std::move(message));
}

void ScriptMessageQueue::DeliverAll() {
    const std::lock_guard lock(m_Mutex);
    // The message is removed only after its delivery, because Deliver works on a reference to the
    // front element. The lock is held throughout, so an Add from another thread waits until the
    // queue is empty.
    for (; !m_Messages.empty(); m_Messages.pop_front()) Deliver(m_Messages.front());
}

}  // namespace vexil
