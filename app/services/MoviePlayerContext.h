#pragma once

#include "platform/RunLoopSource.h"
#include "platform/services/movie/MoviePlayer.h"

namespace vexil {

struct MovieSettings {
    std::string url;  ///< A path, or a file, http or https address.
    ColorRGBAf backgroundColor{0, 0, 0, 1};
    MovieScalingMode scalingMode = MovieScalingMode::kAspectFit;
    bool cancelOnTouch = false;
};

/// Plays one movie over the game, which is paused from its construction until the movie has ended, failed or been
/// stopped. A movie that follows another closely waits a moment. Main thread only.
class MoviePlayerContext : private RunLoopSource {
public:
    /// Stops any other movie.
    explicit MoviePlayerContext(MovieSettings settings);
    ~MoviePlayerContext() override;

    static bool IsPlaying();
    void Stop();

    /// Null before the movie has started and after it has ended.
    const MoviePlayer* GetMoviePlayer() const { return m_MoviePlayer.get(); }

protected:
    enum class Style { kPreloaded, kImmediate };

    MoviePlayerContext(MovieSettings settings, Style style);

private:
    class CancelMovieView;

    void Poll() override;
    void ActuallyStartTheMovie();
    void MoviePreloadDidFinish();
    void OfferCancelling();
    void Finish();

    MovieSettings m_Settings;
    Style m_Style;
    double m_StartTime;  ///< When the player is to be made.
    bool m_IsPreloaded = false;
    std::unique_ptr<MoviePlayer> m_MoviePlayer;
    std::unique_ptr<CancelMovieView> m_CancelView;
};

/// Starts at once, can be cancelled while it still loads, and takes an open keyboard off the screen meanwhile.
class MoviePlayerContext_OS_3_2 final : public MoviePlayerContext {
public:
    explicit MoviePlayerContext_OS_3_2(MovieSettings settings)
        : MoviePlayerContext(std::move(settings), Style::kImmediate) {}
};

}  // namespace vexil
