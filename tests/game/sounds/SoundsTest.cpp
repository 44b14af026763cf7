/*
 * Synthesizes the recipes of both sound files and checks the loudest sample, of either sign, and
 * the step from the end back to the start.
 */
#include <gmock/gmock.h>

#include <algorithm>

#include "tools/art/Sound.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

TEST(Sounds, LeaveHeadroomAndEndOrLoopWithoutAClick) {
    for (const char* file : {SOUNDS_FOLDER "/effects.yaml", SOUNDS_FOLDER "/music.yaml"}) {
        for (const auto& [name, recipe] : SourceNode::Load(file).Entries()) {
            const auto [channels, samples] = SynthesizeSound(recipe);
            const auto [lowest, highest] = std::ranges::minmax(samples);
            EXPECT_THAT(std::max(-lowest, highest), testing::AllOf(testing::Gt(0.05f), testing::Lt(0.75f))) << name;
            // Compares one channel with itself: in stereo, index 1 is the last channel's first
            // sample.
            EXPECT_NEAR(samples.back(), samples[channels - 1], 0.04f) << name;
        }
    }
}

}  // namespace
}  // namespace vexil
