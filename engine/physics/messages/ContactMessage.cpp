/*
 * Turns the contact reports of a physics step into collision messages for both sides.
 * `RequestReports` first tells the scene which pairs of actor groups report which events. Each
 * report then becomes an event with a range in one common list of points, and `SendMessages`
 * delivers the events in order and empties both lists. Points are stored as the first collider
 * sees them and turned round in place for the second, so the first must be told before that.
 */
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
    // A start wins over the other flags, and whatever is neither start nor end counts as a stay.
    if (events.has(kStartTouch)) return messages::kOnCollisionEnter;
    return events.has(kEndTouch) ? messages::kOnCollisionExit : messages::kOnCollisionStay;
}

Vector3f GetVelocity(const ph::PhActor& actor) {
    return actor.isDynamic() ? FromPhysics(actor.getLinearVelocity()) : Vector3f::kZero;
}

bool IsFree(const ph::PhActor& actor) {
    // A kinematic body is dynamic to the library but does not give way to what it hits, so here it
    // counts as standing still.
    return actor.isDynamic() && !actor.readBodyFlag(ph::PhBodyFlag::kKinematic);
}

/// Where one of the two shapes was hit by the other. A contact is a corner, the foot or the middle of either, and after
/// a fast impact deep in the other, where no mark or splash would be seen.
ph::PhVec3 FindOnSurface(const ph::PhShape& shape, const ph::PhShape& other, const ph::PhVec3& outward,
                         const ph::PhContactPoint& contact) {
    // The separation is negative where the shapes overlap: -0.2 means a depth of 0.2. Without
    // overlap the contact is good as it is.
    const float depth = -contact.separation;
    if (depth <= 0) return contact.position;
    // Starts outside the surface and looks back in. At a depth of 0.2 the ray begins 0.3 out from
    // the contact and reaches 0.4 further than the extents of the other shape. If it misses, the
    // contact itself is used.
    const ph::PhRay inward{contact.position + outward * (1.5f * depth), -outward};
    const float reach = 2 * depth + other.getWorldBounds().extents().length();
    ph::PhRaycastHit hit;
    return shape.raycast(inward, reach, ph::PhRaycastBit::kPoint, hit) ? hit.point : contact.position;
}

void Send(const Collider::Activation& side, const MessageIdentifier& message, const Collision& collision) {
    // Looked up again for each side, because the handlers of the first may have deactivated the
    // second.
    Collider* collider = side.GetIfCurrent();
    if (!collider) return;
    Component* receiver = collider->GetAttachedRigidbody();
    (receiver ? receiver : collider)->SendMessageToGameObject(message, MessageData::Collision(&collision));
}

}  // namespace

uint16_t ContactMessage::GetReportGroup(uint32_t supportedMessages) {
    // Tested first, because the group for stay also reports enter and exit. An object that handles
    // all three loses nothing.
    if (supportedMessages & SupportsCollisionStay) return kReportEveryStep;
    return supportedMessages & SupportsCollisionEnterExit ? kReportEnterAndExit : kReportNothing;
}

void ContactMessage::RequestReports(ph::PhScene& scene) {
    // Pairs with `kReportEveryStep` are left to the next loop, which gives them all three flags.
    // Two groups of `kReportNothing` are not set up at all.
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
        // Actors may have several shapes, yet a report makes one event. It names the colliders of
        // the last usable pair of shapes, while each point keeps its own two.
        first = collider0;
        second = collider1;
        // The points lie on the shape that stands still, rather than on the one that has hit it.
        const int marked = IsFree(stream.getShape(0)->getActor()) ? 1 : 0;
        while (stream.nextPatch()) {
            const ph::PhVec3& normal = stream.getPatchNormal();
            while (stream.nextPoint()) {
                // The normal points from shape 1 toward shape 0. It leads out of shape 1 as it is,
                // and out of shape 0 when negated.
                const ph::PhVec3 point = FindOnSurface(*stream.getShape(marked), *stream.getShape(1 - marked),
                                                       marked == 1 ? normal : -normal, stream.getPoint());
                m_Points.push_back({FromPhysics(point), FromPhysics(normal), first, second});
            }
        }
    }
    // No pair of shapes was usable, so no points were added either.
    if (!first) return;

    // The bodies still show the velocities from before the step: results are published after the reports.
    const Vector3f relativeVelocity = GetVelocity(*pair.actors[1]) - GetVelocity(*pair.actors[0]);
    // The points are noted by index, since the list may move in memory as it grows.
    m_Events.push_back(
        {first, second, &GetMessage(events), relativeVelocity, firstPoint, m_Points.size() - firstPoint});
}

void ContactMessage::SendMessages() {
    for (const Event& event : m_Events) {
        // If either side is gone, neither is told.
        if (!event.first.GetIfCurrent() || !event.second.GetIfCurrent()) continue;
        const std::span points = std::span(m_Points).subspan(event.firstPoint, event.pointCount);
        Send(event.first, *event.message, {event.second.GetCollider(), event.relativeVelocity, points});

        // The new value is complete before it is assigned, so the two colliders change places
        // without a copy being lost.
        for (ContactPoint& point : points)
            point = {point.point, -point.normal, point.otherCollider, point.thisCollider};
        // What approached the first side at (2, 0, 0) is met by the second at (-2, 0, 0).
        Send(event.second, *event.message, {event.first.GetCollider(), -event.relativeVelocity, points});
    }
    // Both lists go together, since the events hold indices into the points.
    m_Events.clear();
    m_Points.clear();
}

}  // namespace vexil
