#pragma once

#include <map>
#include <unordered_map>
#include <vector>

#include "engine/object/ManagerTable.h"

namespace vexil {

class MessageIdentifier;

/// Tells observers about events of objects that do not know them, such as the end of an animated component.
/// Registrations outlive the observed object: the observer removes them.
class NotificationManager final : public GlobalGameManager {
    VEXIL_CLASS(NotificationManager, GlobalGameManager)

public:
    using Callback = void (*)(Object* observed, void* userData);

    NotificationManager();

    /// `userData` identifies the observer.
    void AddObserver(const MessageIdentifier& message, Callback callback, void* userData, const Object* observed);
    /// Removes all of the observer's registrations for the message. False if it had none.
    bool RemoveObserver(const MessageIdentifier& message, const void* userData);
    /// Calls the registrations for `observed` in the order they were added. A callback may add and remove observers.
    void PostNotification(const MessageIdentifier& message, Object* observed);

private:
    struct Registration {
        Callback callback;
        void* userData;
    };
    /// The observed object and the registration's serial number.
    using Key = std::pair<InstanceID, uint64_t>;

    struct Observers {
        std::map<Key, Registration> byObserved;
        std::unordered_multimap<const void*, Key> byUserData;
    };

    std::vector<Observers> m_Observers;  ///< By notification number.
    uint64_t m_NextSerial = 0;
};

/// Null before start-up and during shutdown.
inline NotificationManager* GetNotificationManager() {
    return static_cast<NotificationManager*>(GetManagerFromContext(kNotificationManagerIndex));
}

}  // namespace vexil
