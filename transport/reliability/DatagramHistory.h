#pragma once

#include "transport/reliability/CongestionControl.h"
#include "transport/reliability/DS_RangeList.h"
#include "transport/reliability/RoundTripTimer.h"

namespace vexil::net {

/// The latest datagrams: which reliable messages each carried, and whether it has arrived. ACKs and NAKs name
/// datagrams, never messages.
///
/// A datagram is lost when the other side reports it missing, or acknowledges a later one, and it is not acknowledged
/// soon after; or when nothing is heard of it for too long. "Soon" is at once on a link that keeps the order. On one
/// that does not, it is as long as late datagrams there usually take.
class DatagramHistory {
public:
    static constexpr size_t kCapacity = 4096;

    enum class Fate : uint8_t { UnderWay, Lost, Arrived };

    struct Datagram {
        Vector<Uint24> messageNumbers;
        CongestionControl::Departure departure;
        TimeUS doubtTime = 0;  ///< When its absence was first noticed, or 0.
        bool isReportedMissing = false;
        Fate fate = Fate::UnderWay;
    };

    explicit DatagramHistory(Uint24 firstNumber) : m_Begin(firstNumber.Value()) {}

    const RoundTripTimer& GetRoundTrips() const { return m_RoundTrips; }

    Uint24 GetNextNumber() const { return static_cast<uint32_t>(GetEnd()); }
    /// Counts from the first that is under way, so some of them may have arrived. It must stay below the capacity.
    size_t CountUnderWay() const { return GetEnd() - m_FirstUnderWay; }
    /// Starts the record of the next datagram.
    Datagram& Add(TimeUS now) {
        Vector<Uint24> reused;
        for (; !m_Datagrams.empty() && IsForgettable(m_Datagrams.front(), now); ++m_Begin) {
            reused = std::move(m_Datagrams.front().messageNumbers);
            m_Datagrams.pop_front();
        }
        reused.clear();
        return m_Datagrams.emplace_back(Datagram{.messageNumbers = std::move(reused)});
    }

    /// Calls `visit(datagram)` for each that has not been acknowledged before.
    template <class Visitor>
    void Acknowledge(DS_RangeList::Range range, TimeUS now, Visitor visit) {
        ForEachIn(range, [&](uint64_t index, Datagram& datagram) {
            if (datagram.fate == Fate::Arrived) return;
            m_RoundTrips.Record(now - datagram.departure.time);
            m_Patience -= m_Patience / kPatienceMemory;
            if (datagram.doubtTime != 0) {
                m_Patience = std::max(m_Patience, std::min(now - datagram.doubtTime, m_RoundTrips.GetSmoothed()));
            }
            DoubtAllBefore(index, now);
            visit(datagram);
            datagram.fate = Fate::Arrived;
        });
    }

    void ReportMissing(DS_RangeList::Range range, TimeUS now) {
        ForEachIn(range, [&](uint64_t index, Datagram& datagram) {
            DoubtAllBefore(index + 1, now);
            datagram.isReportedMissing = true;
        });
    }

    /// Calls `onLost(datagram)` for each that must now be given up. True if it was for the silence of the other side.
    template <class Visitor>
    bool FindLost(TimeUS now, Visitor onLost) {
        bool isSilent = false;
        const TimeUS timeout = m_RoundTrips.GetTimeout();
        m_FirstUnderWay = std::max(m_FirstUnderWay, m_Begin);
        for (uint64_t index = m_FirstUnderWay; index < GetEnd(); ++index) {
            Datagram& datagram = At(index);
            const bool isOverdue = now - datagram.departure.time > timeout;
            if (index >= m_DoubtEnd && !isOverdue) break;
            if (datagram.fate != Fate::UnderWay || !(isOverdue || IsGivenUp(datagram, now))) continue;
            isSilent |= isOverdue && index >= m_DoubtEnd;
            datagram.fate = Fate::Lost;
            onLost(datagram);
        }
        while (m_FirstUnderWay < GetEnd() && At(m_FirstUnderWay).fate != Fate::UnderWay) ++m_FirstUnderWay;
        if (isSilent) m_RoundTrips.OnTimeout();
        return isSilent;
    }

private:
    /// Late datagrams are forgotten after about so many timely ones.
    static constexpr TimeUS kPatienceMemory = 1024;

    /// An acknowledgement may be this late.
    static constexpr TimeUS kMemory = 10'000'000;

    bool IsForgettable(const Datagram& datagram, TimeUS now) const {
        const bool isOld = m_Datagrams.size() == kCapacity || now - datagram.departure.time > kMemory;
        return datagram.fate == Fate::Arrived || (datagram.fate == Fate::Lost && isOld);
    }

    // Datagrams are counted in 64 bits, the lowest 24 of which are the number.
    uint64_t GetEnd() const { return m_Begin + m_Datagrams.size(); }
    Datagram& At(uint64_t index) { return m_Datagrams[index - m_Begin]; }

    /// The range comes off the wire and may span millions of numbers; only those in the history cost anything.
    template <class Visitor>
    void ForEachIn(DS_RangeList::Range range, Visitor visit) {
        // The history may run across the wrap, so the range is tried as it stands and one turn later.
        const uint64_t turn = m_Begin & ~uint64_t{Uint24::kMax};
        for (const uint64_t offset : {turn, turn + Uint24::kMax + 1}) {
            const uint64_t end = std::min(range.maxIndex + offset + 1, GetEnd());
            for (uint64_t index = std::max(range.minIndex + offset, m_Begin); index < end; ++index)
                visit(index, At(index));
        }
    }

    void DoubtAllBefore(uint64_t end, TimeUS now) {
        for (m_DoubtEnd = std::max(m_DoubtEnd, m_Begin); m_DoubtEnd < end; ++m_DoubtEnd) At(m_DoubtEnd).doubtTime = now;
    }

    // A missing acknowledgement may have been lost itself, so it takes a little more patience than a report.
    bool IsGivenUp(const Datagram& datagram, TimeUS now) const {
        const TimeUS patience =
            datagram.isReportedMissing ? m_Patience : std::max(m_Patience, m_RoundTrips.GetSmoothed() / 4);
        return datagram.doubtTime != 0 && now - datagram.doubtTime >= patience;
    }

    Deque<Datagram> m_Datagrams;
    uint64_t m_Begin;
    uint64_t m_FirstUnderWay = m_Begin;  ///< All before it have met their fate.
    uint64_t m_DoubtEnd = m_Begin;       ///< Nothing that was sent later has arrived.
    RoundTripTimer m_RoundTrips;
    TimeUS m_Patience = 0;
};

}  // namespace vexil::net
