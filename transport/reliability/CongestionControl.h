#pragma once

#include <optional>

#include "transport/reliability/RoundTripTimer.h"
#include "transport/system/Containers.h"
#include "transport/system/NetTime.h"

namespace vexil::net {

/// Decides how many bytes a connection may have under way, and how fast it may send them.
///
/// It keeps a model of the link, as BBR does: the highest rate at which datagrams were lately delivered, and the
/// shortest round trip. Sending at that rate with little more under way than fits the link fills it without a queue.
/// A link that merely loses datagrams is used in full. But what is lost while others wait in a queue was too much, and
/// the rate falls a little below what was delivered.
///
/// The rate doubles from one round trip to the next until that stops helping. From then on the connection tries a
/// higher rate for one round trip in eight, and lets the queue that this left drain. Connections on one link come to
/// share it, since one that has less gains more by trying, and loses less to a full queue.
class CongestionControl {
public:
    /// What was known when a datagram went out. Its acknowledgement tells the rest.
    struct Departure {
        TimeUS time = 0;
        size_t bytes = 0;
        uint64_t deliveredBytes = 0;  ///< All that had been delivered by then,
        TimeUS deliveryTime = 0;      ///< and when the last of it was, or the link stopped being empty.
        bool isTrial = false;         ///< It went out faster than the link was known to deliver.
        bool isLinkIdle = false;      ///< There was less to send than the link could take.
    };

    /// `mtu` is what a datagram may hold, without the IP and UDP headers.
    CongestionControl(size_t mtu, const RoundTripTimer& roundTrips) : m_MTU(mtu), m_RoundTrips(roundTrips) {}

    size_t GetMTU() const { return m_MTU; }
    /// Of the empty link; 0 before the first.
    TimeUS GetRoundTrip() const { return m_RoundTrip; }
    bool IsStarting() const { return m_Phase == Phase::Start; }
    /// 0 while starting.
    uint64_t GetBytesPerSecondLimit() const;

    /// How many bytes may be sent now. They may be overdrawn by one datagram, which is then owed; unspent ones lapse.
    size_t EarnBudget(TimeUS now);
    /// How long until something may be sent. Nothing when it takes an acknowledgement.
    std::optional<TimeUS> GetTimeUntilBudget() const;

    Departure OnSend(size_t bytes, TimeUS now);
    /// There was budget left, and nothing to spend it on.
    void OnIdle() { m_IdleEnd = m_DeliveredBytes + m_BytesUnderWay + 1; }
    void OnAck(const Departure& departure, bool wasThoughtLost, TimeUS now);
    void OnLoss(const Departure& departure);
    /// Nothing has been acknowledged for longer than it should take. Until something is, only a few datagrams go out.
    void OnSilence() { m_IsSilent = true; }

private:
    enum class Phase {
        Start,    ///< Grow as fast as acknowledgements allow.
        Drain,    ///< Send less, until the link's queue is empty.
        Cruise,   ///< Send what the link delivers.
        Probe,    ///< See whether it delivers more.
        Measure,  ///< Send next to nothing, to learn the round trip of the empty link.
    };

    struct RateSample {
        uint64_t round;
        double rate;
    };

    double GetRate() const;
    /// Of the bytes that are sent while there is no queue.
    double GetArrivingShare() const;
    size_t GetWindow() const;
    double GetWindowTime() const;
    double GetBytesOnLink() const { return GetBandwidth() * static_cast<double>(m_RoundTrip); }
    double GetBandwidth() const { return m_Rates.empty() ? 0 : m_Rates.front().rate; }

    void LearnRoundTrip(TimeUS roundTrip);
    void LearnRate(double rate);
    void BackOff(TimeUS roundTime);
    void EndRound(bool wasIdle, TimeUS now);
    void StartAgain();
    void Enter(Phase phase, int rounds);

    const size_t m_MTU;
    const RoundTripTimer& m_RoundTrips;

    // The model. Rates are in bytes per microsecond.
    Deque<RateSample> m_Rates;   ///< Of the latest rounds, each higher than all after it.
    TimeUS m_RoundTrip = 0;      ///< The shortest; 0 before the first.
    TimeUS m_NextRoundTrip = 0;  ///< The shortest since the last measurement began, which will take its place.
    TimeUS m_NextMeasureTime = 0;

    double m_LossShare = 0;      ///< Of the latest datagrams, lost though there was no queue;
    double m_OverflowShare = 0;  ///< and lost from a queue.

    uint64_t m_DeliveredBytes = 0;
    TimeUS m_DeliveryTime = 0;  ///< As in a departure.
    size_t m_BytesUnderWay = 0;
    uint64_t m_IdleEnd = 0;  ///< Until this much is delivered, acknowledgements tell of an idle link.

    // A round ends when a datagram that was sent in it is acknowledged.
    uint64_t m_Round = 0;
    uint64_t m_RoundEnd = 0;  ///< In delivered bytes.
    TimeUS m_RoundStartTime = 0;
    TimeUS m_ShortestInRound = 0;
    double m_LostInRound = 0;  ///< In bytes.

    Phase m_Phase = Phase::Start;
    int m_RoundsLeft = 0;  ///< Of the phase. In the start, how many rounds may yet pass without growth.
    double m_BandwidthToBeat = 0;
    bool m_IsSilent = false;
    TimeUS m_AckTime = 0;  ///< Of the latest acknowledgement.
    int m_Halts = 0;       ///< How many of the latest in a row came after a long silence.

    TimeUS m_EarnTime = 0;
    double m_Budget = 0;
};

}  // namespace vexil::net
