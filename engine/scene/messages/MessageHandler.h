#pragma once

#include <type_traits>
#include <vector>

#include "base/containers/DynamicBitSet.h"
#include "engine/scene/messages/MessageIdentifier.h"

namespace vexil {

using MessageCallback = void (*)(Object& receiver, int messageID, const MessageData& data);
/// Whether a receiver would act on a message given to its catch-all handler.
using MessageCheck = bool (*)(Object& receiver, int messageID);

/// The handlers of one class.
struct MessageForwarder {
    struct Handler {
        MessageCallback callback = nullptr;
        MessageParameter parameter = MessageParameter::kNone;  ///< What the callback expects; `kNone` states nothing.
    };

    /// Takes over whatever `base` handles and this class does not.
    void InheritFrom(const MessageForwarder& base);

    std::vector<Handler> handlers;       ///< By message ID.
    MessageCallback catchAll = nullptr;  ///< Gets the messages for scripts that have no handler.
    MessageCheck catchAllCheck = nullptr;
};

/// The table that says which class handles which message, and how.
///
/// At start-up the messages are numbered, then each class registers its handlers in `InitializeClass`, then the table
/// is built. Until then no class handles anything.
class MessageHandler {
public:
    /// Numbers the messages and forgets all handlers.
    void InitializeMessageIdentifiers();
    /// The registrations of a class, which take effect when the table is built.
    MessageForwarder& EditForwarder(ClassID id);
    /// Lets classes inherit the handlers of their bases, and fills the table.
    void BuildSupportTable();

    bool HasMessageCallback(ClassID id, int messageID) const {
        const auto column = static_cast<uint32_t>(id);
        const auto row = static_cast<uint32_t>(messageID);
        return column < m_ClassCount && row < m_Messages.size() && m_SupportTable.test(column + row * m_ClassCount);
    }

    /// Requires `HasMessageCallback`.
    void HandleMessage(Object& receiver, ClassID id, int messageID, const MessageData& data) const;
    /// Whether the receiver would really act: a script does so only if it has the method.
    bool WillHandleMessage(Object& receiver, ClassID id, const MessageIdentifier& message) const;

    int GetMessageCount() const { return static_cast<int>(m_Messages.size()); }
    const MessageIdentifier& GetMessageIdentifier(int messageID) const { return *m_Messages[messageID]; }

private:
    bool Supports(size_t classIndex, const MessageIdentifier& message) const;

    std::vector<const MessageIdentifier*> m_Messages;  ///< By message ID.
    std::vector<MessageForwarder> m_Forwarders;        ///< By class ID.
    DynamicBitSet m_SupportTable;                      ///< Bit (class ID + message ID * class count).
    size_t m_ClassCount = 0;
};

MessageHandler& GetMessageHandler();

/// Completes the registrations of all classes. Called once, after their `InitializeClass`.
void BuildMessageHandlerTables();

void RegisterMessageCallback(ClassID id, const MessageIdentifier& message, MessageCallback callback,
                             MessageParameter parameter = MessageParameter::kNone);
void RegisterMessageCallbackWithCheck(ClassID id, MessageCallback catchAll, MessageCheck check);

/// Makes a member function of `T` the handler of a message. It takes nothing, the integer or the `MessageData`:
///
///     RegisterMessageMethod<Light, &Light::OnTransformChanged>(messages::kOnTransformChanged);
template <class T, auto Method>
void RegisterMessageMethod(const MessageIdentifier& message) {
    constexpr bool kTakesInteger = std::is_invocable_v<decltype(Method), T&, int32_t>;
    const MessageCallback callback = [](Object& receiver, int, [[maybe_unused]] const MessageData& data) {
        T& self = static_cast<T&>(receiver);
        if constexpr (kTakesInteger) {
            (self.*Method)(data.value.integer);
        } else if constexpr (std::is_invocable_v<decltype(Method), T&>) {
            (self.*Method)();
        } else {
            (self.*Method)(data);
        }
    };
    RegisterMessageCallback(T::kClassID, message, callback,
                            kTakesInteger ? MessageParameter::kInteger : MessageParameter::kNone);
}

/// Delivers a message to one object. False if its class does not handle it.
bool SendMessageToObject(Object& receiver, const MessageIdentifier& message, const MessageData& data = {});

}  // namespace vexil
