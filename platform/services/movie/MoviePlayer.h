#pragma once

#include "platform/overlay/Overlay.h"
#include "platform/services/movie/MovieDecoder.h"

namespace vexil {

enum class MovieScalingMode { kNone = 0, kAspectFit = 1, kAspectFill = 2, kFill = 3 };

/// Where a picture of `size` lies on a screen.
Rectf PlaceMoviePicture(Vector2f size, Vector2f screen, MovieScalingMode mode);

/// Shows one movie over the whole screen and plays its sound, from its construction on. It takes all input.
class MoviePlayer final : public Overlay {
public:
    enum class State { kLoading, kPlaying, kFinished, kFailed };

    MoviePlayer(const std::string& url, ColorRGBAf background, MovieScalingMode scalingMode);
    ~MoviePlayer() override;

    /// Catches up with the clock. The movie stands still while it has to wait for its data.
    State Update();
    /// In seconds.
    double GetPosition() const { return m_Position; }
    /// Why it failed.
    std::string GetError() const { return m_Decoder.GetProgress().error; }

    void Draw(Canvas& canvas) const override;
    bool IsAnimated() const override { return true; }
    bool HandleTap(Vector2f, Vector2f) override { return true; }

private:
    void PlaySound(MovieSound sound);

    MovieDecoder m_Decoder;
    ColorRGBA32 m_Background;
    MovieScalingMode m_ScalingMode;
    std::optional<MovieFrame> m_Frame;
    std::optional<double> m_LastUpdateTime;  ///< Nothing while it is loading.
    double m_Position = 0;

    bool m_HasAudio;                        ///< Whether the host's audio could be started.
    std::optional<uint32_t> m_SoundDevice;  ///< Opened for the first sound; 0 if that failed.
};

}  // namespace vexil
