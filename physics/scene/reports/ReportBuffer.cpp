/*
 * Collects events during simulation and hands them to the user later, when shapes or actors they
 * name may already be gone. The words of the contact streams lie end to end in one array, and the
 * records refer to them by offset. Forgetting marks entries in place and never erases them, so a
 * user callback may trigger it while `deliver` is looping.
 */
#include "physics/scene/reports/ReportBuffer.h"

namespace ph {

void ReportBuffer::addTriggerEvent(PhShape* trigger, PhShape* other, PhTriggerStatus status) {
    triggerEvents.push_back({trigger, other, status});
}

void ReportBuffer::addContactReport(const PhContactPair& pair, PhContactPairFlags events) {
    // The start is taken before the words are appended. An offset stays valid when the array
    // grows, which a span would not.
    contactRecords.push_back({pair, events, streamWords.size(), pair.stream.size()});
    streamWords.insert(streamWords.end(), pair.stream.begin(), pair.stream.end());
}

std::span<uint32_t> ReportBuffer::streamOf(const ContactRecord& record) {
    return std::span(streamWords).subspan(record.streamStart, record.streamSize);
}

void ReportBuffer::deliver(PhUserTriggerReport* triggerReport, PhUserContactReport* contactReport) {
    if (triggerReport != nullptr) {
        for (const TriggerEvent& event : triggerEvents) {
            // Checked just before each call, because an earlier callback may have dropped this
            // event.
            if (event.trigger != nullptr) triggerReport->reportTrigger(*event.trigger, *event.other, event.status);
        }
    }
    triggerEvents.clear();

    if (contactReport != nullptr) {
        for (ContactRecord& record : contactRecords) {
            // The span made here replaces the caller's, which the record copied along with the
            // pair.
            record.pair.stream = streamOf(record);
            contactReport->reportContactPair(record.pair, record.events);
        }
    }
    contactRecords.clear();
    streamWords.clear();
}

void ReportBuffer::forgetShape(const PhShape* shape, const PhActor* actor) {
    for (TriggerEvent& event : triggerEvents) {
        if (event.trigger == shape || event.other == shape) event.trigger = nullptr;
    }
    for (const ContactRecord& record : contactRecords) {
        const auto [actor0, actor1] = record.pair.actors;
        // The actor narrows the search to the records whose streams can name the shape.
        if (actor0 == actor || actor1 == actor) ContactStreamIterator::markShapeDeleted(streamOf(record), shape);
    }
}

void ReportBuffer::forgetActor(const PhActor* actor) {
    for (ContactRecord& record : contactRecords) {
        for (const int side : {0, 1}) {
            if (record.pair.actors[side] == actor) record.pair.actorDeleted[side] = true;
        }
    }
}

}  // namespace ph
