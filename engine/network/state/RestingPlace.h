#pragma once

#include <optional>
#include <utility>

#include "base/math/Quaternion.h"
#include "engine/object/PPtr.h"

namespace vexil {

class CharacterController;
class Component;
class Rigidbody;
class Transform;

struct BodyMotion {
    Vector3f position;
    Quaternionf rotation;
    Vector3f velocity;
    Vector3f angularVelocity;
};

/// Null unless physics moves the copy.
Rigidbody* FindSimulatedBody(const Component& observed);

/// If it is far away, takes along all that is below it in the hierarchy, such as the wheels of a car, but for bodies
/// whose own views say where they are.
void PutWithParts(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation);

/// Where the owner of a body or character has it at rest. He does not say so again, so what something else has moved or
/// held up here alone, such as a hero who passes it closer than on his own screen, must find back by itself.
class RestingPlace {
public:
    /// The observed transform or body has just been told its state, which was sent at that time. `told` is that of a
    /// body.
    void Note(Component& observed, double sent, const std::optional<BodyMotion>& told);
    void Forget();
    /// Nobody holds it there any longer.
    void LetGo(Component& observed);
    /// To be called some times a second. What has been elsewhere for a second goes back.
    void BringBack(Component& observed);

    /// What the owner has said of a body that hardly moves; nothing for any other. The server passes on that and not
    /// its own copy, which falls between two states if somebody holds the body up.
    const std::optional<BodyMotion>& GetTold() const { return m_Told; }

    /// How far ahead of its owner the copy of a body was left, as it makes up for that little by little.
    const Vector3f& GetLead() const { return m_Lead; }

private:
    void NoteTransform(const Transform& transform);
    void NoteBody(Rigidbody& body, double sent, const BodyMotion& told);
    /// The speed with which a body falls though its owner holds it up, and puts it back after each step; else 0.
    float GetHeldFall(Rigidbody& body, double sent, const Vector3f& place, const Vector3f& down);
    void BringBodyBack(Rigidbody& body, const Vector3f& position, const Quaternionf& rotation, double now);
    void BringCharacterBack(CharacterController& character, const Vector3f& position, double now);
    /// The position and rotation in the world.
    std::pair<Vector3f, Quaternionf> GetGoal(const Component& observed) const;
    /// What its owner holds up has no weight here, or it would tremble between two states. Null gives that back.
    void HoldUp(Rigidbody* body);

    /// As it is sent: of a transform in its parent's space, of a body in the world's.
    std::optional<BodyMotion> m_Told;
    /// What lies still on a ferry goes on with it until the next state comes.
    PPtr<Transform> m_Carrier;
    BodyMotion m_ToldAboard;  ///< Of a body, in the space of its carrier.
    Vector3f m_Lead = Vector3f::kZero;
    PPtr<Rigidbody> m_HeldUp;
    Vector3f m_LastPlace;   ///< That was told of a body, however fast it is.
    float m_LastFall = -1;  ///< Its speed downwards. At first it counts as rising: nobody held a bomb that is dropped.
    double m_LastSent = 0;
    double m_ToldTime = 0;
    double m_LastTimeThere = 0;
    bool m_IsAsleep = false;  ///< Since it was told. It may be a crate that somebody carries, and must not fall here.
};

}  // namespace vexil
