/*
 * Collects the message definitions in one process-wide list, which constructors extend and
 * destructors shrink, and turns it into dense numbers. Numbering goes through a map sorted by
 * name, for either ordinary messages or notifications, and building that map reports definitions
 * of one name that disagree. Identifiers stay `kUnnumbered` until then, so those that need a
 * number must already exist.
 */
#include "engine/scene/messages/MessageIdentifier.h"

#include "base/Log.h"

namespace vexil {
namespace {

/// Made on first use, because identifiers are static objects of other source files.
std::vector<const MessageIdentifier*>& GetRegistry() {
    static std::vector<const MessageIdentifier*> registry;
    return registry;
}

std::string_view GetScriptType(const MessageIdentifier& message) {
    // A view cannot be made from a null pointer, so null becomes an empty one; the types are then
    // compared by text, not by address.
    return message.scriptParameterType ? message.scriptParameterType : "";
}

void ReportConflicts(const MessageIdentifier& first, const MessageIdentifier& later) {
    const std::string name = first.name;
    if (first.parameter != later.parameter || GetScriptType(first) != GetScriptType(later)) {
        LogError("There are conflicting definitions of the message: " + name +
                 ". The parameter of one message has to be the same across all definitions of that message.");
    }
    if (first.options != later.options) LogError("There are conflicting options of the message: " + name);
}

}  // namespace

MessageIdentifier::MessageIdentifier(const char* name, uint32_t options, MessageParameter parameter,
                                     const char* scriptParameterType)
    : name(name), scriptParameterType(scriptParameterType), parameter(parameter), options(options) {
    GetRegistry().push_back(this);
}

MessageIdentifier::~MessageIdentifier() {
    std::erase(GetRegistry(), this);
}

std::map<std::string_view, const MessageIdentifier*> GetMessageIdentifierMap(bool notifications) {
    std::map<std::string_view, const MessageIdentifier*> byName;
    for (const MessageIdentifier* message : GetRegistry()) {
        if (message->HasOption(MessageOptionUseNotificationManager) != notifications) continue;
        // `emplace` leaves an existing entry alone, so the earliest constructed definition stands
        // for the name.
        const auto [entry, isNew] = byName.emplace(message->name, message);
        if (!isNew) ReportConflicts(*entry->second, *message);
    }
    return byName;
}

std::vector<const MessageIdentifier*> NumberMessageIdentifiers(bool notifications) {
    const auto byName = GetMessageIdentifierMap(notifications);
    std::vector<const MessageIdentifier*> byNumber;
    for (const auto& [name, message] : byName) {
        message->messageID = static_cast<int>(byNumber.size());
        byNumber.push_back(message);
    }
    // Later definitions of a name are not in the map and take the number of the first here. With
    // "A", "B" and a second "A", the map gives A 0 and B 1, and the second A also gets 0.
    for (const MessageIdentifier* message : GetRegistry()) {
        const auto first = byName.find(message->name);
        if (first != byName.end()) message->messageID = first->second->messageID;
    }
    return byNumber;
}

}  // namespace vexil
