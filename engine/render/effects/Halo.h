#pragma once

#include <optional>

#include "base/math/Color.h"
#include "engine/render/camera/RenderLayer.h"

namespace vexil {

/// A halo of a fixed colour and size. It is placed when it awakens and does not follow its transform.
class Halo final : public Behaviour {
    VEXIL_CLASS(Halo, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    void Reset() override;
    void AwakeAfterLoad(AwakeMode mode) override;

private:
    void AddToManager() override;
    void RemoveFromManager() override;
    void UpdateHalo();

    ColorRGBA32 m_Color;
    float m_Size = 0;
    std::optional<int> m_Handle;
};

/// Does nothing, as every camera draws halos.
class HaloLayer final : public RenderLayer {
    VEXIL_CLASS(HaloLayer, RenderLayer)

public:
    void Render() override {}
};

}  // namespace vexil
