/*
 * Finds the camera anew on entering and on leaving, and does nothing if there is none.
 */
#include "engine/render/camera/RenderLayer.h"

#include "engine/render/camera/Camera.h"

namespace vexil {

void RenderLayer::AddToManager() {
    if (Camera* camera = FindComponent<Camera>()) camera->AddRenderLayer(*this);
}

void RenderLayer::RemoveFromManager() {
    if (Camera* camera = FindComponent<Camera>()) camera->RemoveRenderLayer(*this);
}

}  // namespace vexil
