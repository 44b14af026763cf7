#pragma once

#include "engine/scene/Behaviour.h"

namespace vexil {

/// Something that the camera on the same game object draws besides the scene. Without a camera it does nothing.
class RenderLayer : public Behaviour {
    VEXIL_ABSTRACT_CLASS(RenderLayer, Behaviour)

public:
    /// Before the camera clears, the last layer first.
    virtual void PreRender() {}
    /// After the scene, in the order in which the layers were enabled.
    virtual void Render() = 0;

protected:
    void AddToManager() override;
    void RemoveFromManager() override;
};

}  // namespace vexil
