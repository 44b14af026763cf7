#include "platform/services/movie/MovieDecoder.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace vexil {

constexpr size_t kMostFrames = 40;
/// With too little sound, a file on the disk is read on for it before more pictures are decoded, which may be slow. A
/// server may be slower still, so what it has sent is decoded at once.
constexpr size_t kMostFramesBeforeSound = 1;
constexpr size_t kMostSounds = 400;
/// In seconds, a little more than the player's lead. With less, the file is read on even if there are enough frames.
constexpr double kLeastSound = 0.4;
/// How long a cancelled thread is waited for. It takes longer only to look up a host's name, which nothing interrupts,
/// and then ends by itself.
constexpr std::chrono::milliseconds kLongestFarewell{100};

struct MovieDecoder::Shared {
    void Run(const std::string& url);
    bool LacksSound() const { return sounds.empty() || sounds.back().endTime - sounds.front().time < kLeastSound; }
    /// False if the decoder is gone.
    bool WaitForRoom(bool mayBringSound);
    template <class Piece>
    void Add(std::deque<Piece>& queue, Piece piece);

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<MovieFrame> frames;
    std::deque<MovieSound> sounds;
    size_t frameLimit = kMostFrames;
    size_t frameLimitBeforeSound = kMostFrames;
    Progress progress;
    std::atomic<bool> isCancelled = false;
};

MovieDecoder::MovieDecoder(std::string url) : m_Shared(std::make_shared<Shared>()) {
    std::thread([shared = m_Shared, url = std::move(url)] { shared->Run(url); }).detach();
}

MovieDecoder::~MovieDecoder() {
    std::unique_lock lock(m_Shared->mutex);
    m_Shared->isCancelled = true;
    m_Shared->changed.notify_all();
    m_Shared->changed.wait_for(lock, kLongestFarewell, [&] { return m_Shared->progress.hasEnded; });
}

template <class Piece>
void MovieDecoder::Shared::Add(std::deque<Piece>& queue, Piece piece) {
    const std::lock_guard lock(mutex);
    progress.decodedUntil = std::max(progress.decodedUntil, piece.endTime);
    // A piece with a damaged time stamp must not hold up what follows it.
    if (!queue.empty()) queue.back().time = std::min(queue.back().time, piece.time);
    queue.push_back(std::move(piece));
}

bool MovieDecoder::Shared::WaitForRoom(bool mayBringSound) {
    std::unique_lock lock(mutex);
    progress.isReady |= progress.decodedUntil > 0 && !(mayBringSound && LacksSound());
    changed.wait(lock, [&] {
        const bool needsSound = mayBringSound && LacksSound();
        frameLimit = needsSound ? frameLimitBeforeSound : kMostFrames;
        return isCancelled || needsSound || (frames.size() < frameLimit && sounds.size() < kMostSounds);
    });
    return !isCancelled;
}

void MovieDecoder::Shared::Run(const std::string& url) {
    std::string error;
    try {
        MovieReader reader(url, isCancelled,
                           {.addFrame = [this](MovieFrame frame) { Add(frames, std::move(frame)); },
                            .addSound = [this](MovieSound sound) { Add(sounds, std::move(sound)); },
                            .hasRoomForFrames =
                                [this] {
                                    const std::lock_guard lock(mutex);
                                    return frames.size() < frameLimit;
                                }});
        if (!MovieReader::IsRemote(url)) frameLimitBeforeSound = kMostFramesBeforeSound;
        while (WaitForRoom(reader.MayBringSound()) && reader.ReadPacket()) continue;
    } catch (const std::exception& failure) {
        error = failure.what();
    }
    const std::lock_guard lock(mutex);
    progress.hasEnded = true;
    progress.error = error;
    changed.notify_all();
}

MovieDecoder::Progress MovieDecoder::GetProgress() const {
    const std::lock_guard lock(m_Shared->mutex);
    return m_Shared->progress;
}

std::optional<MovieFrame> MovieDecoder::TakeFrame(double time) {
    const std::lock_guard lock(m_Shared->mutex);
    std::deque<MovieFrame>& frames = m_Shared->frames;
    std::optional<MovieFrame> due;
    for (; !frames.empty() && frames.front().time <= time; frames.pop_front()) due = std::move(frames.front());
    // Sound that nobody takes must not hold up the pictures.
    std::deque<MovieSound>& sounds = m_Shared->sounds;
    while (sounds.size() >= kMostSounds && sounds.front().endTime <= time) sounds.pop_front();
    m_Shared->changed.notify_all();
    return due;
}

std::optional<MovieSound> MovieDecoder::TakeSound(double time) {
    const std::lock_guard lock(m_Shared->mutex);
    std::deque<MovieSound>& sounds = m_Shared->sounds;
    if (sounds.empty() || sounds.front().time >= time) return std::nullopt;
    MovieSound next = std::move(sounds.front());
    sounds.pop_front();
    m_Shared->changed.notify_all();
    return next;
}

}  // namespace vexil
