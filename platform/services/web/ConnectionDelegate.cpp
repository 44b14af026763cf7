/*
 * Collects a response in memory and estimates how long the rest will take. The fields are updated
 * before a subclass hears of it through OnData or OnFinished. Both hooks run without the lock, so
 * they may take it themselves.
 */
#include "platform/services/web/ConnectionDelegate.h"

#include <algorithm>
#include <limits>

#include "base/Clock.h"

namespace vexil {

/// A download that is longer gets its memory at once: to grow it, all that has arrived would be copied within a frame.
constexpr uint64_t kQuickToCopy = 1 << 20;

void ConnectionDelegate::DidReceiveResponse(uint64_t expectedLength) {
    if (expectedLength > kQuickToCopy) {
        const std::lock_guard lock(dataMutex);
        data.reserve(std::min(expectedLength, mostBytes));
    }
    estimatedSize = expectedLength;
    uploadFinished = true;
}

void ConnectionDelegate::DidReceiveData(std::span<const uint8_t> chunk) {
    {
        const std::lock_guard lock(dataMutex);
        // Doubling keeps copies rare when the length was unknown or too low: with room for 100
        // bytes, 90 held and 20 arriving, it reserves 220.
        if (data.capacity() < data.size() + chunk.size()) data.reserve(chunk.size() + 2 * data.capacity());
        data.insert(data.end(), chunk.begin(), chunk.end());
    }
    eta = EstimateDownloadTimeLeft(data.size(), estimatedSize, startTime);
    OnData();
}

void ConnectionDelegate::DidFail(std::string description) {
    error = std::move(description);
    finished = true;
    OnFinished();
}

void ConnectionDelegate::DidFinishLoading() {
    finished = true;
    OnFinished();
}

float EstimateDownloadTimeLeft(uint64_t received, uint64_t expected, double startTime) {
    constexpr double kShortestTime = 0.1;
    if (received == 0) return std::numeric_limits<float>::infinity();
    const double rate = received / std::max(TimeSinceLaunch() - startTime, kShortestTime);
    // 300 of 1200 bytes in 2 s leave 6 s; an unknown length, 0, gives 0.
    return static_cast<float>((std::max(expected, received) - received) / rate);
}

}  // namespace vexil
