/*
 * Owns the physics SDK and its scene and carries state between them and the engine's transforms.
 * Changes by scripts wait in lists of bodies, colliders and joints, which are emptied before a
 * step, a raycast or anything else that needs the scene up to date. A fixed step then simulates,
 * writes the new poses back to the transforms and only then sends the break, trigger and contact
 * messages. Around the steps, frame callbacks place interpolated bodies between two poses and move
 * the characters. Settings are stored first and handed to the SDK or scene once these exist.
 */
#include "engine/physics/PhysicsManager.h"

#include <algorithm>
#include <utility>

#include "base/Log.h"
#include "engine/object/DefineTransfer.h"
#include "engine/object/SurfaceHit.h"
#include "engine/physics/ErrorStream.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/physics/colliders/PhysicsCooker.h"
#include "engine/physics/messages/BrokenJointMessage.h"
#include "engine/physics/messages/ContactMessage.h"
#include "engine/physics/messages/ControllerHitReport.h"
#include "engine/physics/messages/TriggerMessage.h"
#include "engine/scene/TagManager.h"
#include "engine/scene/time/TimeManager.h"
#include "physics/api/PhMaterial.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "physics/api/shapes/PhShape.h"
#include "physics/controller/PhControllerManager.h"

namespace vexil {
namespace {

constexpr float kDefaultFriction = 0.4f;
constexpr float kContinuousCollisionGap = 0.01f;

ErrorStream gErrorStream;
ph::PhUserAllocatorDefault gControllerManagerAllocator;

// Layer numbers serve as row index and as shift count of a 32-bit mask, so anything outside the
// range must be turned away first.
bool IsLayer(int layer) {
    return layer >= 0 && layer < kLayerCount;
}

/// Keeps scripts from deleting objects that the reports still have to name.
class NoImmediateDestruction {
public:
    NoImmediateDestruction() { SetDisableImmediateDestruction(true); }
    ~NoImmediateDestruction() { SetDisableImmediateDestruction(false); }
};

}  // namespace

// All layers collide until data says otherwise. The scene gets plain pointers to three of these
// receivers, so they are made before it; they also outlast it, as the destructor body releases the
// scene before members are destroyed.
PhysicsManager::PhysicsManager()
    : m_LayerCollisionMatrix(kLayerCount, ph::kAllGroups),
      m_BrokenJointMessage(std::make_unique<BrokenJointMessage>()),
      m_TriggerMessage(std::make_unique<TriggerMessage>()),
      m_ContactMessage(std::make_unique<ContactMessage>()),
      m_ControllerHitReport(std::make_unique<ControllerHitReport>()) {}

// Without an SDK, nothing else was made either. Otherwise the SDK must go last, because the scene
// and the cooker were made from it.
PhysicsManager::~PhysicsManager() {
    if (!m_SDK) return;
    ph::releaseControllerManager(*m_ControllerManager);
    m_SDK->releaseScene(*m_Scene);
    m_Cooker.reset();
    m_SDK->release();
}

template <class TransferFunction>
void PhysicsManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Gravity, "m_Gravity", kMetaSimple);
    transfer.Transfer(m_RaycastsHitTriggers, "m_RaycastsHitTriggers", kMetaSimple);
    transfer.Transfer(m_ContinuousCollision, "m_ContinuousCollision");
    // The flags before this are smaller than the matrix entries that follow, so the stored data is
    // padded here. Moving or dropping this call changes the stored layout.
    transfer.Align();
    transfer.Transfer(m_LayerCollisionMatrix, "m_LayerCollisionMatrix");
}
VEXIL_DEFINE_TRANSFER(PhysicsManager)

void PhysicsManager::CheckConsistency() {
    if (!IsFinite(m_Gravity)) m_Gravity = Vector3f::kZero;
    // A shorter stored matrix gets rows that collide with everything, and a longer one is cut, so
    // later code can index any valid layer.
    m_LayerCollisionMatrix.resize(kLayerCount, ph::kAllGroups);
}

// The SDK, cooker, controller manager and scene are made only the first time. A later load keeps
// them and just hands over the settings again.
void PhysicsManager::AwakeAfterLoad(AwakeMode) {
    if (!m_SDK) {
        m_SDK = ph::PhysicsSDKCreate(ph::kPhSdkVersion, nullptr, &gErrorStream);
        m_Cooker = std::make_unique<PhysicsCooker>(*m_SDK, gErrorStream);
        m_ControllerManager = ph::createControllerManager(&gControllerManagerAllocator);
        CreateScene();
    }
    SetContinuousCollision(m_ContinuousCollision);
    ApplySettings();
}

void PhysicsManager::CreateScene() {
    ph::SceneDescriptor desc;
    // The time manager already cuts time into equal steps, and the main thread has nothing else to do during one.
    desc.timeStepMethod = ph::PhTimeStepMethod::kVariable;
    desc.flags.clear(ph::PhSceneFlag::kSimulationThread);
    // FixedStep relies on this to visit only the actors that have moved.
    desc.flags.set(ph::PhSceneFlag::kActiveTransforms);
    desc.userNotify = m_BrokenJointMessage.get();
    desc.userTriggerReport = m_TriggerMessage.get();
    desc.userContactReport = m_ContactMessage.get();

    m_Scene = m_SDK->createScene(desc);
    m_Scene->getMaterialFromIndex(0)->loadFromDesc(
        {.dynamicFriction = kDefaultFriction, .staticFriction = kDefaultFriction});
    ContactMessage::RequestReports(*m_Scene);
}

// Before the first awakening there is no scene, and the values simply stay stored. Each pair is
// visited once, with layer1 no greater than layer0: for 32 layers that makes 528 calls instead of
// 1024.
void PhysicsManager::ApplySettings() {
    if (!m_Scene) return;
    m_Scene->setGravity(ToPhysics(m_Gravity));
    for (uint16_t layer0 = 0; layer0 < kLayerCount; ++layer0) {
        for (uint16_t layer1 = 0; layer1 <= layer0; ++layer1) {
            m_Scene->setGroupCollisionFlag(layer0, layer1, GetLayersCollide(layer0, layer1));
        }
    }
}

// Replaces the scene by a fresh one, but only if no actor or joint is left, since those would be
// lost with it. The new scene knows neither gravity nor layer flags, so they are applied again;
// continuous collision is set on the SDK and stays.
void PhysicsManager::AfterWorldDestroyed() {
    if (m_Scene->getNbActors() != 0 || m_Scene->getNbJoints() != 0) return;
    m_SDK->releaseScene(*m_Scene);
    CreateScene();
    ApplySettings();
}

void PhysicsManager::SetGravity(const Vector3f& gravity) {
    m_Gravity = gravity;
    CheckConsistency();
    ApplySettings();
}

bool PhysicsManager::GetLayersCollide(int layer0, int layer1) const {
    if (!IsLayer(layer0) || !IsLayer(layer1)) return false;
    // A stored matrix need not be symmetric; either layer may refuse the other.
    return (m_LayerCollisionMatrix[layer0] >> layer1 & m_LayerCollisionMatrix[layer1] >> layer0 & 1) != 0;
}

// Writes both rows, because GetLayersCollide needs both bits. For layers 2 and 5, row 2 changes
// bit 5 and row 5 changes bit 2.
void PhysicsManager::SetLayersCollide(int layer0, int layer1, bool collide) {
    if (!IsLayer(layer0) || !IsLayer(layer1)) return LogError("Layer numbers must be between 0 and 31.");
    for (const auto& [row, column] : {std::pair{layer0, layer1}, {layer1, layer0}}) {
        uint32_t& mask = m_LayerCollisionMatrix[row];
        mask = collide ? mask | 1u << column : mask & ~(1u << column);
    }
    ApplySettings();
}

// May be called before the SDK exists: the value is then only stored, and AwakeAfterLoad passes it
// on.
void PhysicsManager::SetContinuousCollision(bool on) {
    m_ContinuousCollision = on;
    if (!m_SDK) return;
    m_SDK->setParameter(ph::PhParameter::kContinuousCollision, on ? 1 : 0);
    if (on) m_SDK->setParameter(ph::PhParameter::kContinuousCollisionEpsilon, kContinuousCollisionGap);
}

// The raycasts here don't look at this flag themselves, so every existing collider is refreshed to
// take it over.
void PhysicsManager::SetRaycastsHitTriggers(bool hit) {
    m_RaycastsHitTriggers = hit;
    for (Object* collider : FindObjectsOfClass(ClassID::kCollider)) static_cast<Collider*>(collider)->Refresh();
}

void PhysicsManager::IgnoreCollision(Collider& a, Collider& b, bool ignore) {
    if (&a != &b) a.SetIgnored(b, ignore);
    for (CharacterController& character : m_Characters) character.ForgetObstacles();
}

void PhysicsManager::ZeroTimeStep() {
    Simulate(0);
    // Otherwise only a real step frees released objects, and scripts may build for hours while the game is paused.
    m_Scene->flushPending();
}

// Pending changes are read first, or writing the poses back would overwrite what scripts have just
// set.
void PhysicsManager::BeforeFirstFixedStep() {
    ReadMovedTransforms();
    // Scripts go on from where a body is, not from where the last frame showed it between two steps.
    for (Rigidbody& body : m_InterpolatedBodies) body.QueueInterpolation();
    WriteTransforms(1);
}

void PhysicsManager::FixedStep() {
    // This must come before the simulation, which replaces the pose that interpolation starts
    // from.
    for (Rigidbody& body : m_InterpolatedBodies) body.RememberPose();
    Simulate(GetTimeManager().GetFixedDeltaTime());

    for (const ph::PhActiveTransform& moved : m_Scene->getActiveTransforms()) {
        if (Rigidbody* body = Rigidbody::FromActor(*moved.actor)) body->DidSimulate();
    }
    // Messages follow this, so that scripts handling them find the transforms where the step has
    // left the bodies.
    WriteTransforms(1);

    const NoImmediateDestruction guard;
    m_BrokenJointMessage->SendMessages(m_JointStepSeconds);
    m_TriggerMessage->SendMessages();
    m_ContactMessage->SendMessages();
}

// Bodies are read first, since new joints take the bodies' present poses as their position of
// rest. With zero seconds, joints, travelling bodies and characters are left alone: no time passes
// for them to move in, and a break force over no time would give an impulse of zero.
void PhysicsManager::Simulate(float seconds) {
    ReadBodies();
    if (seconds > 0) {
        RefreshJoints(seconds);
        for (Rigidbody& body : m_TravellingBodies) body.Travel(seconds);
        for (CharacterController& character : m_Characters) character.AdvanceActor(seconds);
    }
    m_Scene->simulate(seconds);
    m_Scene->fetchResults(ph::PhSimulationStatus::kAllFinished, true);
}

void PhysicsManager::AfterFixedSteps() {
    ReadMovedTransforms();
    for (Rigidbody& body : m_TravellingBodies) body.QueueGoals();
    for (Rigidbody& body : m_InterpolatedBodies) body.QueueInterpolation();
    const TimeManager& time = GetTimeManager();
    const auto sinceStep = static_cast<float>(time.GetFrameTime() - time.GetFixedTime());
    // The share of a step that has passed since the last one: at frame time 1.03 and fixed time
    // 1.02 with steps of 0.02, it is 0.5. The clamp keeps bodies from being shown beyond their
    // latest pose.
    WriteTransforms(std::clamp(sinceStep / time.GetFixedDeltaTime(), 0.0f, 1.0f));
}

void PhysicsManager::UpdateAfterAnimation() {
    if (m_Characters.empty()) return;
    ReadMovedTransforms();
    // All are marked before the first one follows, so that no Follow call meets a character whose
    // mark is still to be set.
    for (CharacterController& character : m_Characters) character.m_IsDue = true;
    for (CharacterController& character : m_Characters) character.Follow();
    m_ControllerManager->updateControllers();
    m_ControllerHitReport->SendMessages();
}

// Lets joints enter the scene without waiting for a step. It assumes the usual step length, so the
// next fixed step need not adjust them all again.
void PhysicsManager::MakeNewJoints() {
    if (m_JointsToRefresh.empty()) return;
    ReadBodies();
    RefreshJoints(GetTimeManager().GetFixedDeltaTime());
}

void PhysicsManager::BeforeRendererUpdate() {
    constexpr float kNewShare = 0.01f;
    const float delta = GetTimeManager().GetDeltaTime();
    // A zero average takes the first delta whole. After that one long frame counts little: with an
    // average of 0.02, a frame of 0.12 only raises it to 0.021.
    m_SmoothedDeltaTime = m_SmoothedDeltaTime == 0 ? delta : (1 - kNewShare) * m_SmoothedDeltaTime + kNewShare * delta;
}

// Both loops take the front element until the list is empty, so ReadTransform and Refresh must
// each unlink what they are called on, or the loop never ends.
void PhysicsManager::ReadMovedTransforms() {
    while (!m_BodiesToRead.empty()) m_BodiesToRead.front().ReadTransform();
    while (!m_CollidersToRead.empty()) m_CollidersToRead.front().Refresh();
}

void PhysicsManager::ReadBodies() {
    ReadMovedTransforms();
    while (!m_BodiesToWeigh.empty()) m_BodiesToWeigh.front().UpdateMass();
}

// Physics limits joints by impulse, which depends on the step: 100 newtons are 2 newton-seconds
// over 0.02 seconds but 1 over 0.01. When the length changes, all joints with a component are
// therefore queued. They are refreshed only after the iteration, as a refresh may remove or make
// joints.
void PhysicsManager::RefreshJoints(float stepSeconds) {
    if (std::exchange(m_JointStepSeconds, stepSeconds) != stepSeconds) {
        m_Scene->resetJointIterator();
        while (const ph::PhJoint* joint = m_Scene->getNextJoint()) {
            if (Joint* component = Joint::FromPhysicsJoint(*joint)) component->QueueRefresh();
        }
    }
    while (!m_JointsToRefresh.empty()) m_JointsToRefresh.front().Refresh(stepSeconds);
}

// A fraction of 1 writes the pose after the latest step; less lies between the remembered pose and
// that one.
void PhysicsManager::WriteTransforms(float fraction) {
    // The list may grow: a body that is dragged along by its parent asks to be put back.
    m_IsWritingTransforms = true;
    while (!m_BodiesToWrite.empty()) m_BodiesToWrite.front().WriteTransform(fraction);
    m_IsWritingTransforms = false;
}

void PhysicsManager::WakeBodiesTouching(const ph::PhBounds3& bounds) {
    struct Waker : ph::PhUserEntityReport<ph::PhShape*> {
        bool reportBatch(std::span<ph::PhShape* const> shapes) override {
            for (ph::PhShape* shape : shapes) {
                if (Rigidbody* body = Rigidbody::FromActor(shape->getActor())) body->WakeUp();
            }
            // Asks for the next batch, so that large areas are covered completely.
            return true;
        }
    } waker;
    m_Scene->overlapAABBShapes(bounds, {.report = &waker}, {.shapesType = ph::PhShapesType::kDynamic});
}

bool PhysicsManager::RaycastAny(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layerMask) {
    // Put this way, the test also turns away a distance that is not a number. An infinite one
    // passes and is cut to the largest float below.
    if (!(distance > 0)) return false;
    ReadMovedTransforms();
    return m_Scene->raycastAnyShape({ToPhysics(origin), ToPhysics(direction)}, std::min(distance, ph::kMaxFloat),
                                    {.groups = layerMask});
}

bool PhysicsManager::RaycastSurface(const Vector3f& origin, const Vector3f& direction, float distance,
                                    uint32_t layerMask, SurfaceHit& hit) {
    RaycastHit found;
    if (!Raycast(origin, direction, distance, found, layerMask)) return false;
    // A shape may have no collider component, in which case the instance ID is 0.
    hit = {found.point, found.normal, found.collider ? found.collider->GetGameObject()->GetInstanceID() : 0};
    return true;
}

// Moved transforms are read first, so a ray meets objects where scripts have put them since the
// last step. On a miss, hit keeps its former content.
bool PhysicsManager::Raycast(const Vector3f& origin, const Vector3f& direction, float distance, RaycastHit& hit,
                             uint32_t layerMask) {
    if (!(distance > 0)) return false;
    ReadMovedTransforms();
    ph::PhRaycastHit found;
    ph::PhShape* shape = m_Scene->raycastClosestShape({ToPhysics(origin), ToPhysics(direction)}, found,
                                                      std::min(distance, ph::kMaxFloat), {.groups = layerMask});
    if (!shape) return false;
    hit = {FromPhysics(found.point), FromPhysics(found.normal), found.distance, Collider::FromShape(*shape)};
    return true;
}

}  // namespace vexil
