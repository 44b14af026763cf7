#include "audio/effects/BuiltinEffects.h"

#include "audio/effects/LowpassDSP.h"
#include "audio/effects/LowpassSimpleDSP.h"
#include "audio/effects/SFXReverbDSP.h"

namespace Chime {

std::vector<CHIME_DSP_PLUGIN_DESC> getBuiltinEffects() {
    return {
        LowpassDSP::getDescription(),
        LowpassSimpleDSP::getDescription(),
        SFXReverbDSP::getDescription(),
    };
}

}  // namespace Chime
