#pragma once

#include "engine/object/PPtr.h"
#include "engine/scene/Behaviour.h"

namespace vexil {

class Camera;
class Material;

/// Gives the camera on the same game object another sky than the level's.
class Skybox final : public Behaviour {
    VEXIL_CLASS(Skybox, Behaviour)
    VEXIL_DECLARE_TRANSFER()

public:
    Material* GetMaterial() const;
    void SetMaterial(PPtr<Material> material) { m_CustomSkybox = material; }

    /// Fills the part of the camera's view that is still empty. A material of six passes paints the faces of a cube
    /// around the camera, in the order +z, -z, +x, -x, +y, -y; any other paints one quad in front of it, which is seen
    /// from behind.
    static void RenderSkybox(Material& material, const Camera& camera);

private:
    void AddToManager() override {}
    void RemoveFromManager() override {}

    PPtr<Material> m_CustomSkybox;
};

}  // namespace vexil
