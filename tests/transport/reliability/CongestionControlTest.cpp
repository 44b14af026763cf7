#include "transport/reliability/CongestionControl.h"

#include <gmock/gmock.h>

#include <cmath>

#include "transport/reliability/ArrivalMonitor.h"
#include "transport/reliability/ConnectionStatistics.h"

namespace vexil::net {
namespace {

constexpr size_t kMTU = 1000;

/// Out of slow start, at that many microseconds per byte.
CongestionControl Paced(double sendPeriod) {
    CongestionControl control(kMTU);
    control.OnAck({.arrivalRate = 1 / sendPeriod});
    control.OnNak();
    return control;
}

/// Sends and acknowledges just enough datagrams to end a block, each with a round trip longer by `step`.
void RunBlock(CongestionControl& control, int step) {
    for (int i = 0; i <= 33; ++i) {
        const Uint24 number = control.GetNextDatagramSequenceNumber();
        control.OnAck({.datagramNumber = number, .roundTrip = TimeUS(10'000 + i * step), .isContinuousSend = true});
    }
}

TEST(CongestionControl, SlowStartGrowsWithWhatIsAcknowledgedAndEndsOnlyWithARate) {
    CongestionControl control(kMTU);
    EXPECT_EQ(control.GetTransmissionBandwidth(0, 500), 1500u);
    control.OnAck({.acknowledgedBytesTotal = 7000});
    EXPECT_EQ(control.GetTransmissionBandwidth(0, 500), 6500u);
    EXPECT_EQ(control.GetTransmissionBandwidth(0, 9000), 0u);

    for (const double rate : {0.0, -1.0, std::nan(""), HUGE_VAL}) {
        control.OnAck({.arrivalRate = rate, .acknowledgedBytesTotal = 1e9});
        control.OnNak();
        EXPECT_EQ(control.GetTransmissionBandwidth(0, 0), 512 * kMTU) << rate;
    }
    control.OnAck({.arrivalRate = 0.5, .acknowledgedBytesTotal = 1e9});
    EXPECT_EQ(control.GetBytesPerSecondLimit(), 500'000u);
}

TEST(CongestionControl, UnspentBudgetLapsesAndOverspendingIsOwed) {
    CongestionControl control = Paced(100);
    EXPECT_EQ(control.GetTransmissionBandwidth(10'000, 0), 100u);
    EXPECT_EQ(control.GetTransmissionBandwidth(10'000, 0), 100u);
    control.OnSendBytes(230);
    EXPECT_EQ(control.GetTransmissionBandwidth(10'000, 0), 0u);
    EXPECT_EQ(control.GetTimeUntilBandwidth(0), 3100u);
    EXPECT_EQ(control.GetTransmissionBandwidth(10'000, 0), 70u);

    EXPECT_EQ(Paced(1e-38).GetTransmissionBandwidth(10'000, 0), size_t{INT32_MAX});
    EXPECT_EQ(Paced(1e9).GetSendPeriod(), 500);
}

TEST(CongestionControl, EachBlockAdjustsThePeriodOnceByLossOrByTheTrendOfRoundTrips) {
    for (const auto& [step, naks, factor] : {std::tuple{0, 0, 0.99}, {100, 0, 1.04}, {-100, 0, 1.0}, {0, 2, 1.04}}) {
        CongestionControl control = Paced(1);
        for (int i = 0; i < naks; ++i) control.OnNak();
        RunBlock(control, step);
        EXPECT_NEAR(control.GetSendPeriod(), factor, 1e-5) << step << " " << naks;
    }
    CongestionControl slowest = Paced(500);
    RunBlock(slowest, 0);
    EXPECT_DOUBLE_EQ(slowest.GetSendPeriod(), 490);
}

TEST(ArrivalMonitor, ReportsGapsUpToALimit) {
    ArrivalMonitor monitor(Uint24::kMax - 1);
    for (const auto& [number, skipped] : {std::pair<uint32_t, std::optional<uint32_t>>{2, 4},
                                          {3, 0},
                                          {1, 0},
                                          {1005, 1000},
                                          {51007, std::nullopt},
                                          {1006, 0}}) {
        EXPECT_EQ(monitor.OnGotPacket(number, false, 0, 10), skipped) << number;
    }
}

TEST(ArrivalMonitor, TheRateIsTheMeanOf64SamplesWithoutTheOutliers) {
    ArrivalMonitor monitor;
    TimeUS now = 0;
    for (uint32_t i = 0; i < 64; ++i) {
        EXPECT_EQ(monitor.GetArrivalRate(), 0);
        const size_t bytes = i % 16 == 0 ? 90'000 : i % 16 == 1 ? 1 : i % 2 ? 100 : 300;
        monitor.OnGotPacket(i, true, now += 100, bytes);
    }
    EXPECT_DOUBLE_EQ(monitor.GetArrivalRate(), 2);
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
