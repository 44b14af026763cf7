#include "platform/services/movie/MoviePlayer.h"

#include <SDL.h>

#include "base/Clock.h"

namespace vexil {
namespace {

/// Seconds of sound that the device is given in advance, to last through a late frame.
constexpr double kSoundLead = 0.25;
/// How far the sound may be off the picture, in seconds; more than the device takes at a time.
constexpr double kSoundTolerance = 0.05;

}  // namespace

Rectf PlaceMoviePicture(Vector2f size, Vector2f screen, MovieScalingMode mode) {
    const float across = screen.x / size.x;
    const float down = screen.y / size.y;
    switch (mode) {
        case MovieScalingMode::kNone: break;
        case MovieScalingMode::kAspectFit: size = size * std::min(across, down); break;
        case MovieScalingMode::kAspectFill: size = size * std::max(across, down); break;
        case MovieScalingMode::kFill: size = screen; break;
    }
    return {(screen.x - size.x) / 2, (screen.y - size.y) / 2, size.x, size.y};
}

MoviePlayer::MoviePlayer(const std::string& url, ColorRGBAf background, MovieScalingMode scalingMode)
    : m_Decoder(url),
      m_Background(background.ToColorRGBA32()),
      m_ScalingMode(scalingMode),
      m_HasAudio(SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) {
    Present();
}

MoviePlayer::~MoviePlayer() {
    if (m_SoundDevice.value_or(0) != 0) SDL_CloseAudioDevice(*m_SoundDevice);
    if (m_HasAudio) SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

MoviePlayer::State MoviePlayer::Update() {
    const MovieDecoder::Progress progress = m_Decoder.GetProgress();
    if (!m_LastUpdateTime && !progress.isReady && !progress.hasEnded) return State::kLoading;

    const double now = TimeSinceLaunch();
    m_Position = std::min(m_Position + now - m_LastUpdateTime.value_or(now), progress.decodedUntil);
    m_LastUpdateTime = now;
    if (std::optional frame = m_Decoder.TakeFrame(m_Position)) {
        m_Frame = std::move(frame);
        Invalidate();
    }
    while (std::optional sound = m_Decoder.TakeSound(m_Position + kSoundLead)) PlaySound(std::move(*sound));

    // A damaged movie plays as far as it is sound.
    if (!progress.hasEnded || m_Position < progress.decodedUntil) return State::kPlaying;
    return progress.error.empty() ? State::kFinished : State::kFailed;
}

void MoviePlayer::PlaySound(MovieSound sound) {
    if (!m_HasAudio) return;
    if (!m_SoundDevice) {
        const SDL_AudioSpec format{.freq = kMovieSampleRate, .format = AUDIO_F32SYS, .channels = 2, .samples = 1024};
        m_SoundDevice = SDL_OpenAudioDevice(nullptr, SDL_FALSE, &format, nullptr, 0);
        SDL_PauseAudioDevice(*m_SoundDevice, SDL_FALSE);
    }

    // The sound may start late or pause, and the device has run dry if a frame took long.
    constexpr size_t kFrameBytes = 2 * sizeof(float);
    std::vector<float>& samples = sound.samples;
    const double queued = SDL_GetQueuedAudioSize(*m_SoundDevice) / double{kFrameBytes * kMovieSampleRate};
    const double early = sound.time - (m_Position + queued);
    const size_t misplaced = 2 * SaturatingCast<size_t>(std::abs(early) * kMovieSampleRate);
    if (early > kSoundTolerance) samples.insert(samples.begin(), misplaced, 0);
    if (early < -kSoundTolerance) samples.erase(samples.begin(), samples.begin() + std::min(misplaced, samples.size()));
    SDL_QueueAudio(*m_SoundDevice, samples.data(), static_cast<Uint32>(samples.size() * sizeof(float)));
}

void MoviePlayer::Draw(Canvas& canvas) const {
    const Vector2f screen = canvas.GetSize();
    const Rectf all{0, 0, screen.x, screen.y};
    canvas.Fill(all, m_Background);
    if (m_Frame)
        canvas.DrawPicture(m_Frame->picture, PlaceMoviePicture(m_Frame->naturalSize, screen, m_ScalingMode), all);
}

}  // namespace vexil
