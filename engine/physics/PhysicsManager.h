#pragma once

#include <memory>
#include <vector>

#include "base/containers/List.h"
#include "base/math/Vector3.h"
#include "engine/object/ManagerTable.h"

namespace ph {
class PhControllerManager;
class PhPhysicsSDK;
class PhScene;
struct PhBounds3;
}  // namespace ph

namespace vexil {

class BrokenJointMessage;
class CharacterController;
class Collider;
class ContactMessage;
class ControllerHitReport;
class Joint;
class PhysicsCooker;
class Rigidbody;
class TriggerMessage;

struct RaycastHit {
    Vector3f point;
    Vector3f normal;
    float distance = 0;
    Collider* collider = nullptr;  ///< Null for a shape that no collider made.
};

/// Owns the physics scene and steps it with the fixed clock.
///
/// Poses flow both ways. Transforms that scripts or animation moved are copied into the scene before it is stepped or
/// asked; bodies that the step moved are copied back before its messages are sent.
class PhysicsManager final : public GlobalGameManager {
    VEXIL_CLASS(PhysicsManager, GlobalGameManager)
    VEXIL_DECLARE_TRANSFER()
public:
    PhysicsManager();
    ~PhysicsManager() override;

    void CheckConsistency() override;
    /// Starts the physics library the first time, and applies the settings.
    void AwakeAfterLoad(AwakeMode mode) override;

    void ZeroTimeStep() override;
    void BeforeFirstFixedStep() override;
    void FixedStep() override;
    void AfterFixedSteps() override;
    /// Moves the characters.
    void UpdateAfterAnimation() override;
    /// A joint's position of rest is how its bodies stand when it is made, which otherwise waits for the next step.
    /// This does it before another player's state moves them to where they have got to since.
    void MakeNewJoints();
    void BeforeRendererUpdate() override;
    /// Starts the next level with a new scene, so that it plays the same whatever came before it.
    void AfterWorldDestroyed() override;

    /// In m/s². Setting it wakes nobody.
    void SetGravity(const Vector3f& gravity);

    /// Whether colliders of the two layers collide and trigger each other.
    bool GetLayersCollide(int layer0, int layer1) const;
    void SetLayersCollide(int layer0, int layer1, bool collide);

    bool GetRaycastsHitTriggers() const { return m_RaycastsHitTriggers; }
    void SetRaycastsHitTriggers(bool hit);

    /// Keeps fast shapes from passing through meshes, if they have a collision skeleton. Colliders make none.
    void SetContinuousCollision(bool on);

    /// The frame time, averaged over about the last hundred rendered frames.
    float GetSmoothedDeltaTime() const { return m_SmoothedDeltaTime; }

    /// Holds for as long as both colliders exist, active or not.
    void IgnoreCollision(Collider& a, Collider& b, bool ignore);

    // `direction` has length 1 and `distance` may be infinite. A ray does not hit a collider that it starts in. Of a
    // character it meets the actor, which is a fifth smaller and a frame behind. For shots to hit its head, or hit it
    // as it runs, give it a child with a trigger of its shape.
    bool RaycastAny(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layerMask) override;
    bool RaycastSurface(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layerMask,
                        SurfaceHit& hit) override;
    /// Finds the nearest hit.
    bool Raycast(const Vector3f& origin, const Vector3f& direction, float distance, RaycastHit& hit,
                 uint32_t layerMask);

    // For the physics components.

    ph::PhScene& GetScene() const { return *m_Scene; }
    ph::PhControllerManager& GetControllerManager() const { return *m_ControllerManager; }
    ControllerHitReport& GetControllerHitReport() const { return *m_ControllerHitReport; }
    void AddCharacter(ListNode<CharacterController>& node) { m_Characters.push_back(node); }

    void QueueTransformRead(ListNode<Rigidbody>& node) { m_BodiesToRead.push_back(node); }
    void QueueTransformRead(ListNode<Collider>& node) { m_CollidersToRead.push_back(node); }
    void QueueMassUpdate(ListNode<Rigidbody>& node) { m_BodiesToWeigh.push_back(node); }
    void QueueJointRefresh(ListNode<Joint>& node) { m_JointsToRefresh.push_back(node); }
    void QueueTransformWrite(ListNode<Rigidbody>& node) { m_BodiesToWrite.push_back(node); }
    void AddInterpolatedBody(ListNode<Rigidbody>& node) { m_InterpolatedBodies.push_back(node); }
    void AddTravellingBody(ListNode<Rigidbody>& node) { m_TravellingBodies.push_back(node); }

    /// True while transforms change because physics moves them.
    bool IsWritingTransforms() const { return m_IsWritingTransforms; }

    /// Takes over where scripts have put bodies and colliders, and the masses that follow from that.
    void ReadBodies();
    /// For a static collider that got there: sleeping bodies would not notice.
    void WakeBodiesTouching(const ph::PhBounds3& bounds);

private:
    void CreateScene();
    void ApplySettings();
    void Simulate(float seconds);
    void ReadMovedTransforms();
    void RefreshJoints(float stepSeconds);
    void WriteTransforms(float fraction);

    Vector3f m_Gravity{0, -9.81f, 0};
    std::vector<uint32_t> m_LayerCollisionMatrix;  ///< For each layer, the mask of the layers it collides with.
    bool m_RaycastsHitTriggers = true;
    bool m_ContinuousCollision = false;

    ph::PhPhysicsSDK* m_SDK = nullptr;  ///< Null until awake.
    ph::PhScene* m_Scene = nullptr;
    ph::PhControllerManager* m_ControllerManager = nullptr;
    std::unique_ptr<PhysicsCooker> m_Cooker;
    std::unique_ptr<BrokenJointMessage> m_BrokenJointMessage;
    std::unique_ptr<TriggerMessage> m_TriggerMessage;
    std::unique_ptr<ContactMessage> m_ContactMessage;
    std::unique_ptr<ControllerHitReport> m_ControllerHitReport;

    List<Rigidbody> m_BodiesToRead;
    List<Collider> m_CollidersToRead;
    List<Rigidbody> m_BodiesToWeigh;
    List<Rigidbody> m_BodiesToWrite;
    List<Rigidbody> m_InterpolatedBodies;
    List<Rigidbody> m_TravellingBodies;
    List<CharacterController> m_Characters;
    List<Joint> m_JointsToRefresh;
    float m_JointStepSeconds = 0;  ///< The step that the joints have turned their forces into impulses for.
    bool m_IsWritingTransforms = false;
    float m_SmoothedDeltaTime = 0;
};

inline PhysicsManager& GetPhysicsManager() {
    return GetManager<PhysicsManager>(kPhysicsManagerIndex);
}

}  // namespace vexil
