/*
 * Registers the fog setters of `RenderSettings`. Each call fetches the settings object anew, so no
 * reference to it is kept between calls.
 */
#include "engine/render/lights/RenderSettings.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"

namespace vexil {

void RegisterRenderSettingsBindings() {
    InternalCalls calls("RenderSettings");
    calls.Add("set_fogDensity", [](float density) { GetRenderSettings().SetFogDensity(density); });
    calls.Add("INTERNAL_set_fogColor", [](const ColorRGBAf& color) { GetRenderSettings().SetFogColor(color); });
}

}  // namespace vexil
