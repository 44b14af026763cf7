/*
 * Records where a moving object has been and draws a strip through those points. A transform
 * message just sets `m_HasMoved`; once a frame `UpdateSceneState` drops old points, adds at most
 * one new one, and shows or hides the trail by their number. It puts itself back in the update
 * list each time, so the trail goes on fading while the object rests.
 */
#include "engine/render/renderers/TrailRenderer.h"

#include "base/memory/FrameVector.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/Transform.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "engine/scene/time/TimeManager.h"

namespace vexil {
namespace {

/// A trail of fewer points is not shown.
constexpr size_t kMinVisiblePoints = 3;
/// Long overdue, so that the first opportunity takes it.
constexpr float kAutodestructDelay = -100;

}  // namespace

template <class Pass>
void TrailRenderer::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Time, "m_Time", kMetaSimple);
    transfer.Transfer(m_StartWidth, "m_StartWidth", kMetaSimple);
    transfer.Transfer(m_EndWidth, "m_EndWidth", kMetaSimple);
    transfer.Transfer(m_Colors, "m_Colors", kMetaSimple);
    transfer.Transfer(m_MinVertexDistance, "m_MinVertexDistance");
    transfer.Transfer(m_Autodestruct, "m_Autodestruct");
}
VEXIL_DEFINE_TRANSFER(TrailRenderer)

void TrailRenderer::InitializeClass() {
    RegisterMessageMethod<TrailRenderer, &TrailRenderer::OnTransformChanged>(messages::kOnTransformChanged);
}

void TrailRenderer::Reset() {
    m_Colors.m_Color.fill(ColorRGBA32::kWhite);
    m_Colors.m_Color.back().a = 0;
    m_Time = 5;
    m_MinVertexDistance = 0.1f;
    m_Points.clear();
    // Lets the first update drop a point even if the object never moves.
    m_HasMoved = true;
}

void TrailRenderer::Deactivate(DeactivateOperation operation) {
    m_Points.clear();
    m_HasMoved = true;
    // Points lost here have not faded, so they must not set off the destruction when the object
    // comes back.
    m_HasBeenLong = false;
    Super::Deactivate(operation);
}

void TrailRenderer::UpdateSceneState() {
    if (ShouldBeInScene()) Super::UpdateSceneState();
    UpdatePoints();
    TransformChanged();
    SetInUpdateList(true);  // The points age in every frame.

    const bool isLong = m_Points.size() >= kMinVisiblePoints;
    // True just once, as the trail gets too short: going from 3 points to 2 destroys the object,
    // while a new trail with 1 or 2 points does not.
    if (std::exchange(m_HasBeenLong, isLong) && !isLong && m_Autodestruct) {
        DestroyObjectDelayed(GetGameObject(), kAutodestructDelay);
    }
    // Stays last, because hiding runs scripts that may destroy this renderer.
    SetVisible(isLong);
}

void TrailRenderer::UpdatePoints() {
    const auto now = static_cast<float>(GetTimeManager().GetTime());
    // With a `m_Time` of 5, a point dropped at 10 is kept up to 15 and goes in the first update
    // after that.
    std::erase_if(m_Points, [&](const Point& point) { return point.time + m_Time < now; });
    if (!std::exchange(m_HasMoved, false)) return;

    const Vector3f position = FindComponent<Transform>()->GetPosition();
    // Measured from the last point, not the last frame, so slow steps add up: at a minimum of 0.1,
    // a first step of 0.08 drops nothing, but a second one makes 0.16 and does.
    if (m_Points.empty() || SqrMagnitude(position - m_Points.back().position) > Sqr(m_MinVertexDistance)) {
        m_Points.push_back({position, now});
    }
}

void TrailRenderer::Render(int, const ChannelAssigns& bindings) {
    if (m_Points.empty()) return;

    // From the head to the tail. The head is where the object is now, not where the last point was dropped.
    FrameVector<Vector3f> positions;
    positions.reserve(m_Points.size());
    for (auto point = m_Points.rbegin(); point != m_Points.rend(); ++point) positions.push_back(point->position);
    // Points A, B, C, oldest first, are thus drawn as the present position, B, A.
    positions.front() = FindComponent<Transform>()->GetPosition();

    // The points are in world space already, hence the identity matrix.
    DrawLineStrip({.startWidth = m_StartWidth, .endWidth = m_EndWidth, .gradient = &m_Colors}, Matrix4x4f::kIdentity,
                  positions, bindings);
}

AABB TrailRenderer::GetWorldAABB() {
    MinMaxBox box;
    // The strip's head is drawn here, which may be some way from the newest point.
    box.Encapsulate(FindComponent<Transform>()->GetPosition());
    for (const Point& point : m_Points) box.Encapsulate(point.position);
    box.Expand(std::max(m_StartWidth, m_EndWidth) / 2 * kLongestMitre);
    return AABB::FromMinMaxBox(box);
}

AABB TrailRenderer::GetLocalAABB() {
    const Transform& transform = *FindComponent<Transform>();
    return GetWorldAABB().InverseTransformByPose(transform.GetRotation(), transform.GetPosition());
}

}  // namespace vexil
