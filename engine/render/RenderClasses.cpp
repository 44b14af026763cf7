/*
 * Lists the render classes for the engine's class registration, after the graphics and mesh
 * modules have listed theirs; a new class of this kind that data files may hold belongs in one of
 * these lists.
 */
#include "engine/render/RenderClasses.h"

#include "engine/graphics/GraphicsClasses.h"
#include "engine/mesh/MeshClasses.h"
#include "engine/object/UseClass.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/camera/RenderManager.h"
#include "engine/render/culling/Scene.h"
#include "engine/render/effects/FlareLayer.h"
#include "engine/render/effects/HaloManager.h"
#include "engine/render/lights/Light.h"
#include "engine/render/lights/LightmapSettings.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/render/renderers/LineRenderer.h"
#include "engine/render/renderers/MeshRenderer.h"
#include "engine/render/renderers/SkinnedMeshRenderer.h"
#include "engine/render/renderers/TrailRenderer.h"

namespace vexil {

// RegisterUsedClasses calls this in the stage before graphics, so it must not need a device.
void UseRenderClasses() {
    UseGraphicsClasses();
    UseMeshClasses();
    UseClass<RenderManager, Scene, RenderSettings, HaloManager, LightmapSettings>();
    UseClass<Camera, FlareLayer, Light>();
    UseClass<MeshRenderer, SkinnedMeshRenderer, LineRenderer, TrailRenderer>();
}

}  // namespace vexil
