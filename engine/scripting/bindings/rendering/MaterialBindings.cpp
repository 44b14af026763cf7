/*
 * Registers the `Material` calls that read or set a color and set a texture by property name. Each
 * one sends the name through ToPropertyName before it touches the material.
 */
#include "engine/graphics/material/Material.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {
namespace {

// Takes the raw managed string so that a null name raises a null exception before any conversion.
FastPropertyName ToPropertyName(MonoString* name) {
    if (!name) RaiseNullException();
    return FastPropertyName(MonoStringToString(name));
}

}  // namespace

void RegisterMaterialBindings() {
    InternalCalls calls("Material");
    calls.Add("GetColor", [](Material& self, MonoString* name) { return self.GetColor(ToPropertyName(name)); });
    calls.Add("INTERNAL_CALL_SetColor", [](Material& self, MonoString* name, const ColorRGBAf& color) {
        self.SetColor(ToPropertyName(name), color);
    });
    calls.Add("SetTexture", [](Material& self, MonoString* name, Texture* texture) {
        self.SetTexture(ToPropertyName(name), texture);
    });
}

}  // namespace vexil
