#include "transport/socket/SocketLayer.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <ifaddrs.h>
#include <netdb.h>
#include <netinet/udp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>

#include "base/Log.h"

namespace vexil::net::SocketLayer {
namespace {

constexpr int kReceiveBufferBytes = 256 << 10;
/// Datagrams to a machine that has left the local network stay here for seconds, while the system looks for it. It
/// keeps up to 208 KB for each, and datagrams for others need room beside that.
constexpr int kSendBufferBytes = 256 << 10;

std::atomic<SocketOverride*> gOverride;

sockaddr_in ToSocketAddress(const SystemAddress& address) {
    return {.sin_family = AF_INET, .sin_port = htons(address.port), .sin_addr = {address.ip}};
}

SystemAddress FromSocketAddress(const sockaddr_in& address) {
    return {address.sin_addr.s_addr, ntohs(address.sin_port)};
}

SystemAddress FromSocketAddress(const sockaddr* address) {
    return FromSocketAddress(*reinterpret_cast<const sockaddr_in*>(address));
}

int OpenSocket() {
    return socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
}

void SetOption(int descriptor, int level, int option, int value) {
    setsockopt(descriptor, level, option, &value, sizeof value);
}

bool Bind(int descriptor, uint16_t port, std::string_view host) {
    sockaddr_in address = ToSocketAddress({INADDR_ANY, port});
    if (!host.empty() && !inet_aton(std::string(host).c_str(), &address.sin_addr)) {
        errno = EADDRNOTAVAIL;
        return false;
    }
    return bind(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

/// With `segmentBytes` the system cuts the bytes into datagrams. Not every system, device and route can.
ssize_t Send(int descriptor, ByteSpan bytes, const SystemAddress& to, uint32_t sourceIp, uint16_t segmentBytes = 0) {
    sockaddr_in address = ToSocketAddress(to);
    iovec data{const_cast<uint8_t*>(bytes.data()), bytes.size()};
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo)) + CMSG_SPACE(sizeof segmentBytes)] = {};
    msghdr message{&address, sizeof address, &data, 1, control};
    const auto addOption = [&](int level, int type, const auto& value) {
        auto* option = reinterpret_cast<cmsghdr*>(control + message.msg_controllen);
        *option = {CMSG_LEN(sizeof value), level, type};
        std::memcpy(CMSG_DATA(option), &value, sizeof value);
        message.msg_controllen += CMSG_SPACE(sizeof value);
    };
    if (sourceIp != 0) addOption(IPPROTO_IP, IP_PKTINFO, in_pktinfo{.ipi_spec_dst = {sourceIp}});
    if (segmentBytes != 0) addOption(SOL_UDP, UDP_SEGMENT, segmentBytes);
    return sendmsg(descriptor, &message, MSG_DONTWAIT);
}

/// With an option of the IP level that is in force for this datagram only.
bool SendWithOption(int descriptor, ByteSpan datagram, const SystemAddress& to, uint32_t sourceIp, int option,
                    int value) {
    int usual = -1;  // Stands for the system's default.
    socklen_t size = sizeof usual;
    getsockopt(descriptor, IPPROTO_IP, option, &usual, &size);

    SetOption(descriptor, IPPROTO_IP, option, value);
    const bool isSent = SendTo(descriptor, datagram, to, sourceIp);
    SetOption(descriptor, IPPROTO_IP, option, usual);
    return isSent;
}

/// At most once a second: a network that is down, or a stranger with an impossible address, fails with every datagram.
void ReportSendError(int result, ByteSpan datagram) {
    static std::atomic<TimeUS> nextReport = 0;
    const TimeUS now = GetTimeUS();
    TimeUS due = nextReport;
    if (now < due || !nextReport.compare_exchange_strong(due, now + 1'000'000)) return;
    PrintConsole("sendto failed with code %i for char %i and length %i.\n", result, datagram[0],
                 static_cast<int>(datagram.size()));
}

const char* DescribeBindError(int error) {
    switch (error) {
        case EBADF: return "sockfd is not a valid descriptor.";
        case ENOTSOCK: return "Argument is a descriptor for a file, not a socket.";
        case EINVAL: return "The addrlen is wrong, or the socket was not in the AF_UNIX family.";
        case EROFS: return "The socket inode would reside on a read-only file system.";
        case EFAULT: return "my_addr points outside the user's accessible address space.";
        case ENAMETOOLONG: return "my_addr is too long.";
        case ENOENT: return "The file does not exist.";
        case ENOMEM: return "Insufficient kernel memory was available.";
        case ENOTDIR: return "A component of the path prefix is not a directory.";
        case EACCES: return "Search permission is denied on a component of the path prefix.";
        case ELOOP: return "Too many symbolic links were encountered in resolving my_addr.";
        default: return nullptr;
    }
}

void PrintBindError(int error) {
    if (const char* description = DescribeBindError(error)) {
        PrintConsole("bind(): %s\n", description);
    } else {
        PrintConsole("Unknown bind() error %i.\n", error);
    }
}

}  // namespace

void SetOverride(SocketOverride* carrier) {
    gOverride = carrier;
}

SocketOverride* GetOverride() {
    return gOverride;
}

int CreateBoundSocket(uint16_t port, std::string_view host) {
    const int descriptor = OpenSocket();
    if (descriptor == kNoSocket) return kNoSocket;

    SetOption(descriptor, SOL_SOCKET, SO_RCVBUF, kReceiveBufferBytes);
    SetOption(descriptor, SOL_SOCKET, SO_SNDBUF, kSendBufferBytes);
    SetOption(descriptor, SOL_SOCKET, SO_BROADCAST, 1);
    SetOption(descriptor, IPPROTO_IP, IP_PKTINFO, 1);
    if (Bind(descriptor, port, host)) return descriptor;

    PrintBindError(errno);
    close(descriptor);
    return kNoSocket;
}

int CreateNonblockingBoundSocket(std::string_view host) {
    const int descriptor = CreateBoundSocket(0, host);
    if (descriptor != kNoSocket) fcntl(descriptor, F_SETFL, O_NONBLOCK);
    return descriptor;
}

bool IsPortInUse(uint16_t port, std::string_view host) {
    const int descriptor = OpenSocket();
    if (descriptor == kNoSocket) return true;
    const bool isFree = Bind(descriptor, port, host);
    close(descriptor);
    return !isFree;
}

bool SendTo(int descriptor, ByteSpan datagram, const SystemAddress& to, uint32_t sourceIp) {
    if (SocketOverride* carrier = gOverride) return carrier->SendTo(descriptor, datagram, to);
    if (descriptor == kNoSocket || datagram.empty()) return false;

    ssize_t sent;
    do {
        sent = Send(descriptor, datagram, to, sourceIp);
    } while (sent == 0 || (sent < 0 && errno == EINTR));

    // The datagram may be a probe that was too long for the way, and a full link loses some anyway.
    if (sent < 0 && errno != EMSGSIZE && errno != EAGAIN) ReportSendError(static_cast<int>(sent), datagram);
    return sent > 0;
}

void SendRunTo(int descriptor, ByteSpan run, size_t datagramBytes, const SystemAddress& to, uint32_t sourceIp) {
    const bool isWorthTrying = run.size() > datagramBytes && !gOverride;
    if (isWorthTrying && Send(descriptor, run, to, sourceIp, static_cast<uint16_t>(datagramBytes)) > 0) return;

    for (size_t at = 0; at < run.size(); at += datagramBytes) {
        SendTo(descriptor, run.subspan(at, std::min(datagramBytes, run.size() - at)), to, sourceIp);
    }
}

bool SendUnfragmented(int descriptor, ByteSpan datagram, const SystemAddress& to, uint32_t sourceIp) {
    return SendWithOption(descriptor, datagram, to, sourceIp, IP_MTU_DISCOVER, IP_PMTUDISC_PROBE);
}

bool SendToTTL(int descriptor, ByteSpan datagram, const SystemAddress& to, int timeToLive) {
    return SendWithOption(descriptor, datagram, to, 0, IP_TTL, timeToLive);
}

bool RecvFrom(int descriptor, ReceivedDatagram& datagram, bool mayWait) {
    sockaddr_in sender{};
    iovec buffer{datagram.buffer.data(), datagram.buffer.size()};
    in_pktinfo arrival{};
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof arrival)];
    msghdr message{&sender, sizeof sender, &buffer, 1, control, sizeof control};
    const ssize_t length = recvmsg(descriptor, &message, mayWait ? 0 : MSG_DONTWAIT);
    if (length < 1) return false;

    const cmsghdr* option = CMSG_FIRSTHDR(&message);
    if (option && option->cmsg_type == IP_PKTINFO) std::memcpy(&arrival, CMSG_DATA(option), sizeof arrival);
    datagram.localIp = arrival.ipi_spec_dst.s_addr;
    datagram.length = length;
    datagram.sender = FromSocketAddress(sender);
    datagram.receiveTime = GetTimeUS();
    datagram.descriptor = descriptor;
    return true;
}

void InterruptReceiving(int descriptor) {
    // Linux reports that a datagram socket is not connected, but shuts it all the same and wakes its readers.
    shutdown(descriptor, SHUT_RD);
}

SystemAddress GetSystemAddress(int descriptor) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    if (getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &size) != 0) return UNASSIGNED_SYSTEM_ADDRESS;
    return FromSocketAddress(address);
}

uint16_t GetLocalPort(int descriptor) {
    const SystemAddress address = GetSystemAddress(descriptor);
    return address.IsAssigned() ? address.port : 0;
}

Vector<SystemAddress> GetMyIP() {
    ifaddrs* interfaces;
    if (getifaddrs(&interfaces) != 0) {
        PrintConsole("Error getting interface list\n");
        return {};
    }

    Vector<SystemAddress> addresses;
    for (const ifaddrs* entry = interfaces; entry && addresses.size() < kMaxLocalAddresses; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        addresses.push_back(FromSocketAddress(entry->ifa_addr));
        PrintConsole("IP address: %s\n", addresses.back().ToString(false).c_str());
    }
    freeifaddrs(interfaces);
    return addresses;
}

std::optional<std::string> DomainNameToIP(std::string_view name) {
    const addrinfo wanted{.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM};
    addrinfo* found;
    if (name.empty() || getaddrinfo(std::string(name).c_str(), nullptr, &wanted, &found) != 0) return std::nullopt;

    const SystemAddress address = FromSocketAddress(found->ai_addr);
    freeaddrinfo(found);
    return address.ToString(false);
}

}  // namespace vexil::net::SocketLayer
