#include "transport/reliability/CongestionControl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/math/Scalar.h"

namespace vexil::net {
namespace {

// Where a value was found by trial, that was on simulated links: with and without loss, jitter, a long way, a short or
// a long queue, and others who share them.

/// The usual beginning on the internet, which next to no link chokes on.
constexpr double kInitialDatagrams = 10;
/// With fewer, the link stands idle while their acknowledgements are on the way.
constexpr double kMinDatagrams = 4;
/// 2,000 bytes a second, so that no datagram is held back for as long as a second.
constexpr double kMinRate = 0.002;

/// The smallest factor that still doubles the rate in each round of the start: 2 / ln 2.
constexpr double kStartGain = 2.89;
/// By trial: at 0.8, a link with much loss and jitter stays at a trickle.
constexpr double kDrainGain = 0.5;
/// What a probe tries, and the least growth for which the start goes on. The queue that it leaves, a quarter of what
/// the link holds, is gone after half a round of draining.
constexpr double kProbeGain = 1.25;
/// So that a window which is too small for the link shows. By trial: 1.25 is too little where 30 % are lost.
constexpr double kProbeWindowGain = 1.5;
/// It at most doubles what is sent, in case the losses are a flood's after all.
constexpr double kMaxLossToMakeUp = 0.5;
/// In datagrams. With it, the share below is passed by the sixth loss in a row of them, not by the first.
constexpr double kLossMemory = 256;

/// Datagrams that take so much longer than the link does are in a queue, unless jitter explains it. A busy computer
/// takes a few milliseconds to answer. Jitter delays each datagram by another time; by trial, 4 spreads are too few.
constexpr TimeUS kQueueTime = 4000;
constexpr TimeUS kSpreadsOfJitter = 8;
/// Probing a full link with a short queue costs between 1 and 2 % anyway.
constexpr double kMaxOverflowShare = 0.02;
/// Less than what was delivered, so that the queue which has overflowed drains.
constexpr double kBackOffGain = 0.9;
/// The least that a round leaves of the rate. The link may merely have stood still. By trial: without it, a link that
/// loses a quarter is a third slower.
constexpr double kMinRoundShare = 0.7;

/// The other side may take this long to acknowledge: the pause between two of its passes.
constexpr double kAckDelay = 10'000;

/// One or two may bring no growth by chance.
constexpr int kRoundsWithoutGrowth = 3;
/// With the probe and the drain after it, they make eight.
constexpr int kCruiseRounds = 6;
/// In rounds: from one probe until the next has been answered.
constexpr uint64_t kRateMemory = 10;
/// In the first, datagrams from before it are still on the link.
constexpr int kMeasureRounds = 2;
/// A measurement costs about a round trip, which is little in so long a time.
constexpr TimeUS kMeasureInterval = 10'000'000;
/// The same when there is reason to think that the way has changed.
constexpr TimeUS kDoubtInterval = 1'000'000;

/// So many acknowledgements in a row, each so long after the one before, are those of an application that is loading
/// and takes a datagram a second. They say nothing about the link.
constexpr int kHaltsOfLoading = 3;
constexpr TimeUS kHalt = 900'000;

/// A longer pause between two passes earns no more than this one, which is that of a peer with nothing to do.
constexpr TimeUS kMaxEarningTime = 100'000;
/// It is not worth waking up for less than a millisecond's budget.
constexpr double kMinPause = 1000;

}  // namespace

uint64_t CongestionControl::GetBytesPerSecondLimit() const {
    return IsStarting() ? 0 : SaturatingCast<uint64_t>(GetRate() * 1'000'000);
}

double CongestionControl::GetRate() const {
    if (IsStarting()) {
        const double initial = kInitialDatagrams * static_cast<double>(m_MTU) / std::max<double>(m_RoundTrip, 1);
        return kStartGain * std::max(GetBandwidth(), initial);
    }
    double gain = 1;
    if (m_Phase == Phase::Drain) gain = kDrainGain;
    if (m_Phase == Phase::Probe) gain = kProbeGain / GetArrivingShare();
    return std::max(gain * GetBandwidth(), kMinRate);
}

double CongestionControl::GetArrivingShare() const {
    return 1 - std::min(m_LossShare, kMaxLossToMakeUp);
}

size_t CongestionControl::GetWindow() const {
    const double least = (IsStarting() ? kInitialDatagrams : kMinDatagrams) * static_cast<double>(m_MTU);
    if (m_IsSilent) return SaturatingCast<size_t>(least);
    if (m_Phase == Phase::Measure) return SaturatingCast<size_t>(std::max(GetBytesOnLink() / 2, least));

    // Lost datagrams count as under way too, until the loss is noticed.
    const double gain = (IsStarting() || m_Phase == Phase::Probe ? kProbeWindowGain : 1) / GetArrivingShare();
    return SaturatingCast<size_t>(std::max(gain * GetBandwidth() * GetWindowTime(), least));
}

// Room for what the link holds, and for as much again or for its jitter.
double CongestionControl::GetWindowTime() const {
    const auto roundTrip = static_cast<double>(m_RoundTrip);
    return roundTrip + std::max(roundTrip, 4 * static_cast<double>(m_RoundTrips.GetSpread())) + kAckDelay;
}

size_t CongestionControl::EarnBudget(TimeUS now) {
    const TimeUS elapsed = std::min(now - std::min(m_EarnTime, now), kMaxEarningTime);
    m_EarnTime = now;
    m_Budget = std::min(m_Budget, 0.0) + static_cast<double>(elapsed) * GetRate();

    const size_t room = GetWindow() - std::min(GetWindow(), m_BytesUnderWay);
    return std::min(room, SaturatingCast<size_t>(std::max(m_Budget, 0.0)));
}

std::optional<TimeUS> CongestionControl::GetTimeUntilBudget() const {
    if (m_BytesUnderWay >= GetWindow()) return std::nullopt;
    return SaturatingCast<TimeUS>(std::max(std::ceil(-m_Budget / GetRate()), kMinPause));
}

CongestionControl::Departure CongestionControl::OnSend(size_t bytes, TimeUS now) {
    // The time in which nothing was under way is not the link's.
    if (m_BytesUnderWay == 0) m_DeliveryTime = now;
    m_BytesUnderWay += bytes;
    m_Budget -= static_cast<double>(bytes);
    const bool isTrial = IsStarting() || m_Phase == Phase::Probe;
    return {now, bytes, m_DeliveredBytes, m_DeliveryTime, isTrial, m_DeliveredBytes < m_IdleEnd};
}

void CongestionControl::OnAck(const Departure& departure, bool wasThoughtLost, TimeUS now) {
    if (wasThoughtLost) {
        m_OverflowShare = std::max(m_OverflowShare - 1 / kLossMemory, 0.0);
    } else {
        m_BytesUnderWay -= departure.bytes;
    }
    m_DeliveredBytes += departure.bytes;
    m_DeliveryTime = now;
    m_LossShare -= m_LossShare / kLossMemory;
    m_OverflowShare -= m_OverflowShare / kLossMemory;
    const bool wasSilent = std::exchange(m_IsSilent, false);
    const TimeUS pause = now - std::exchange(m_AckTime, now);
    m_Halts = wasSilent && pause > kHalt ? m_Halts + 1 : 0;
    if (m_Halts > 0) m_LostInRound = 0;  // By an outage, not by a flood.
    if (m_Halts >= kHaltsOfLoading) StartAgain();

    LearnRoundTrip(std::max<TimeUS>(now - departure.time, 1));
    // The datagram was sent after the time from which this counts, so the span is a round trip at least.
    const double rate = static_cast<double>(m_DeliveredBytes - departure.deliveredBytes) /
                        std::max<double>(now - departure.deliveryTime, 1);
    if (!departure.isLinkIdle || rate > GetBandwidth()) {
        // Without a trial, more than is known can only be an error of measurement.
        LearnRate(departure.isTrial ? rate : std::min(rate, GetBandwidth()));
    }

    if (departure.deliveredBytes >= m_RoundEnd) EndRound(departure.isLinkIdle, now);
    if (m_Phase == Phase::Drain && static_cast<double>(m_BytesUnderWay) <= GetBytesOnLink()) {
        Enter(Phase::Cruise, kCruiseRounds);
    }
}

void CongestionControl::OnLoss(const Departure& departure) {
    m_BytesUnderWay -= departure.bytes;
    m_LostInRound += static_cast<double>(departure.bytes);
    const TimeUS explained = std::max(kQueueTime, kSpreadsOfJitter * m_RoundTrips.GetSpread());
    double& share = m_RoundTrips.GetSmoothed() > m_RoundTrip + explained ? m_OverflowShare : m_LossShare;
    share += (1 - share) / kLossMemory;
}

void CongestionControl::LearnRoundTrip(TimeUS roundTrip) {
    for (TimeUS* shortest : {&m_RoundTrip, &m_NextRoundTrip, &m_ShortestInRound}) {
        if (*shortest == 0 || roundTrip < *shortest) *shortest = roundTrip;
    }
}

void CongestionControl::LearnRate(double rate) {
    while (!m_Rates.empty() && m_Rates.back().rate <= rate) m_Rates.pop_back();
    m_Rates.push_back({m_Round, rate});
    while (m_Rates.front().round + kRateMemory < m_Round) m_Rates.pop_front();
}

void CongestionControl::BackOff(TimeUS roundTime) {
    const double delivered = static_cast<double>(m_DeliveredBytes - m_RoundEnd) / std::max<double>(roundTime, 1);
    const double rate = std::clamp(delivered, kMinRoundShare * GetBandwidth(), GetBandwidth());
    m_Rates.clear();
    LearnRate(kBackOffGain * rate);
    m_OverflowShare = 0;
}

void CongestionControl::EndRound(bool wasIdle, TimeUS now) {
    // A queue that has just filled up looks like jitter. But then more bytes are lost than arrive, and none that arrive
    // are quick. Of a few datagrams, as many may be lost by chance.
    const double arrived = std::max<double>(m_DeliveredBytes - m_RoundEnd, kMinDatagrams * m_MTU);
    const TimeUS usualJitter = std::max(kQueueTime, 2 * m_RoundTrips.GetSpread());
    const bool isFlooded = std::exchange(m_LostInRound, 0) > arrived && m_ShortestInRound > m_RoundTrip + usualJitter;
    const bool isOverflowing = m_OverflowShare > kMaxOverflowShare || isFlooded;
    // The first round of a cruise still tells of the drain before it.
    if (isOverflowing && m_Phase == Phase::Cruise && m_RoundsLeft < kCruiseRounds) BackOff(now - m_RoundStartTime);

    ++m_Round;
    m_RoundEnd = m_DeliveredBytes;
    m_RoundStartTime = now;

    // A queue of our own is no longer than the window, so the link is. Or others fill it: that will show.
    const TimeUS shortest = std::exchange(m_ShortestInRound, 0);
    const bool isMuchLonger = static_cast<double>(shortest) > GetWindowTime();
    if (isMuchLonger || (isOverflowing && shortest > m_RoundTrip + kQueueTime)) {
        m_NextMeasureTime = std::min(m_NextMeasureTime, now + kDoubtInterval);
    }
    if (isMuchLonger) m_RoundTrip = shortest;

    if (m_Phase == Phase::Start) {
        if (wasIdle && !isOverflowing) return;
        --m_RoundsLeft;
        if (GetBandwidth() >= m_BandwidthToBeat * kProbeGain) {
            m_BandwidthToBeat = GetBandwidth();
            m_RoundsLeft = kRoundsWithoutGrowth;
        }
        if (m_RoundsLeft == 0 || isOverflowing) {
            m_NextMeasureTime = now + kMeasureInterval;
            Enter(Phase::Drain, 1);
        }
        return;
    }

    if (m_Phase != Phase::Measure && now > m_NextMeasureTime) {
        m_NextMeasureTime = now + kMeasureInterval;
        // A link that is not kept busy is empty anyway.
        if (wasIdle) {
            m_RoundTrip = std::exchange(m_NextRoundTrip, 0);
        } else {
            m_NextRoundTrip = 0;
            return Enter(Phase::Measure, kMeasureRounds);
        }
    }
    if (--m_RoundsLeft > 0) return;
    switch (m_Phase) {
        case Phase::Cruise: return Enter(Phase::Probe, 1);
        case Phase::Probe: return Enter(Phase::Drain, 1);
        case Phase::Measure: m_RoundTrip = m_NextRoundTrip; [[fallthrough]];
        default: return Enter(Phase::Cruise, kCruiseRounds);
    }
}

void CongestionControl::StartAgain() {
    m_Rates.clear();
    m_BandwidthToBeat = m_LossShare = m_OverflowShare = 0;
    Enter(Phase::Start, kRoundsWithoutGrowth);
}

void CongestionControl::Enter(Phase phase, int rounds) {
    m_Phase = phase;
    m_RoundsLeft = rounds;
}

}  // namespace vexil::net
