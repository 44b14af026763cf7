#pragma once

#include "physics/scene/UserCallbacks.h"

namespace ph {

/// Keeps the trigger events and contact reports of a simulate call until its results are fetched.
class ReportBuffer {
public:
    void addTriggerEvent(PhShape* trigger, PhShape* other, PhTriggerStatus status);

    /// Copies the pair's stream.
    void addContactReport(const PhContactPair& pair, PhContactPairFlags events);

    /// Hands over the trigger events, then the contact reports, and empties the buffer. Either report may be null.
    void deliver(PhUserTriggerReport* triggerReport, PhUserContactReport* contactReport);

    /// Drops the shape's trigger events and flags it as deleted in contact streams. Safe during `deliver`.
    void forgetShape(const PhShape* shape, const PhActor* actor);

    /// Flags the actor as deleted in contact reports. Safe during `deliver`.
    void forgetActor(const PhActor* actor);

private:
    struct TriggerEvent {
        PhShape* trigger;  ///< Null once the event is dropped.
        PhShape* other;
        PhTriggerStatus status;
    };

    struct ContactRecord {
        PhContactPair pair;
        PhContactPairFlags events;
        size_t streamStart;
        size_t streamSize;
    };

    std::span<uint32_t> streamOf(const ContactRecord& record);

    PhArray<TriggerEvent> triggerEvents;
    PhArray<ContactRecord> contactRecords;
    PhArray<uint32_t> streamWords;
};

}  // namespace ph
