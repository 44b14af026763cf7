#include "transport/reliability/ArrivalMonitor.h"

#include <algorithm>
#include <span>

namespace vexil::net {
namespace {

constexpr uint32_t kMaxReportedGap = 1000;
constexpr uint32_t kMaxBelievableGap = 50'000;
constexpr TimeUS kEarliestReport = 10'000;
/// A sample this many times above or below the median is an outlier.
constexpr double kOutlierFactor = 8;

}  // namespace

std::optional<uint32_t> ArrivalMonitor::OnGotPacket(Uint24 number, bool isContinuousSend, TimeUS now, size_t bytes) {
    uint32_t skipped = 0;
    if (number == m_Expected || number.IsNewerThan(m_Expected)) {
        skipped = number.StepsFrom(m_Expected);
        if (skipped > kMaxBelievableGap) return std::nullopt;
        m_Expected = number + 1;
    }

    if (now > m_LastArrival) {
        const double rate = static_cast<double>(bytes) / static_cast<double>(now - m_LastArrival);
        if (isContinuousSend) m_Rates[m_RatesWritten++ % kSampleCount] = rate;
        m_LastArrival = now;
    }
    return std::min(skipped, kMaxReportedGap);
}

// Quickselect that stops at whichever of the two middle samples it meets first.
double ArrivalMonitor::FindMedian(Samples samples) {
    std::span<double> candidates = samples;
    for (size_t discardedBelow = 0;;) {
        const double pivot = candidates[0];
        Samples lower, upper;
        size_t lowerCount = 0, upperCount = 0;
        for (size_t i = 1; i < candidates.size(); ++i) {
            // Equal samples go to the two sides in turn, so that they too are halved.
            const bool isLower = candidates[i] < pivot || (candidates[i] == pivot && i % 2 == 0);
            (isLower ? lower[lowerCount++] : upper[upperCount++]) = candidates[i];
        }

        const size_t rank = discardedBelow + lowerCount;
        if (rank == kSampleCount / 2 || rank == kSampleCount / 2 - 1) return pivot;

        const bool isInLower = rank > kSampleCount / 2;
        candidates = candidates.first(isInLower ? lowerCount : upperCount);
        std::copy_n((isInLower ? lower : upper).begin(), candidates.size(), candidates.begin());
        if (!isInLower) discardedBelow = rank + 1;
    }
}

double ArrivalMonitor::GetArrivalRate() const {
    if (m_RatesWritten < kSampleCount) return 0;

    const double median = FindMedian(m_Rates);
    double sum = 0;
    int count = 0;
    for (const double rate : m_Rates) {
        if (rate < median / kOutlierFactor || rate >= median * kOutlierFactor) continue;
        sum += rate;
        ++count;
    }
    return count == 0 ? 0 : sum / count;
}

double ArrivalMonitor::OnSendAckGetArrivalRate(TimeUS now) const {
    return now > kEarliestReport ? GetArrivalRate() : 0;
}

}  // namespace vexil::net
