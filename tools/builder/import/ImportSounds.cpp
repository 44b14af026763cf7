#include <future>

#include "audio/core/sounds/SoundTypes.h"
#include "tools/art/Sound.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {

void ImportSounds(const ContentFolder& folder, AssetLibrary& assets) {
    const auto recipes = folder.LoadDefinitions("sounds");
    // Playing them is half of a build's work, so they are played side by side.
    std::vector<std::future<std::vector<uint8_t>>> files;
    for (const auto& definition : recipes) {
        files.push_back(std::async(std::launch::async,
                                   [&recipe = definition.second] { return EncodeWav(SynthesizeSound(recipe)); }));
    }
    for (size_t i = 0; i < recipes.size(); ++i) {
        const auto& [name, recipe] = recipes[i];
        Draft& clip = assets.Add(ClassID::kAudioClip, name, recipe.GetPlace());
        clip["m_Type"].Set(Chime::SoundType::kWav);
        clip["m_Format"].Set(CHIME_SOUND_FORMAT::kPcm16);
        clip["m_3D"].Set(false);
        clip["m_AudioData"].Set(files[i].get());
    }
}

}  // namespace vexil
