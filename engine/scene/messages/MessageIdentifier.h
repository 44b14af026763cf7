#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string_view>

#include "engine/object/Object.h"

namespace vexil {

/// What a message carries. The values 1 to 99999 stand for an engine object of that class.
enum class MessageParameter : int32_t {
    kNone = 0,
    kInteger = 100000,
    kBoolean = 100001,
    kFloat = 100002,
    kManagedObject = 100003,  ///< Handed to scripts as it is.
    kCollision = 100004,      ///< A native contact record, converted for scripts.
};

constexpr MessageParameter ObjectParameter(ClassID id) {
    return static_cast<MessageParameter>(id);
}

/// The argument of one message.
struct MessageData {
    static MessageData Integer(int32_t value) { return {MessageParameter::kInteger, {.integer = value}}; }
    static MessageData Boolean(bool value) { return {MessageParameter::kBoolean, {.boolean = value}}; }
    static MessageData Float(float value) { return {MessageParameter::kFloat, {.number = value}}; }
    static MessageData EngineObject(ClassID id, Object* value) { return {ObjectParameter(id), {.object = value}}; }
    static MessageData Managed(ManagedObject* value) { return {MessageParameter::kManagedObject, {.managed = value}}; }
    static MessageData Collision(const void* value) { return {MessageParameter::kCollision, {.record = value}}; }

    MessageParameter type = MessageParameter::kNone;
    union {
        const void* record;
        Object* object;
        ManagedObject* managed;
        int32_t integer;
        float number;
        bool boolean;
    } value{};
};

enum MessageOptions : uint32_t {
    MessageOptionNone = 0,
    MessageOptionSendToScripts = 0x1,
    MessageOptionUseNotificationManager = 0x2,  ///< Goes to observers of an object, not to its components.
    MessageOptionDontSendToDisabled = 0x4,      ///< Disabled scripts do not get it.
};

/// Declares a message for as long as it exists. It must exist before the engine starts, which numbers the messages.
class MessageIdentifier {
public:
    static constexpr int kUnnumbered = -1;

    MessageIdentifier(const char* name, uint32_t options, MessageParameter parameter = MessageParameter::kNone,
                      const char* scriptParameterType = nullptr);
    ~MessageIdentifier();
    MessageIdentifier(const MessageIdentifier&) = delete;
    MessageIdentifier& operator=(const MessageIdentifier&) = delete;

    bool HasOption(MessageOptions option) const { return (options & option) != 0; }

    const char* const name;                 ///< Also the name of the script method that receives it.
    const char* const scriptParameterType;  ///< The managed type that an integer argument becomes; null for none.
    const MessageParameter parameter;
    const uint32_t options;
    mutable int messageID = kUnnumbered;  ///< Its rank by name among the messages, or among the notifications.
};

/// The first definition of each ordinary message, or of each notification. Logs definitions that conflict.
std::map<std::string_view, const MessageIdentifier*> GetMessageIdentifierMap(bool notifications);

/// Numbers the ordinary messages, or the notifications, and returns them by number.
std::vector<const MessageIdentifier*> NumberMessageIdentifiers(bool notifications);

}  // namespace vexil
