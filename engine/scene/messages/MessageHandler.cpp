/*
 * Routes messages to callbacks chosen by the receiver's class and the message's number. The
 * messages are numbered first, then callbacks are registered per class, and then the support table
 * is built, which passes callbacks down from base classes and works out one bit for each pair of
 * class and message. A callback registered after that is neither inherited nor entered in the
 * table until it is built again.
 */
#include "engine/scene/messages/MessageHandler.h"

#include "base/Log.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

MessageHandler gMessageHandler;

}  // namespace

void MessageForwarder::InheritFrom(const MessageForwarder& base) {
    // Only gaps are filled, so a class's own callbacks win, as do those taken from a nearer base.
    // The catch-all and its check move together, since the check answers for that catch-all.
    for (size_t i = 0; i < handlers.size(); ++i) {
        if (!handlers[i].callback) handlers[i] = base.handlers[i];
    }
    if (!catchAll) {
        catchAll = base.catchAll;
        catchAllCheck = base.catchAllCheck;
    }
}

void MessageHandler::InitializeMessageIdentifiers() {
    *this = {};
    // This must come before any registration, because EditForwarder gives each forwarder as many
    // handler slots as there are messages now.
    m_Messages = NumberMessageIdentifiers(false);
}

MessageForwarder& MessageHandler::EditForwarder(ClassID id) {
    const auto index = static_cast<size_t>(id);
    if (index >= m_Forwarders.size()) {
        // Classes in between get empty forwarders too: with 5 entries, asking for class 8 adds 5
        // to 8. Growing may move the entries, so a reference returned earlier must not be kept
        // across calls.
        m_Forwarders.resize(index + 1, {.handlers = std::vector<MessageForwarder::Handler>(m_Messages.size())});
    }
    return m_Forwarders[index];
}

void MessageHandler::BuildSupportTable() {
    const std::vector<ClassID> classes = Object::FindDerivedClasses(ClassID::kObject, false);
    // Grows the list before the snapshot is taken, so that a base without registrations has an
    // entry there as well. This relies on the last class listed having the highest ID.
    EditForwarder(classes.back());

    // Nearest base first, and from a snapshot, so that the order of the classes cannot matter.
    const std::vector<MessageForwarder> registered = m_Forwarders;
    for (const ClassID id : classes) {
        // The walk stops short of kObject, so callbacks registered for that class itself are not
        // inherited.
        for (ClassID base = Object::GetBaseClassID(id); base != ClassID::kObject; base = Object::GetBaseClassID(base)) {
            EditForwarder(id).InheritFrom(registered[static_cast<size_t>(base)]);
        }
    }

    m_ClassCount = m_Forwarders.size();
    m_SupportTable = DynamicBitSet(m_ClassCount * m_Messages.size());
    for (size_t classIndex = 0; classIndex < m_ClassCount; ++classIndex) {
        for (const MessageIdentifier* message : m_Messages) {
            // The bits of one message lie side by side, one per class: with 100 classes, class 3
            // and message 2 share bit 3 + 2 * 100 = 203.
            m_SupportTable.assign(classIndex + message->messageID * m_ClassCount, Supports(classIndex, *message));
        }
    }
}

bool MessageHandler::Supports(size_t classIndex, const MessageIdentifier& message) const {
    const MessageForwarder& forwarder = m_Forwarders[classIndex];
    const MessageForwarder::Handler& handler = forwarder.handlers[message.messageID];
    // Without a callback of its own or an inherited one, a class receives the message only through
    // a catch-all, and then only if the message is meant for scripts.
    if (!handler.callback) return forwarder.catchAll && message.HasOption(MessageOptionSendToScripts);
    // A callback registered with kNone fits any message. Any other mismatch is logged and clears
    // the bit, so the message is not delivered to that class.
    if (handler.parameter == MessageParameter::kNone || handler.parameter == message.parameter) return true;

    LogError(
        Format("The message: %s in the class with classID: %d uses a parameter type that is different from the "
               "message's parameter type: %d != %d.",
               message.name, static_cast<int>(classIndex), static_cast<int>(handler.parameter),
               static_cast<int>(message.parameter)));
    return false;
}

// Checks nothing itself: call it only for a pair that the support table allows, as otherwise both
// callbacks may be null.
void MessageHandler::HandleMessage(Object& receiver, ClassID id, int messageID, const MessageData& data) const {
    const MessageForwarder& forwarder = m_Forwarders[static_cast<size_t>(id)];
    const MessageCallback own = forwarder.handlers[messageID].callback;
    (own ? own : forwarder.catchAll)(receiver, messageID, data);
}

bool MessageHandler::WillHandleMessage(Object& receiver, ClassID id, const MessageIdentifier& message) const {
    if (!HasMessageCallback(id, message.messageID)) return false;
    const MessageForwarder& forwarder = m_Forwarders[static_cast<size_t>(id)];
    // A specific callback settles the matter for the whole class, while a catch-all has its check
    // decide for this one receiver.
    return forwarder.handlers[message.messageID].callback || forwarder.catchAllCheck(receiver, message.messageID);
}

MessageHandler& GetMessageHandler() {
    return gMessageHandler;
}

void BuildMessageHandlerTables() {
    gMessageHandler.BuildSupportTable();
}

void RegisterMessageCallback(ClassID id, const MessageIdentifier& message, MessageCallback callback,
                             MessageParameter parameter) {
    // A second registration for the same class and message replaces the first. An ID outside the
    // numbered messages makes at() throw.
    gMessageHandler.EditForwarder(id).handlers.at(message.messageID) = {callback, parameter};
}

void RegisterMessageCallbackWithCheck(ClassID id, MessageCallback catchAll, MessageCheck check) {
    MessageForwarder& forwarder = gMessageHandler.EditForwarder(id);
    forwarder.catchAll = catchAll;
    forwarder.catchAllCheck = check;
}

// True means that a callback was called. The catch-all's check is not asked here, so the result
// can be true where WillHandleMessage gives false.
bool SendMessageToObject(Object& receiver, const MessageIdentifier& message, const MessageData& data) {
    const ClassID id = receiver.GetClassID();
    if (!gMessageHandler.HasMessageCallback(id, message.messageID)) return false;
    gMessageHandler.HandleMessage(receiver, id, message.messageID, data);
    return true;
}

}  // namespace vexil
