/*
 * Replaces the sockets with queues in memory, one line for each destination. Send applies the tap,
 * loss and repetition, then Carry works out when a copy arrives or drops it if the queue is full.
 * Take hands a datagram over once the clock has reached its arrival.
 */
#include "tests/transport/support/FaultyLink.h"

#include <algorithm>

namespace vexil::net {
namespace {

// Lines are found by address, so a socket bound to address 0 must look under the loopback address
// that others send to.
SystemAddress AddressOf(int descriptor) {
    SystemAddress address = SocketLayer::GetSystemAddress(descriptor);
    if (address.ip == 0) address.ip = SystemAddress::kLoopbackIp;
    return address;
}

}  // namespace

void FaultyLink::Send(Datagram datagram) {
    if ((tap && !tap(datagram)) || Happens(faults.loss)) return;
    // Each copy is carried separately, with its own jitter and its own share of the line.
    for (int copies = Happens(faults.repetition) ? 2 : 1; copies > 0; --copies) Carry(m_Lines[datagram.to], datagram);
}

void FaultyLink::Carry(Line& line, const Datagram& datagram) {
    const TimeUS now = GetTimeUS();
    // An idle line saves up no capacity, and the difference below cannot fall under zero.
    line.busyUntil = std::max(line.busyUntil, now);
    // The limit varies from 70% to 99.9% of the queue: 70,000 to 99,900 microseconds for 100 ms.
    if (line.busyUntil - now > faults.queue * (700 + m_Random() % 300)) {
        ++overflows;
        return;
    }
    // Gives microseconds: 1000 bytes with the header at a rate of 100 take 10,000, or 10 ms.
    if (faults.rate != 0) line.busyUntil += (datagram.bytes.size() + kUdpHeaderBytes) * 1000 / faults.rate;

    TimeMS arrival = line.busyUntil / kMicrosecondsPerMS + faults.delay + m_Random() % (faults.jitter + 1);
    if (faults.keepsOrder) arrival = std::max(arrival, line.lastArrival);
    // Rounds up to the next multiple: with a grouping of 20, 1001 becomes 1020 and 1000 stays.
    if (faults.grouping != 0) arrival = (arrival + faults.grouping - 1) / faults.grouping * faults.grouping;
    line.lastArrival = arrival;
    // Datagrams with equal arrival times keep the order in which they were added.
    line.underWay.emplace(arrival, datagram);
}

std::optional<Datagram> FaultyLink::Take(const SystemAddress& address) {
    auto& underWay = m_Lines[address].underWay;
    if (underWay.empty() || underWay.begin()->first > GetTimeMS()) return std::nullopt;
    return std::move(underWay.extract(underWay.begin()).mapped());
}

bool FaultyLink::SendTo(int descriptor, ByteSpan datagram, const SystemAddress& to) {
    Send({AddressOf(descriptor), {to.ip, to.port}, ToBytes(datagram)});
    return true;
}

bool FaultyLink::RecvFrom(int descriptor, ReceivedDatagram& datagram) {
    const std::optional<Datagram> arrived = Take(AddressOf(descriptor));
    if (!arrived) return false;
    datagram.sender = arrived->from;
    // What does not fit the buffer is cut off and lost.
    datagram.length = std::min(arrived->bytes.size(), datagram.buffer.size());
    std::copy_n(arrived->bytes.begin(), datagram.length, datagram.buffer.begin());
    return true;
}

}  // namespace vexil::net
