#pragma once

#include "engine/render/camera/RenderLayer.h"

namespace vexil {

/// Makes the camera on the same game object draw lens flares over its scene.
class FlareLayer final : public RenderLayer {
    VEXIL_CLASS(FlareLayer, RenderLayer)

public:
    static void CleanupClass();
    void Render() override;

private:
    void RemoveFromManager() override;
};

}  // namespace vexil
