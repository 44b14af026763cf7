/*
 * Fills in what TrackerSong leaves to a format: loading the module and carrying out a row's first
 * and further ticks.
 */
#pragma once

#include "audio/tracker/TrackerSong.h"

namespace Chime {

/// Extended Module files.
class XMCodec final : public TrackerSong {
public:
    static CHIME_CODEC_PLUGIN_DESC getDescription();

    using TrackerSong::TrackerSong;

private:
    CHIME_RESULT load(const std::shared_ptr<Mixer>& mixer) override;
    void processRow(bool isHeard) override;
    void processTick() override;
};

}  // namespace Chime
