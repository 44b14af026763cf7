#pragma once

#include <optional>

#include "transport/system/NetTime.h"
#include "transport/wire/Uint24.h"

namespace vexil::net {

/// Watches the numbers of the datagrams that arrive for gaps. For senders that ask, it also measures how fast they
/// arrive while there is always another to send.
class ArrivalMonitor {
public:
    explicit ArrivalMonitor(Uint24 firstNumber = 0) : m_Expected(firstNumber) {}

    /// How many numbers just before this one are to be reported missing. Nothing for a number too far ahead to believe.
    std::optional<uint32_t> OnGotPacket(Uint24 number, bool isContinuousSend, TimeUS now, size_t bytes);

    /// The highest so far, in bytes per microsecond; 0 before the first.
    double GetArrivalRate() const { return m_Rate; }

private:
    void MeasureRate(bool isContinuousSend, TimeUS now, size_t bytes);

    Uint24 m_Expected;
    TimeUS m_SpanStart = 0;
    size_t m_SpanBytes = 0;
    double m_Rate = 0;
};

}  // namespace vexil::net
