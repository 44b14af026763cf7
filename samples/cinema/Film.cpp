// Shows films on objects of the level.

#include <cstring>

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/graphics/material/Material.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/render/renderers/Renderer.h"
#include "engine/scene/GameObject.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scripting/bindings/GameCalls.h"
#include "platform/services/movie/MovieDecoder.h"

namespace vexil {
namespace {

constexpr double kSoundAhead = 0.2;      // Seconds that the loudspeaker gets before they are due.
constexpr int kLoudspeakerBlock = 2048;  // It plays whole blocks of so many samples.

struct Film {
    std::string address;
    std::unique_ptr<MovieDecoder> decoder;  // Null once the film is over.
    PPtr<Texture2D> picture;
    PPtr<AudioClip> sound;
    double time = -1;  // Until it begins.
    float sum = 0;     // Of the last samples, which wait for their fourth one.
    uint32_t sampleCount = 0;
};
std::map<PPtr<GameObject>, Film> gFilms;

void DrawFrame(Canvas& frame, PPtr<Texture2D>& picture, GameObject& screen) {
    const int width = frame.GetWidth();
    const int height = frame.GetHeight();
    if (!picture.Dereference()) picture = &CreateObject<Texture2D>();
    if (picture->GetDataWidth() != width || picture->GetDataHeight() != height) {
        picture->InitTexture(width, height, TextureFormat::kRGBA32, Texture2D::kMipMap);  // Or it is slow to draw.
        picture->SetWrapMode(TextureWrapMode::kClamp);  // Or each edge shows a line of the opposite one.
    }
    for (int y = 0; y < height; ++y) {
        std::memcpy(picture->GetImageView().GetPixel(0, height - 1 - y), frame.GetRow(y), 4 * width);
    }
    picture->UpdateImageData();
    if (auto* renderer = screen.FindComponent<Renderer>()) {
        renderer->GetAndAssignInstantiatedMaterial(0).SetTexture(FastPropertyName("_MainTex"), picture.Dereference());
    }
}

/// In mono, at half the rate.
std::vector<int16_t> MixDown(Film& film, const MovieSound& sound) {
    std::vector<int16_t> mono;
    for (const float sample : sound.samples) {
        film.sum += sample;
        if (++film.sampleCount % 4 != 0) continue;
        mono.push_back(static_cast<int16_t>(8191 * std::clamp(film.sum, -4.0f, 4.0f)));  // Loud films go beyond 1.
        film.sum = 0;
    }
    return mono;
}

void PlaySound(Film& film, const MovieDecoder::Progress& progress, AudioSource* speaker) {
    AudioClip* clip = speaker ? speaker->GetAudioClip() : nullptr;
    if (clip && !speaker->IsPlaying()) speaker->Play();
    while (const std::optional sound = film.decoder->TakeSound(film.time + kSoundAhead)) {
        if (!clip || sound->endTime < film.time) continue;
        std::vector<int16_t> mono = MixDown(film, *sound);
        if (progress.hasEnded && sound->endTime == progress.decodedUntil) mono.resize(mono.size() + kLoudspeakerBlock);
        clip->QueuePCM(mono);
    }
}

void Begin(Film& film, const std::string& address, AudioSource* speaker) {
    std::erase_if(gFilms, [](const auto& old) { return !old.first.GetIfLoaded(); });
    if (AudioClip* old = film.sound.GetIfLoaded()) DestroyObjectDelayed(old);  // It may still hold some sound.
    film = {address, std::make_unique<MovieDecoder>(address), film.picture};
    if (!speaker) return;
    film.sound = &CreateObject<AudioClip>();
    film.sound->SetUserStream(/*is3D=*/true);
    speaker->SetAudioClip(film.sound.GetIfLoaded());
    speaker->SetDopplerLevel(0);  // A higher pitch would use up the sound.
}

}  // namespace

/// Begins the film if it is not on, and goes on by so many seconds. False once it is over.
bool ShowFilm(GameObject& screen, const std::string& address, float seconds) {
    Film& film = gFilms[&screen];
    auto* speaker = screen.FindComponent<AudioSource>();
    if (!film.decoder || film.address != address) Begin(film, address, speaker);
    if (speaker && seconds == 0) speaker->Pause();
    const MovieDecoder::Progress progress = film.decoder->GetProgress();
    if (seconds == 0 || !(progress.isReady || progress.hasEnded)) return true;

    // It begins with its first sound, and waits for a slow server.
    film.time = film.time < 0 ? 0 : std::min(film.time + seconds, progress.decodedUntil);
    if (std::optional frame = film.decoder->TakeFrame(film.time)) DrawFrame(frame->picture, film.picture, screen);
    PlaySound(film, progress, speaker);
    if (!progress.hasEnded || film.time < progress.decodedUntil) return true;
    film.decoder.reset();
    if (!progress.error.empty()) throw std::runtime_error(progress.error);
    return false;
}

const GameCalls kFilmCalls("Film", [](InternalCalls& calls) { calls.Add<&ShowFilm>("Show"); });

}  // namespace vexil
