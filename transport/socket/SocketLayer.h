#pragma once

#include <array>
#include <optional>
#include <string>

#include "transport/address/SystemAddress.h"
#include "transport/system/Containers.h"
#include "transport/system/NetTime.h"
#include "transport/wire/Bytes.h"

namespace vexil::net {

/// The largest MTU that a connection tries, and the most that is read of any datagram.
constexpr size_t kMaximumMTU = 1492;
/// The bytes that IP and UDP take of the MTU.
constexpr size_t kUdpHeaderBytes = 28;

constexpr int kNoSocket = -1;

struct ReceivedDatagram {
    std::span<uint8_t> Bytes() { return std::span(buffer).first(length); }

    std::array<uint8_t, kMaximumMTU> buffer;
    size_t length = 0;
    SystemAddress sender;
    uint32_t localIp = 0;  ///< Which of this host's addresses it came to; 0 where that is unknown.
    TimeUS receiveTime = 0;
    int descriptor = kNoSocket;
};

/// Carries the datagrams of all sockets in place of the operating system.
class SocketOverride {
public:
    virtual bool SendTo(int descriptor, ByteSpan datagram, const SystemAddress& to) = 0;
    /// Fills in the bytes and the sender of a datagram that has arrived for the socket, if there is one. Never blocks.
    virtual bool RecvFrom(int descriptor, ReceivedDatagram& datagram) = 0;

protected:
    ~SocketOverride() = default;
};

/// The library's only contact with the system's networking: IPv4 datagram sockets and host names.
/// An empty `host` stands for every interface, and port 0 for one of the system's choice.
namespace SocketLayer {

/// Null goes back to the operating system. To be changed only while no peer runs.
void SetOverride(SocketOverride* carrier);
SocketOverride* GetOverride();

/// A blocking socket, or kNoSocket after printing why.
int CreateBoundSocket(uint16_t port, std::string_view host = {});
int CreateNonblockingBoundSocket(std::string_view host);
bool IsPortInUse(uint16_t port, std::string_view host = {});

// A `sourceIp` is the address of this host to send from; 0 leaves that to the system.

bool SendTo(int descriptor, ByteSpan datagram, const SystemAddress& to, uint32_t sourceIp = 0);
/// Sends `run` cut into datagrams of `datagramBytes`, the last of which may be shorter.
void SendRunTo(int descriptor, ByteSpan run, size_t datagramBytes, const SystemAddress& to, uint32_t sourceIp = 0);
/// Sends a datagram that is lost, rather than cut up, where the way is too narrow for it.
bool SendUnfragmented(int descriptor, ByteSpan datagram, const SystemAddress& to, uint32_t sourceIp = 0);
/// Sends a datagram that dies after `timeToLive` routers.
bool SendToTTL(int descriptor, ByteSpan datagram, const SystemAddress& to, int timeToLive);
/// False for an error or an empty datagram and, without `mayWait`, when none has come.
bool RecvFrom(int descriptor, ReceivedDatagram& datagram, bool mayWait = true);
/// Makes RecvFrom return at once, now and from now on.
void InterruptReceiving(int descriptor);

/// Where the socket is bound; unassigned, or port 0, on failure.
SystemAddress GetSystemAddress(int descriptor);
uint16_t GetLocalPort(int descriptor);

/// The ips of the first kMaxLocalAddresses interfaces, loopback included, each with port 0. Prints them.
Vector<SystemAddress> GetMyIP();
/// The first IPv4 address of a host name, as a dotted quad.
std::optional<std::string> DomainNameToIP(std::string_view name);

}  // namespace SocketLayer
}  // namespace vexil::net
