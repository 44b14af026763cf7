#include "audio/core/sounds/SoundTypes.h"
#include "tools/art/Sound.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {

void ImportSounds(const ContentFolder& folder, AssetLibrary& assets) {
    for (const auto& [name, recipe] : folder.LoadDefinitions("sounds")) {
        Draft& clip = assets.Add(ClassID::kAudioClip, name, recipe.GetPlace());
        clip["m_Type"].Set(Chime::SoundType::kWav);
        clip["m_Format"].Set(CHIME_SOUND_FORMAT::kPcm16);
        clip["m_3D"].Set(false);
        clip["m_AudioData"].Set(EncodeWav(SynthesizeSound(recipe)));
    }
}

}  // namespace vexil
