/*
 * Connects a camera to the shared flare manager: rendering draws the flares, removal drops that
 * camera's fades, and class cleanup empties the whole manager.
 */
#include "engine/render/effects/FlareLayer.h"

#include "engine/render/camera/Camera.h"
#include "engine/render/effects/FlareManager.h"

namespace vexil {

void FlareLayer::CleanupClass() {
    GetFlareManager() = {};
}

void FlareLayer::Render() {
    GetFlareManager().RenderFlares(*FindComponent<Camera>());
}

void FlareLayer::RemoveFromManager() {
    if (const Camera* camera = FindComponent<Camera>()) GetFlareManager().RemoveCamera(*camera);
    Super::RemoveFromManager();
}

}  // namespace vexil
