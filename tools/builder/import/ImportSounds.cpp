#include <future>

#include "audio/System.h"
#include "base/FileSystem.h"
#include "tools/art/Sound.h"
#include "tools/builder/import/ImportAssets.h"

namespace vexil {
namespace {

/// Whether one of the player's codecs opens a file of these bytes and finds sound in it. A recorder that was broken off
/// leaves a WAV file that tells of none.
bool CanPlay(const std::string& bytes) {
    Chime::System system;
    system.setOutput(Chime::OutputType::kNoSound);
    system.init(/*maxChannels=*/1);
    std::unique_ptr<Chime::Sound> sound;
    const CHIME_MODE mode = Chime::kModeMemory | Chime::kModeStream | Chime::kModeMpegSearch;
    const CHIME_CREATESOUNDEXINFO info{.length = static_cast<uint32_t>(bytes.size())};
    if (system.createSound(bytes.data(), mode, info, sound) != Chime::kOk) return false;
    return sound->getType() != Chime::SoundType::kWav || sound->getLength(Chime::kTimeFrames) > 0;
}

std::vector<uint8_t> LoadRecording(const ContentFolder& folder, const SourceNode& file) {
    std::string bytes;
    if (!ReadStringFromFile(bytes, folder.GetFullPath(file.Text()))) file.Fail("cannot read '" + file.Text() + "'");
    if (!CanPlay(bytes)) file.Fail("'" + file.Text() + "' is no WAV, MPEG or XM file that can be played");
    return {bytes.begin(), bytes.end()};
}

std::vector<uint8_t> MakeSoundFile(const ContentFolder& folder, const SourceNode& source) {
    const auto file = source.Find("file");
    if (!file) return EncodeWav(SynthesizeSound(source));
    source.AllowKeys({"file"});
    return LoadRecording(folder, *file);
}

}  // namespace

void ImportSounds(const ContentFolder& folder, AssetLibrary& assets) {
    const auto sources = folder.LoadDefinitions("sounds");
    // Playing recipes is half of a build's work, so they are played side by side.
    std::vector<std::future<std::vector<uint8_t>>> files;
    for (const auto& definition : sources) {
        files.push_back(std::async(std::launch::async,
                                   [&folder, &source = definition.second] { return MakeSoundFile(folder, source); }));
    }
    for (size_t i = 0; i < sources.size(); ++i) {
        const auto& [name, source] = sources[i];
        // Without a type, the player goes by what the file says.
        Draft& clip = assets.Add(ClassID::kAudioClip, name, source.GetPlace());
        clip["m_3D"].Set(false);
        clip["m_AudioData"].Set(files[i].get());
    }
}

}  // namespace vexil
