#include "audio/tracker/XMCodec.h"

#include "audio/tracker/XMChannelStep.h"
#include "audio/tracker/XMReader.h"

namespace Chime {

CHIME_CODEC_PLUGIN_DESC XMCodec::getDescription() {
    return {.name = "Chime XM Codec",
            .type = SoundType::kXM,
            .defaultAsStream = true,
            .readsAllAtOpen = true,
            .create = create<XMCodec>};
}

CHIME_RESULT XMCodec::load(const std::shared_ptr<Mixer>& mixer) {
    std::vector<Tag> tags;
    CHIME_TRY(readXM(m_File, mixer, module, tags));
    for (Tag& tag : tags) addTag(std::move(tag));
    return kOk;
}

// From left to right, so that of two commands for the whole song the later one holds.

void XMCodec::processRow(bool isHeard) {
    for (int channel = 0; channel < module.channelCount; ++channel) {
        XMChannelStep step(*this, channel);
        isHeard ? step.playRow() : step.steerSong();
    }
}

void XMCodec::processTick() {
    for (int channel = 0; channel < module.channelCount; ++channel) XMChannelStep(*this, channel).playTick();
}

}  // namespace Chime
