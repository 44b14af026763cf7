/*
 * Checks the figures that congestion control rests on: gaps in the datagram numbers, the arrival
 * rate and the sum over the last second.
 */
#include <gmock/gmock.h>

#include "transport/reliability/ArrivalMonitor.h"
#include "transport/reliability/ConnectionStatistics.h"

namespace vexil::net {
namespace {

TEST(ArrivalMonitor, ReportsGapsUpToALimit) {
    ArrivalMonitor monitor(Uint24::kMax - 1);
    // From 0xFFFFFE on, number 2 skips 0xFFFFFE, 0xFFFFFF, 0 and 1, which makes 4. Number 1005
    // skips 4 to 1004, which is 1001 but reported as 1000. Number 51007 would skip 50,001 and is
    // refused.
    for (const auto& [number, skipped] : {std::pair<uint32_t, std::optional<uint32_t>>{2, 4},
                                          {3, 0},
                                          {1, 0},
                                          {1005, 1000},
                                          {51007, std::nullopt},
                                          {1006, 0}}) {
        EXPECT_EQ(monitor.OnGotPacket(number, false, 0, 10), skipped) << number;
    }
}

TEST(ArrivalMonitor, TheRateIsThatOfTheLinkAlsoWhenDatagramsComeInGroups) {
    for (const uint32_t group : {1, 10}) {
        ArrivalMonitor monitor;
        // One a millisecond, with a pause in which there was nothing to send.
        for (uint32_t i = 0; i < 1000; ++i) {
            // The pause before datagram 500 is announced by the `false` below. If it counted, the
            // rate would fall from 1 byte a microsecond to about 0.17.
            const TimeUS pause = i < 500 ? 0 : 5'000'000;
            monitor.OnGotPacket(i, i != 0 && i != 500, 1'000'000 + pause + i / group * group * 1000, 1000);
        }
        EXPECT_NEAR(monitor.GetArrivalRate(), 1, 0.1) << group;
    }
}

TEST(MetricTracker, ASampleCountsForExactlyOneSecond) {
    MetricTracker metric;
    metric.Push(0, 100);
    EXPECT_EQ(metric.GetLastSecond(1'000'000), 100u);
    EXPECT_EQ(metric.GetLastSecond(1'000'001), 0u);
    EXPECT_EQ(metric.GetTotal(), 100u);
}

}  // namespace
}  // namespace vexil::net
