/*
 * Keeps one entry in the flare manager while the component is added, and rewrites that entry whole
 * from the stored settings and the transform. AddToManager obtains the handle that UpdateFlare and
 * RemoveFromManager then rely on, so it has to run before either of them.
 */
#include "engine/render/effects/LensFlare.h"

#include "engine/object/DefineTransfer.h"
#include "engine/render/effects/Flare.h"
#include "engine/scene/Transform.h"

namespace vexil {

template <class Pass>
void LensFlare::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Flare, "m_Flare", kMetaSimple);
    transfer.Transfer(m_Color, "m_Color", kMetaSimple);
    transfer.Transfer(m_Brightness, "m_Brightness");
    transfer.Transfer(m_IgnoreLayers, "m_IgnoreLayers");
    transfer.Transfer(m_Directional, "m_Directional");
}
VEXIL_DEFINE_TRANSFER(LensFlare)

void LensFlare::Reset() {
    m_Color = {1, 1, 1, 0};
    m_Brightness = 1;
    m_IgnoreLayers = {FlareEntry::kDefaultIgnoreLayers};
    m_Directional = false;
}

void LensFlare::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    if (IsAddedToManager()) UpdateFlare();
}

void LensFlare::AddToManager() {
    m_Handle = GetFlareManager().AddFlare();
    UpdateFlare();
}

void LensFlare::RemoveFromManager() {
    GetFlareManager().DeleteFlare(m_Handle);
}

void LensFlare::UpdateFlare() {
    const Transform& transform = *FindComponent<Transform>();
    // A directional flare hands over the transform's +z direction in place of a point, so the
    // value only makes sense together with the flag passed beside it.
    const Vector3f position = m_Directional ? transform.TransformDirection(Vector3f::kZAxis) : transform.GetPosition();
    GetFlareManager().UpdateFlare(m_Handle, {m_Flare, position, m_Directional, m_Brightness, m_Color,
                                             GetGameObject()->GetLayerMask(), m_IgnoreLayers.m_Bits});
}

}  // namespace vexil
