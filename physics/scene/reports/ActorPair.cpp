/*
 * Turns what the shape pairs of two actors do in a substep into one set of touch events and one
 * contact report. The shape pairs count their touches and write into the shared report;
 * `takeTouchEvents` then derives the events from the count, the stamps and the threshold marks. A
 * stamp matters only while it equals the scene's step stamp, so old ones expire without being
 * reset.
 */
#include "physics/scene/reports/ActorPair.h"

#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

void drawContact(DebugGeometryBuffer& buffer, const PhContactPoint& point, const PhVec3& normal) {
    using enum PhParameter;
    constexpr uint32_t kRed = 0xFF0000;
    constexpr uint32_t kBlue = 0x0000FF;
    constexpr uint32_t kYellow = 0xFFFF00;
    const float scale = sdkParameters[kVisualizationScale];
    const auto drawNormal = [&](float length, uint32_t color) {
        // A length of 0 draws nothing, so a contact with zero separation leaves no error line.
        if (length != 0) buffer.addLine(point.position, point.position + normal * (length * scale), color);
    };

    // One line at most is drawn along the normal: force wins over normal, and the error is the
    // fallback when both are off.
    if (sdkParameters.isOn(kVisualizeContactForce)) {
        drawNormal(sdkParameters[kVisualizeContactForce], kRed);
    } else if (sdkParameters.isOn(kVisualizeContactNormal)) {
        drawNormal(sdkParameters[kVisualizeContactNormal], kBlue);
    } else {
        drawNormal(std::fabs(sdkParameters[kVisualizeContactError] * point.separation), kYellow);
    }

    if (!sdkParameters.isOn(kVisualizeContactPoint)) return;
    constexpr float kCrossSize = 0.1f;
    for (const PhVec3& axis : {kAxisX, kAxisY, kAxisZ}) {
        const PhVec3 arm = axis * (scale * sdkParameters[kVisualizeContactPoint] * kCrossSize);
        buffer.addLine(point.position - arm, point.position + arm, kBlue);
    }
}

}  // namespace

int32_t ActorPair::currentStamp() const {
    return actors[0]->getScene().getStepStamp();
}

PhContactPairFlags ActorPair::notifyFlags() const {
    const auto [a, b] = actors;
    const PairFilter& filter = a->getScene().getPairFilter();
    return a->getContactReportFlags() | b->getContactReportFlags() |
           filter.getActorGroupPairFlags(a->getGroup(), b->getGroup()) | filter.getPairFlags(*a, *b);
}

void ActorPair::countTouch(bool began) {
    // Only the steps from 0 to 1 and from 1 to 0 set a stamp. With two shape pairs touching, the
    // first to part lowers the count to 1 and stamps nothing; the second ends the actors' touch.
    if (began && touchCount++ == 0) startTouchStamp = currentStamp();
    if (!began && --touchCount == 0) endTouchStamp = currentStamp();
}

ActorPairReport& ActorPair::getReport() {
    // The first call in a substep finds an older stamp and clears the report; later calls in that
    // substep add to the same one.
    if (std::exchange(reportStamp, currentStamp()) != currentStamp()) {
        report.contacts.reset();
        report.normalForceSum = report.frictionForceSum = {};
    }
    return report;
}

PhContactPairFlags ActorPair::takeTouchEvents() {
    using enum PhContactPairFlag;
    // Both marks shift by one substep here, so a second call in the same substep would take this
    // substep's mark for the previous one's.
    const bool above = std::exchange(aboveThreshold, false);
    const bool wasAbove = std::exchange(wasAboveThreshold, above);
    const bool started = startTouchStamp == currentStamp();
    const bool ended = endTouchStamp == currentStamp();

    PhContactPairFlags events;
    if (!isTouching()) {
        events.set(kEndTouch, ended);
        events.set(kEndTouchAboveThreshold, ended && wasAbove);
    } else if (started && !ended) {
        events.set(kStartTouch);
        events.set(kStartTouchAboveThreshold, above);
    } else {
        // A touch that ended and began again within one substep never stopped, as far as the user can tell.
        events.set(kTouch);
        events.set(kStartTouchAboveThreshold, above && !wasAbove);
        events.set(kTouchAboveThreshold, above && wasAbove);
        events.set(kEndTouchAboveThreshold, !above && wasAbove);
    }
    return events;
}

void ActorPair::visualize(DebugGeometryBuffer& buffer, uint32_t drawingId) {
    // The id is stored only while the pair touches. The loop below reads `report` directly because
    // `getReport` would clear it once the step stamp has moved on.
    if (!isTouching() || std::exchange(lastDrawingId, drawingId) == drawingId) return;
    for (ContactStreamIterator contacts(report.contacts.getStream()); contacts.nextPair();) {
        while (contacts.nextPatch()) {
            while (contacts.nextPoint()) drawContact(buffer, contacts.getPoint(), contacts.getPatchNormal());
        }
    }
}

}  // namespace ph
