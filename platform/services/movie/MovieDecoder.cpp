#include "platform/services/movie/MovieDecoder.h"

#include <algorithm>

namespace vexil {

// Enough to bridge the distance at which files store a picture and its sound.
constexpr size_t kMostFrames = 40;
constexpr size_t kMostSounds = 400;

MovieDecoder::MovieDecoder(std::string url) : m_Thread([this, url = std::move(url)] { Run(url); }) {}

MovieDecoder::~MovieDecoder() {
    {
        const std::lock_guard lock(m_Mutex);
        m_IsCancelled = true;
    }
    m_Taken.notify_one();
    m_Thread.join();
}

template <class Piece>
void MovieDecoder::Add(std::deque<Piece>& queue, Piece piece) {
    const std::lock_guard lock(m_Mutex);
    m_Progress.decodedUntil = std::max(m_Progress.decodedUntil, piece.endTime);
    // A piece with a damaged time stamp must not hold up what follows it.
    if (!queue.empty()) queue.back().time = std::min(queue.back().time, piece.time);
    queue.push_back(std::move(piece));
}

bool MovieDecoder::WaitForRoom() {
    std::unique_lock lock(m_Mutex);
    m_Taken.wait(lock,
                 [&] { return m_IsCancelled || (m_Frames.size() < kMostFrames && m_Sounds.size() < kMostSounds); });
    return !m_IsCancelled;
}

void MovieDecoder::Run(const std::string& url) {
    std::string error;
    try {
        MovieReader reader(url, m_IsCancelled,
                           {.addFrame = [this](MovieFrame frame) { Add(m_Frames, std::move(frame)); },
                            .addSound = [this](MovieSound sound) { Add(m_Sounds, std::move(sound)); }});
        while (WaitForRoom() && reader.ReadPacket()) continue;
    } catch (const std::exception& failure) {
        error = failure.what();
    }
    const std::lock_guard lock(m_Mutex);
    m_Progress.hasEnded = true;
    m_Progress.error = error;
}

MovieDecoder::Progress MovieDecoder::GetProgress() const {
    const std::lock_guard lock(m_Mutex);
    return m_Progress;
}

std::optional<MovieFrame> MovieDecoder::TakeFrame(double time) {
    const std::lock_guard lock(m_Mutex);
    std::optional<MovieFrame> due;
    for (; !m_Frames.empty() && m_Frames.front().time <= time; m_Frames.pop_front()) due = std::move(m_Frames.front());
    m_Taken.notify_one();
    return due;
}

std::optional<MovieSound> MovieDecoder::TakeSound(double time) {
    const std::lock_guard lock(m_Mutex);
    if (m_Sounds.empty() || m_Sounds.front().time >= time) return std::nullopt;
    MovieSound next = std::move(m_Sounds.front());
    m_Sounds.pop_front();
    m_Taken.notify_one();
    return next;
}

}  // namespace vexil
