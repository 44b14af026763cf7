/*
 * Gathers the descriptions of the built-in effects into one list, built anew at each call from
 * what each effect class says of itself.
 */
#include "audio/effects/BuiltinEffects.h"

#include "audio/effects/ChorusDSP.h"
#include "audio/effects/DelayDSP.h"
#include "audio/effects/DistortionDSP.h"
#include "audio/effects/EchoDSP.h"
#include "audio/effects/HighpassDSP.h"
#include "audio/effects/ITEchoDSP.h"
#include "audio/effects/LowpassDSP.h"
#include "audio/effects/LowpassSimpleDSP.h"
#include "audio/effects/ReverbDSP.h"
#include "audio/effects/SFXReverbDSP.h"

namespace Chime {

std::vector<CHIME_DSP_PLUGIN_DESC> getBuiltinEffects() {
    // A new effect needs its header above and an entry here, or it will not be in the list.
    return {
        ChorusDSP::getDescription(),    DelayDSP::getDescription(),    DistortionDSP::getDescription(),
        EchoDSP::getDescription(),      HighpassDSP::getDescription(), ITEchoDSP::getDescription(),
        ReverbDSP::getDescription(),    LowpassDSP::getDescription(),  LowpassSimpleDSP::getDescription(),
        SFXReverbDSP::getDescription(),
    };
}

}  // namespace Chime
