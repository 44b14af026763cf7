/*
 * Builds the usable variants of a GPU program from the parser's records. The constructor drops
 * sub-programs of a foreign kind and turns each of the others into a SubProgram with its keywords,
 * channels and parameter bindings. IsSupported and MergeChannels then work on that list alone, so
 * dropped variants affect neither.
 */
#include "engine/graphics/shader/passes/Program.h"

#include "engine/graphics/device/GraphicsCaps.h"
#include "engine/graphics/shader/language/ParserRecords.h"

namespace vexil::ShaderLang {
namespace {

constexpr int kMatrixColumns = 4;

// Serves both the loose parameters and those of a constant buffer, which are added to the same
// GpuProgramParameters.
void AddValueParams(GpuProgramParameters& parameters, const ParserSubProgram::Parameters& parsed) {
    for (const auto& [name, index, size] : parsed.vectors) parameters.AddVectorParam(index, size, name);
    for (const auto& [name, index, rows] : parsed.matrices)
        parameters.AddMatrixParam(index, name, rows, kMatrixColumns);
}

SubProgram BuildSubProgram(const ParserSubProgram& parsed) {
    SubProgram subProgram{parsed.keywords, parsed.channels, {}};
    AddValueParams(subProgram.parameters, parsed.parameters);
    // Only the first constant buffer contributes parameters; the check keeps front() off an empty
    // list.
    if (!parsed.constantBuffers.empty())
        AddValueParams(subProgram.parameters, parsed.constantBuffers.front().parameters);
    for (const auto& [name, unit, dimension] : parsed.textures) {
        subProgram.parameters.AddTextureParam(unit, name, static_cast<TextureDimension>(dimension));
    }
    return subProgram;
}

}  // namespace

Program::Program(const ParserProgram& parsed, ShaderErrors& errors) {
    for (const ParserSubProgram& subProgram : parsed.subPrograms) {
        if (ClassifyGpuProgram(subProgram.source) == GpuProgramKind::kForeign) continue;
        // Reporting does not drop the variant: it is still built and counts in IsSupported.
        ReportUnrecognizedGpuProgram(subProgram.source, errors);
        m_SubPrograms.push_back(BuildSubProgram(subProgram));
    }
}

bool Program::IsSupported() const {
    // The list is empty when every parsed variant was foreign.
    return !m_SubPrograms.empty() && gGraphicsCaps.maxGpuProgramLevel > 0;
}

void Program::MergeChannels(ChannelAssigns& channels) const {
    for (const SubProgram& subProgram : m_SubPrograms) channels.MergeFrom(subProgram.channels);
}

}  // namespace vexil::ShaderLang
