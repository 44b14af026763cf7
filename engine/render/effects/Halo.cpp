/*
 * Registers a halo with the halo manager and copies its world position, colour, size and layer
 * mask there. The handle exists only between AddToManager and RemoveFromManager, and UpdateHalo
 * must not run without it.
 */
#include "engine/render/effects/Halo.h"

#include "engine/object/DefineTransfer.h"
#include "engine/render/effects/HaloManager.h"
#include "engine/scene/Transform.h"

namespace vexil {

template <class Pass>
void Halo::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Color, "m_Color", kMetaSimple);
    transfer.Transfer(m_Size, "m_Size", kMetaSimple);
}
VEXIL_DEFINE_TRANSFER(Halo)

void Halo::Reset() {
    m_Color = {128, 128, 128, 255};
    m_Size = 5;
}

void Halo::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    // Before registration there is no entry to refresh; AddToManager then sends the first values
    // itself.
    if (m_Handle) UpdateHalo();
}

void Halo::AddToManager() {
    m_Handle = FindHaloManager()->AddHalo();
    UpdateHalo();
}

void Halo::RemoveFromManager() {
    if (HaloManager* halos = FindHaloManager()) halos->DeleteHalo(*m_Handle);
    m_Handle.reset();
}

void Halo::UpdateHalo() {
    FindHaloManager()->UpdateHalo(
        *m_Handle, {FindComponent<Transform>()->GetPosition(), m_Color, m_Size, GetGameObject()->GetLayerMask()});
}

}  // namespace vexil
