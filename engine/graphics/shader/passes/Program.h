#pragma once

#include "engine/graphics/device/ChannelAssigns.h"
#include "engine/graphics/shader/ShaderKeywords.h"
#include "engine/graphics/shader/passes/GpuProgram.h"

namespace vexil::ShaderLang {

struct ParserProgram;

/// The variant of a GPU program for one combination of keywords.
struct SubProgram {
    ShaderKeywords::Mask keywords;
    ChannelAssigns channels;
    GpuProgramParameters parameters;
};

/// A vertex or fragment program: its variants, without those written for other graphics interfaces.
class Program {
public:
    Program(const ParserProgram& parsed, ShaderErrors& errors);

    /// Never on a fixed-function device.
    bool IsSupported() const;
    void MergeChannels(ChannelAssigns& channels) const;

private:
    std::vector<SubProgram> m_SubPrograms;
};

}  // namespace vexil::ShaderLang
