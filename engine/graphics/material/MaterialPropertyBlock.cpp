/*
 * Writes a block's values into a property sheet, choosing the setter by the type each value holds.
 */
#include "engine/graphics/material/MaterialPropertyBlock.h"

namespace vexil {

void MaterialPropertyBlock::ApplyTo(ShaderLang::PropertySheet& sheet) const {
    // Goes in the order of adding, which is what lets a later value replace an earlier one.
    for (const auto& [name, value] : m_Values) {
        if (const auto* number = std::get_if<float>(&value)) sheet.SetFloat(name, *number);
        if (const auto* vector = std::get_if<Vector4f>(&value)) sheet.SetVector(name, *vector);
        if (const auto* matrix = std::get_if<Matrix4x4f>(&value)) sheet.SetMatrix(name, *matrix);
        if (const auto* texture = std::get_if<PPtr<Texture>>(&value)) sheet.SetTexture(name, texture->Dereference());
    }
}

}  // namespace vexil
