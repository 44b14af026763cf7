#pragma once

#include "engine/render/effects/FlareManager.h"
#include "engine/scene/Behaviour.h"
#include "engine/transfer/BitField.h"

namespace vexil {

/// A lens flare without a light. It is placed when it awakens and does not follow its transform.
class LensFlare final : public Behaviour {
    VEXIL_CLASS(LensFlare, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    void Reset() override;
    void AwakeAfterLoad(AwakeMode mode) override;
    /// Takes effect with the next awakening.
    void SetFlare(PPtr<Flare> flare) { m_Flare = flare; }

private:
    void AddToManager() override;
    void RemoveFromManager() override;
    void UpdateFlare();

    PPtr<Flare> m_Flare;
    ColorRGBAf m_Color;
    float m_Brightness = 0;
    BitField m_IgnoreLayers;
    bool m_Directional = false;  ///< Infinitely far away, against the transform's +z axis.
    size_t m_Handle = 0;         ///< Valid while it is added to the manager.
};

}  // namespace vexil
