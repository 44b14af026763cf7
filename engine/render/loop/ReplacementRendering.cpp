/*
 * Draws the visible objects with the passes of one given shader, while each material still
 * supplies its own properties. It first collects every material slot for which `ChooseSubShader`
 * finds a sub-shader, then sorts these and draws them one by one, without batching.
 */
#include "engine/render/loop/ReplacementRendering.h"

#include <algorithm>

#include "base/memory/FrameVector.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/render/camera/Camera.h"
#include "engine/render/loop/SingleDraw.h"
#include "engine/render/renderers/BaseRenderer.h"

namespace vexil {
namespace {

struct ReplacementObject {
    int subShaderIndex;
    float distance;
    const VisibleNode* node;
    int slot;
    Material* material;
};

// Without a tag every material gets the first sub-shader. Otherwise the value of the tag in the
// material's own shader selects one, and an empty result leaves the slot undrawn.
std::optional<int> ChooseSubShader(Shader& replacement, Material& material, std::string_view tag) {
    if (tag.empty()) return 0;
    const ShaderTagID key = GetShaderTagID(tag);
    return replacement.GetSubShaderWithTagValue(key, material.GetShader().GetParsedShader().GetTag(key, true));
}

// Unlike the normal loop, this draws every pass, whatever its light mode or options. A pass that
// yields no bindings is skipped.
void Draw(const ReplacementObject& object, Shader& shader) {
    BaseRenderer& renderer = object.node->sceneNode->renderer;
    const int passCount = shader.GetParsedShader().GetSubShaders()[object.subShaderIndex].GetPassCount();
    for (int pass = 0; pass < passCount; ++pass) {
        const ChannelAssigns* bindings =
            object.material->SetPassWithShader(pass, shader, object.subShaderIndex, renderer.GetPropertyBlock());
        if (bindings) DrawSingle(*object.node, renderer.GetSubsetIndex(object.slot), *bindings);
    }
}

}  // namespace

void RenderWithReplacementShader(const Camera& camera, std::span<VisibleNode* const> visible, Shader& shader,
                                 std::string_view tag) {
    FrameVector<ReplacementObject> objects;
    objects.reserve(visible.size());
    for (const VisibleNode* node : visible) {
        if (!node->sceneNode) continue;
        const BaseRenderer& renderer = node->sceneNode->renderer;
        // Depth along the view, for perspective cameras too; negated because the camera looks down
        // the negative z axis.
        const float distance = -camera.GetWorldToCameraMatrix().MultiplyPoint3(node->sceneNode->bounds.m_Center).z;
        for (int slot = 0; slot < renderer.GetMaterialCount(); ++slot) {
            Material& material = Material::OrDefault(renderer.GetMaterial(slot).Dereference());
            if (const std::optional<int> subShader = ChooseSubShader(shader, material, tag)) {
                // A value that is not a number would break the consistent order that the sort
                // requires, so it becomes 0.
                objects.push_back({*subShader, std::isnan(distance) ? 0 : distance, node, slot, &material});
            }
        }
    }
    // Groups by sub-shader first, then goes from near to far within each group. Queues play no
    // part, so transparent materials are not drawn last.
    std::ranges::sort(
        objects, {}, [](const ReplacementObject& object) { return std::pair(object.subShaderIndex, object.distance); });

    GetGfxDevice().SetViewMatrix(camera.GetWorldToCameraMatrix());
    ShaderLang::GetBuiltinParams().SetVector("vexil_Scale", {0, 0, 0, 1});
    for (const ReplacementObject& object : objects) Draw(object, shader);
}

}  // namespace vexil
