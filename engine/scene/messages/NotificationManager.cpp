/*
 * Stores each registration twice: by observed object and serial number, for posting in order, and
 * by user data, for removal. Posting looks up the next key anew after each callback instead of
 * advancing an iterator, so callbacks may change both maps.
 */
#include "engine/scene/messages/NotificationManager.h"

#include "engine/object/PPtr.h"
#include "engine/scene/messages/MessageIdentifier.h"

namespace vexil {

NotificationManager::NotificationManager() : m_Observers(NumberMessageIdentifiers(true).size()) {}

void NotificationManager::AddObserver(const MessageIdentifier& message, Callback callback, void* userData,
                                      const Object* observed) {
    const Key key{PPtr<Object>(observed).GetInstanceID(), m_NextSerial++};
    // An unnumbered message has ID -1, which turns into a huge index, so `at` throws.
    Observers& observers = m_Observers.at(message.messageID);
    observers.byObserved.emplace(key, Registration{callback, userData});
    observers.byUserData.emplace(userData, key);
}

bool NotificationManager::RemoveObserver(const MessageIdentifier& message, const void* userData) {
    Observers& observers = m_Observers.at(message.messageID);
    const auto [first, last] = observers.byUserData.equal_range(userData);
    // Only `byObserved` shrinks here, so the range being walked stays valid.
    for (auto entry = first; entry != last; ++entry) observers.byObserved.erase(entry->second);
    return observers.byUserData.erase(userData) > 0;
}

void NotificationManager::PostNotification(const MessageIdentifier& message, Object* observed) {
    if (message.messageID == MessageIdentifier::kUnnumbered) return;
    const auto& observers = m_Observers[message.messageID].byObserved;
    const InstanceID id = PPtr<Object>(observed).GetInstanceID();
    // Leaves out registrations that callbacks add. If the next serial is 5, a new one for this
    // object gets {id, 5}, which is not below the end.
    const Key end{id, m_NextSerial};

    // A callback may remove registrations, so each one is found afresh.
    auto next = observers.lower_bound({id, 0});
    while (next != observers.end() && next->first < end) {
        // Copied, because the callback may erase the entry that `next` points to.
        const auto [key, registration] = *next;
        registration.callback(observed, registration.userData);
        next = observers.upper_bound(key);
    }
}

}  // namespace vexil
