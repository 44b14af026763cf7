/*
 * Registers the `Renderer` calls for enabling, shadows and materials. The single-material calls
 * work on slot 0, while the `materials` setter replaces the whole list.
 */
#include "engine/graphics/material/Material.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

// Sizes the slots to the array first and then fills them in order. A null array raises an
// exception, but a null element is passed on as an empty material for its slot.
void SetMaterials(Renderer& renderer, MonoArray* array) {
    if (!array) RaiseNullException("material array is null");
    const std::span<MonoObject*> materials = GetArrayElements<MonoObject*>(array);
    renderer.SetMaterialCount(static_cast<int>(materials.size()));
    for (int slot = 0; slot < renderer.GetMaterialCount(); ++slot) {
        renderer.SetMaterial(ManagedToNativeOrNull<Material>(materials[slot]), slot);
    }
}

}  // namespace

void RegisterRendererBindings() {
    InternalCalls calls("Renderer");
    calls.AddProperty<&Renderer::GetEnabled, &Renderer::SetEnabled>("enabled");
    calls.AddSetter<&Renderer::SetCastShadows>("castShadows");
    calls.AddSetter<&Renderer::SetReceiveShadows>("receiveShadows");
    // Reading this property can change the renderer, since the getter also assigns the material it
    // returns.
    calls.Add("get_material", [](Renderer& self) { return &self.GetAndAssignInstantiatedMaterial(0); });
    calls.Add("set_material", [](Renderer& self, Material* material) { self.SetMaterial(material, 0); });
    calls.AddSetter<&SetMaterials>("materials");
}

}  // namespace vexil
