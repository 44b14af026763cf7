#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/graphics/device/GfxTypes.h"
#include "engine/graphics/shader/properties/FastPropertyName.h"

// Shaders may carry vertex and fragment programs compiled for other graphics interfaces. OpenGL ES 1.1 runs none of
// them, but their texts are still checked so that a broken one is reported.

namespace vexil {

class ShaderErrors;

enum class GpuProgramKind {
    kForeign,       ///< Recognised as written for another graphics interface.
    kUnrecognized,  ///< Anything else, including the marker that a failed compile leaves.
};

GpuProgramKind ClassifyGpuProgram(std::string_view text);

/// Says what is wrong with an unrecognised text, but only the first time that this text is seen.
void ReportUnrecognizedGpuProgram(std::string_view text, ShaderErrors& errors);

/// The matrices that a device feeds to programs from its own state.
inline constexpr auto kGLStateMatrixNames = std::to_array<std::string_view>(
    {"glstate_matrix_mvp", "glstate_matrix_modelview0", "_Object2World", "glstate_matrix_projection", "_World2Object",
     "glstate_matrix_transpose_modelview0", "glstate_matrix_invtrans_modelview0", "glstate_matrix_texture0",
     "glstate_matrix_texture1", "glstate_matrix_texture2", "glstate_matrix_texture3", "glstate_matrix_texture4",
     "glstate_matrix_texture5", "glstate_matrix_texture6", "glstate_matrix_texture7"});

/// The parameters that one program declares, and the property that feeds each.
struct GpuProgramParameters {
    struct Value {
        int index;  ///< The first register.
        FastPropertyName name;
        int rows;
        int columns;
    };
    struct Sampler {
        int unit;
        FastPropertyName name;
        TextureDimension dimension;
    };
    /// A four-component vector named after a texture, plus "_ST", receives that texture's scale and offset.
    struct ScaleOffsetLink {
        int index;
        FastPropertyName texture;
    };

    void AddVectorParam(int index, int dimension, std::string_view name);
    void AddMatrixParam(int index, std::string_view name, int rows, int columns);
    void AddTextureParam(int unit, std::string_view name, TextureDimension dimension);

    std::vector<Value> vectors;
    std::vector<Value> matrices;  ///< Without the state matrices.
    std::vector<Sampler> textures;
    std::vector<ScaleOffsetLink> scaleOffsetLinks;
    std::array<std::optional<Value>, kGLStateMatrixNames.size()> stateMatrices;
};

}  // namespace vexil
