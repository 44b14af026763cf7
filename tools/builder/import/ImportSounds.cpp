#include "tools/art/Sound.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

// The audio engine's numbers for a container and a sample format.
constexpr int kWavType = 20;
constexpr int kPcm16Format = 2;

}  // namespace

void ImportSounds(const ContentFolder& folder, AssetLibrary& assets) {
    for (const auto& [name, recipe] : folder.LoadDefinitions("sounds")) {
        Draft& clip = assets.Add(ClassID::kAudioClip, name, recipe.GetFile());
        clip["m_Type"].Set(kWavType);
        clip["m_Format"].Set(kPcm16Format);
        clip["m_3D"].Set(false);
        clip["m_AudioData"].Set(EncodeWav(SynthesizeSound(recipe)));
    }
}

}  // namespace vexil
