/*
 * Hands its stored force and torque to the rigid body on the same game object at every fixed
 * update, and does nothing where there is none.
 */
#include "engine/physics/ConstantForce.h"

#include "engine/object/DefineTransfer.h"
#include "engine/physics/Rigidbody.h"

namespace vexil {

template <class TransferFunction>
void ConstantForce::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Force, "m_Force", kMetaSimple);
    transfer.Transfer(m_Torque, "m_Torque", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(ConstantForce)

void ConstantForce::FixedUpdate() {
    if (Rigidbody* body = FindComponent<Rigidbody>()) body->AddForceAndTorque(m_Force, m_Torque);
}

}  // namespace vexil
