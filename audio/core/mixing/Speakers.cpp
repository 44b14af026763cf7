#include "audio/core/mixing/Speakers.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Chime {
namespace {

/// Shares a sound among three speakers that stand at -1, 0 and 1.
std::array<float, 3> spreadOverThree(float position) {
    return {std::max(-position, 0.0f), 1 - std::abs(position), std::max(position, 0.0f)};
}

/// A decoder sends to the rear what the two channels carry in opposite phase.
SpeakerFrame encodeMatrix(float pan, float depth) {
    auto [left, right] = getBalance(pan);
    (pan > 0 ? left : right) *= std::min(1 + 2 * depth, 1.0f);
    return {left, right};
}

/// The depth chooses among the rows of speakers, and the pan within each.
SpeakerFrame spreadOverRows(SpeakerMode mode, float pan, float depth) {
    const auto [left, right] = getBalance(pan);
    const auto [frontLeft, centre, frontRight] = spreadOverThree(pan);
    if (mode == SpeakerMode::k7Point1) {
        const auto [rear, side, front] = spreadOverThree(depth);
        return {front * frontLeft, front * frontRight, front * centre, 0,
                rear * left,       rear * right,       side * left,    side * right};
    }
    const auto [rear, front] = getBalance(depth);
    if (mode == SpeakerMode::kQuad) return {front * left, front * right, rear * left, rear * right};
    return {front * frontLeft, front * frontRight, front * centre, 0, rear * left, rear * right};
}

float getPower(const SpeakerFrame& gains) {
    return std::inner_product(gains.begin(), gains.end(), gains.begin(), 0.0f);
}

}  // namespace

std::array<float, 2> getBalance(float pan) {
    return {std::min(1 - pan, 1.0f), std::min(1 + pan, 1.0f)};
}

SpeakerFrame getSpeakerGains(SpeakerMode mode, float pan, float depth) {
    // Both channels are added up for the one speaker, which must not hear less of what lies beside the listener.
    if (mode == SpeakerMode::kMono) pan = 0;
    const auto [left, right] = getBalance(pan);
    const SpeakerFrame stereo{left, right};
    if (mode <= SpeakerMode::kStereo) return stereo;

    SpeakerFrame gains =
        mode == SpeakerMode::kMatrixSurround ? encodeMatrix(pan, depth) : spreadOverRows(mode, pan, depth);
    const float scale = std::sqrt(getPower(stereo) / getPower(gains));
    for (float& gain : gains) gain *= scale;
    return gains;
}

}  // namespace Chime
