#include "engine/physics/messages/ContactMessage.h"

#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/messages/Messages.h"
#include "physics/api/PhScene.h"
#include "physics/api/actors/PhActor.h"
#include "physics/api/shapes/PhShape.h"

namespace vexil {
namespace {

using enum ph::PhContactPairFlag;

enum ReportGroup : uint16_t { kReportNothing = 0, kReportEnterAndExit = 1, kReportEveryStep = 2 };

const MessageIdentifier& GetMessage(ph::PhContactPairFlags events) {
    if (events.has(kStartTouch)) return messages::kOnCollisionEnter;
    return events.has(kEndTouch) ? messages::kOnCollisionExit : messages::kOnCollisionStay;
}

Vector3f GetVelocity(const ph::PhActor& actor) {
    return actor.isDynamic() ? FromPhysics(actor.getLinearVelocity()) : Vector3f::kZero;
}

void Send(const Collider::Activation& side, const MessageIdentifier& message, const Collision& collision) {
    Collider* collider = side.GetIfCurrent();
    if (!collider) return;
    Component* receiver = collider->GetAttachedRigidbody();
    (receiver ? receiver : collider)->SendMessageToGameObject(message, MessageData::Collision(&collision));
}

}  // namespace

uint16_t ContactMessage::GetReportGroup(uint32_t supportedMessages) {
    if (supportedMessages & SupportsCollisionStay) return kReportEveryStep;
    return supportedMessages & SupportsCollisionEnterExit ? kReportEnterAndExit : kReportNothing;
}

void ContactMessage::RequestReports(ph::PhScene& scene) {
    for (const ReportGroup other : {kReportNothing, kReportEnterAndExit}) {
        scene.setActorGroupPairFlags(kReportEnterAndExit, other, {kStartTouch, kEndTouch});
    }
    for (const ReportGroup other : {kReportNothing, kReportEnterAndExit, kReportEveryStep}) {
        scene.setActorGroupPairFlags(kReportEveryStep, other, {kStartTouch, kTouch, kEndTouch});
    }
}

void ContactMessage::reportContactPair(const ph::PhContactPair& pair, ph::PhContactPairFlags events) {
    const size_t firstPoint = m_Points.size();
    Collider* first = nullptr;
    Collider* second = nullptr;
    for (ph::ContactStreamIterator stream(pair.stream); stream.nextPair();) {
        if (stream.isDeletedShape(0) || stream.isDeletedShape(1)) continue;
        Collider* collider0 = Collider::FromShape(*stream.getShape(0));
        Collider* collider1 = Collider::FromShape(*stream.getShape(1));
        if (!collider0 || !collider1) continue;
        first = collider0;
        second = collider1;
        while (stream.nextPatch()) {
            const Vector3f normal = FromPhysics(stream.getPatchNormal());
            while (stream.nextPoint())
                m_Points.push_back({FromPhysics(stream.getPoint().position), normal, first, second});
        }
    }
    if (!first) return;

    // The bodies still show the velocities from before the step: results are published after the reports.
    const Vector3f relativeVelocity = GetVelocity(*pair.actors[1]) - GetVelocity(*pair.actors[0]);
    m_Events.push_back(
        {first, second, &GetMessage(events), relativeVelocity, firstPoint, m_Points.size() - firstPoint});
}

void ContactMessage::SendMessages() {
    for (const Event& event : m_Events) {
        if (!event.first.GetIfCurrent() || !event.second.GetIfCurrent()) continue;
        const std::span points = std::span(m_Points).subspan(event.firstPoint, event.pointCount);
        Send(event.first, *event.message, {event.second.GetCollider(), event.relativeVelocity, points});

        for (ContactPoint& point : points)
            point = {point.point, -point.normal, point.otherCollider, point.thisCollider};
        Send(event.second, *event.message, {event.first.GetCollider(), -event.relativeVelocity, points});
    }
    m_Events.clear();
    m_Points.clear();
}

}  // namespace vexil
