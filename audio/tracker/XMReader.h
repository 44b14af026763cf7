#pragma once

#include "audio/core/sounds/File.h"
#include "audio/tracker/TrackerModule.h"

namespace Chime {

/// Reads an Extended Module, whose samples will belong to `mixer`. This is the one place that checks it: counts that
/// cannot be are `kUnsupportedFormat`, indices and loops are brought into range, and a cut sample keeps what is there.
CHIME_RESULT readXM(File& file, const std::shared_ptr<Mixer>& mixer, TrackerModule& module, std::vector<Tag>& tags);

}  // namespace Chime
