/*
 * Plays a movie while the game is paused, with `gPlaying` naming the one context in charge. The
 * constructor takes over from any other context, and `Poll` then starts the player when its time
 * has come, watches its state and looks for a cancelling touch. Each ending, be it a stop, a
 * failure or destruction, goes through `Finish`, which gives the pause back.
 */
#include "app/services/MoviePlayerContext.h"

#include "app/PlayerEntryPoints.h"
#include "base/Clock.h"
#include "base/Log.h"
#include "platform/overlay/Keyboard.h"

namespace vexil {
namespace {

// In seconds.
constexpr double kShortestGap = 0.75;
constexpr double kGapMargin = 0.1;
/// So that the tap which started a movie does not also end it.
constexpr double kCancelDelay = 0.5;

MoviePlayerContext* gPlaying = nullptr;
double gLastEndTime = 0;

}  // namespace

/// Lies unseen over the movie and notes a touch.
class MoviePlayerContext::CancelMovieView final : public Overlay {
public:
    CancelMovieView() { Present(); }

    bool IsCancelled() const { return m_IsCancelled; }

private:
    void Draw(Canvas&) const override {}

    bool HandleTap(Vector2f, Vector2f) override {
        // Counted from the making of this view, not of the movie. Once set, it stays set until
        // `Poll` sees it.
        m_IsCancelled |= TimeSinceLaunch() - m_MovieStartTime >= kCancelDelay;
        return true;
    }

    void HandleKey(OverlayKey key) override {
        if (key == OverlayKey::kEscape) HandleTap({}, {});
    }

    double m_MovieStartTime = TimeSinceLaunch();
    bool m_IsCancelled = false;
};

MoviePlayerContext::MoviePlayerContext(MovieSettings settings)
    : MoviePlayerContext(std::move(settings), Style::kPreloaded) {}

MoviePlayerContext::MoviePlayerContext(MovieSettings settings, Style style)
    : m_Settings(std::move(settings)), m_Style(style) {
    // Must come before the next line: the other movie's `Finish` sets `gLastEndTime`, so this one
    // keeps its distance from it.
    if (gPlaying) gPlaying->Stop();
    m_StartTime = gLastEndTime + kShortestGap + kGapMargin;
    if (m_Style == Style::kImmediate) DetachKeyboardView();
    gPlaying = this;
    // Takes the touches while the movie waits: the game would get them afterwards.
    m_CancelView = std::make_unique<CancelMovieView>();
    PlayerSetPaused(PauseReason::kMovie, true);
    // If the last movie ended at 10.0, one made at 10.5 waits until 10.85, and one made at 10.8
    // starts here. The pause is set before, since a failed start takes it back within this call.
    if (m_Style == Style::kImmediate || TimeSinceLaunch() - gLastEndTime >= kShortestGap) ActuallyStartTheMovie();
}

MoviePlayerContext::~MoviePlayerContext() {
    Finish();
}

bool MoviePlayerContext::IsPlaying() {
    return gPlaying != nullptr;
}

void MoviePlayerContext::ActuallyStartTheMovie() {
    try {
        m_MoviePlayer =
            std::make_unique<MoviePlayer>(m_Settings.url, m_Settings.backgroundColor, m_Settings.scalingMode);
    } catch (const std::exception& failure) {
        LogError(failure.what());
        return Finish();
    }
    // Drops the view that only held off touches during the wait. A preloaded movie gets a new one
    // after loading, an immediate one right here.
    m_CancelView.reset();
    if (m_Style == Style::kImmediate) OfferCancelling();
}

void MoviePlayerContext::OfferCancelling() {
    if (m_Settings.cancelOnTouch) m_CancelView = std::make_unique<CancelMovieView>();
}

void MoviePlayerContext::MoviePreloadDidFinish() {
    m_IsPreloaded = true;
    if (m_Style != Style::kPreloaded) return;
    PrintConsole("-> moviePreloadDidFinish()\n");
    OfferCancelling();
}

void MoviePlayerContext::Poll() {
    if (gPlaying != this) return;
    // Touches during the wait don't cancel, as this returns before looking at the view.
    if (!m_MoviePlayer) {
        if (TimeSinceLaunch() >= m_StartTime) ActuallyStartTheMovie();
        return;
    }
    if (m_CancelView && m_CancelView->IsCancelled()) {
        PrintConsole("-> moviePlayBackCancelled()\n");
        return Stop();
    }

    const MoviePlayer::State state = m_MoviePlayer->Update();
    if (state != MoviePlayer::State::kLoading && !m_IsPreloaded) MoviePreloadDidFinish();
    if (state == MoviePlayer::State::kFinished) {
        Stop();
    } else if (state == MoviePlayer::State::kFailed) {
        // The error is read before `Finish` destroys the player.
        LogError("The movie could not be played: " + m_MoviePlayer->GetError());
        Finish();
    }
}

void MoviePlayerContext::Stop() {
    if (m_MoviePlayer && m_Style == Style::kPreloaded) PrintConsole("-> moviePlayBackDidFinish()\n");
    Finish();
}

void MoviePlayerContext::Finish() {
    // Lets `Stop` and the destructor both end up here, and keeps a context that was replaced from
    // ending its successor.
    if (gPlaying != this) return;
    gPlaying = nullptr;
    gLastEndTime = TimeSinceLaunch();
    m_CancelView.reset();
    m_MoviePlayer.reset();
    if (m_Style == Style::kImmediate) AttachKeyboardView();
    // Last, because the scripts that hear of it may start the next movie.
    PlayerSetPaused(PauseReason::kMovie, false);
}

}  // namespace vexil
