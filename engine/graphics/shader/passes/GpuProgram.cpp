/*
 * Sorts program texts by their first characters, reports those it does not know, and records the
 * parameters of a program by the register or unit each one occupies. Classifying does not report
 * an unknown text; the caller has to do that with a separate call.
 */
#include "engine/graphics/shader/passes/GpuProgram.h"

#include <set>

#include "base/Log.h"
#include "engine/graphics/shader/language/ShaderErrors.h"
#include "engine/graphics/shader/properties/BuiltinShaderParams.h"

namespace vexil {
namespace {

/// For a generation of graphics cards that is gone. A shader that still has one is reported.
constexpr std::string_view kRetiredPrefix = "!!ATIfs1.0";
// The retired prefix is listed too, so such a text is still kForeign after its console message.
constexpr std::string_view kForeignPrefixes[] = {
    "!!ARBvp1.0", "3.0-!!ARBvp1.0", "!!ARBfp1.0", "3.0-!!ARBfp1.0", "!!GLSL",     "!!GLES",
    "vs_1_1",     "vs_2_0",         "vs_3_0",     "ps_2_0",         "ps_3_0",     "vs_dx11",
    "ps_dx11",    "vs_360",         "ps_360",     "sce_vp_rsx",     "sce_fp_rsx", kRetiredPrefix};
constexpr size_t kQuotedLength = 10;
constexpr std::string_view kScaleOffsetSuffix = "_ST";

}  // namespace

GpuProgramKind ClassifyGpuProgram(std::string_view text) {
    if (text.starts_with(kRetiredPrefix))
        PrintConsole("@TODO: found ATIfs1.0 shader; those are not supported anymore\n");
    const bool isForeign =
        std::ranges::any_of(kForeignPrefixes, [text](auto prefix) { return text.starts_with(prefix); });
    return isForeign ? GpuProgramKind::kForeign : GpuProgramKind::kUnrecognized;
}

void ReportUnrecognizedGpuProgram(std::string_view text, ShaderErrors& errors) {
    static std::set<std::string> reported;
    // The set keeps whole texts, so two that differ only after the quoted part are both reported.
    if (!reported.emplace(text).second) return;

    if (text == "!!error") {
        // This marker goes only to the console and adds nothing to `errors`.
        PrintConsole("Shader had programs with errors, disabling subshader\n");
    } else if (text.empty()) {
        errors.AddError("Empty program string");
    } else {
        errors.AddError("Unrecognized program string: " + std::string(text.substr(0, kQuotedLength)) + " ...");
    }
}

void GpuProgramParameters::AddVectorParam(int index, int dimension, std::string_view name) {
    // "_MainTex_ST" with four components links its register to "_MainTex". The bare suffix would
    // leave an empty name, hence the length check. The vector itself is added below in either
    // case.
    if (dimension == 4 && name.size() > kScaleOffsetSuffix.size() && name.ends_with(kScaleOffsetSuffix)) {
        scaleOffsetLinks.push_back({index, FastPropertyName(name.substr(0, name.size() - kScaleOffsetSuffix.size()))});
    }
    vectors.push_back({index, FastPropertyName(name), 1, dimension});
}

void GpuProgramParameters::AddMatrixParam(int index, std::string_view name, int rows, int columns) {
    if (const std::optional<size_t> stateIndex = FindName(kGLStateMatrixNames, name)) {
        // The position in kGLStateMatrixNames identifies the matrix, so the name stays empty:
        // "_Object2World" fills slot 2.
        stateMatrices[*stateIndex] = {index, {}, rows, columns};
    } else {
        matrices.push_back({index, FastPropertyName(name), rows, columns});
    }
}

void GpuProgramParameters::AddTextureParam(int unit, std::string_view name, TextureDimension dimension) {
    textures.push_back({unit, FastPropertyName(name), dimension});
}

}  // namespace vexil
