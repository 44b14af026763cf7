/*
 * Builds game objects from a table of recipes and measures the local bounds of any game object.
 * The two meet in the collider, which is reset once the mesh is set so that it can fit itself to
 * those bounds.
 */
#include "engine/render/Primitives.h"

#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/material/Material.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scene/ComponentRules.h"

namespace vexil {
namespace {

// The rows follow the order of PrimitiveType, which is their index: kCube is 3 and takes the
// fourth row. A new type needs its row in the same place.
struct PrimitiveRecipe {
    std::string_view name;
    std::string_view collider;
    std::string_view mesh;
};

// There are no round colliders but spheres.
constexpr PrimitiveRecipe kRecipes[] = {{"Sphere", "SphereCollider", "New-Sphere.fbx"},
                                        {"Capsule", "BoxCollider", "New-Capsule.fbx"},
                                        {"Cylinder", "BoxCollider", "New-Cylinder.fbx"},
                                        {"Cube", "BoxCollider", "Cube.fbx"},
                                        {"Plane", "MeshCollider", "New-Plane.fbx"}};

}  // namespace

GameObject* CreatePrimitive(PrimitiveType type) {
    // The cast to an unsigned type makes a negative value huge, so one comparison rejects both -1
    // and 5.
    if (static_cast<size_t>(type) >= std::size(kRecipes)) return nullptr;
    const PrimitiveRecipe& recipe = kRecipes[static_cast<size_t>(type)];

    GameObject& gameObject =
        CreateGameObjectWithComponents(recipe.name, {"MeshFilter", recipe.collider, "MeshRenderer"});
    gameObject.FindComponent<MeshFilter>()->SetSharedMesh(GetBuiltinResource<Mesh>(recipe.mesh));
    if (Component* collider = gameObject.FindComponentOfClass(ClassID::kCollider)) {
        // It was added before there was a mesh to fit.
        collider->Reset();
        collider->ResetWithContext();
        // Wakes the collider only after both resets, with its fitted values.
        collider->AwakeAfterLoad(AwakeMode::kDefault);
    }
    gameObject.FindComponent<Renderer>()->SetMaterial(GetBuiltinMaterial("Default-Diffuse.mat"), 0);
    return &gameObject;
}

// `bounds` is written in every case, also when the answer is false. A disabled renderer is passed
// over in favour of the mesh.
bool GetGameObjectLocalAABB(const GameObject& gameObject, AABB& bounds) {
    Renderer* renderer = gameObject.FindComponent<Renderer>();
    if (renderer && renderer->IsActive() && renderer->GetEnabled()) {
        bounds = renderer->GetLocalAABB();
        return true;
    }
    const MeshFilter* filter = gameObject.FindComponent<MeshFilter>();
    const Mesh* mesh = filter ? filter->GetSharedMeshRef().Dereference() : nullptr;
    bounds = mesh ? mesh->GetBounds() : AABB();
    return mesh != nullptr;
}

}  // namespace vexil
