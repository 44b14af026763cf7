/*
 * Writes frame updates, lifecycle calls and messages into one journal that all probes share, in
 * the order in which they happen, and runs the reaction set for an event. The overrides call
 * Record directly, while messages are first turned into text by Describe. The journal outlives the
 * probes, so entries stay until TakeJournal empties it.
 */
#include "tests/support/Probe.h"

#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

std::vector<std::string> gJournal;

std::string Describe(int messageID, const MessageData& data) {
    const std::string name = GetMessageHandler().GetMessageIdentifier(messageID).name;
    if (data.type == MessageParameter::kInteger) return name + " " + std::to_string(data.value.integer);
    if (data.type == MessageParameter::kBoolean) return name + (data.value.boolean ? " true" : " false");
    return name;
}

}  // namespace

template <class TransferFunction>
void Probe::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(target, "target");
}
VEXIL_DEFINE_TRANSFER(Probe)

void Probe::InitializeClass() {
    const MessageCallback record = [](Object& receiver, int messageID, const MessageData& data) {
        static_cast<Probe&>(receiver).Record(Describe(messageID, data));
    };
    RegisterMessageCallback(kClassID, messages::kOnTransformChanged, record);
    // The check has no data to describe, so it looks in `on` for the text of a message with
    // default data.
    RegisterMessageCallbackWithCheck(kClassID, record, [](Object& receiver, int messageID) {
        return static_cast<Probe&>(receiver).on.contains(Describe(messageID, {}));
    });
}

std::vector<std::string> Probe::TakeJournal() {
    return std::exchange(gJournal, {});
}

void Probe::Note(std::string entry) {
    gJournal.push_back(std::move(entry));
}

void Probe::AddToManager() {
    GetBehaviourManager().AddBehaviour(m_UpdateNode, queueKey);
    GetFixedBehaviourManager().AddBehaviour(m_FixedNode, queueKey);
    GetLateBehaviourManager().AddBehaviour(m_LateNode, queueKey);
    Record("Enable");
}

void Probe::RemoveFromManager() {
    for (BehaviourListNode* node : {&m_UpdateNode, &m_FixedNode, &m_LateNode}) node->RemoveFromList();
    Record("Disable");
}

void Probe::Record(const std::string& event) {
    // A probe named "A" writes "A:Update". The entry goes in before the reaction runs, so whatever
    // the reaction causes is listed after it.
    Note(GetName() + ":" + event);
    // A copy, because the reaction may destroy this probe and its own closure with it.
    if (const auto found = on.find(event); found != on.end()) std::function(found->second)();
}

}  // namespace vexil
