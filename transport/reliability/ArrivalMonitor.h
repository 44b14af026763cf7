#pragma once

#include <array>
#include <optional>

#include "transport/system/NetTime.h"
#include "transport/wire/Uint24.h"

namespace vexil::net {

/// The receiver's half of congestion control: it finds gaps in the datagram numbers, and measures how fast datagrams
/// arrive while the sender is sending all it can.
class ArrivalMonitor {
public:
    explicit ArrivalMonitor(Uint24 firstNumber = 0) : m_Expected(firstNumber) {}

    /// How many numbers just before this one are to be reported missing. Nothing for a number too far ahead to believe.
    std::optional<uint32_t> OnGotPacket(Uint24 number, bool isContinuousSend, TimeUS now, size_t bytes);

    /// In bytes per microsecond, outliers aside; 0 until there are enough samples.
    double GetArrivalRate() const;
    /// The same for an ACK, which carries no rate while the clock is very young.
    double OnSendAckGetArrivalRate(TimeUS now) const;

private:
    static constexpr size_t kSampleCount = 64;
    using Samples = std::array<double, kSampleCount>;

    static double FindMedian(Samples samples);

    Uint24 m_Expected;
    TimeUS m_LastArrival = 0;
    Samples m_Rates{};
    uint64_t m_RatesWritten = 0;
};

}  // namespace vexil::net
