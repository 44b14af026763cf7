#pragma once

#include <sys/types.h>

#include <cstdint>
#include <memory>
#include <span>
#include <string>

namespace vexil {

/// What a ping needs of the operating system. A failure is false or a negative count, with the reason in `errno`.
class EchoSocket {
public:
    virtual ~EchoSocket() = default;

    virtual bool SetReceiveTimeout(int seconds) = 0;
    /// `ip` is a dotted quad.
    virtual bool Connect(const std::string& ip) = 0;
    virtual ssize_t Send(std::span<const uint8_t> datagram) = 0;
    virtual ssize_t Receive(std::span<uint8_t> buffer) = 0;
    /// Its destruction does this too, silently.
    virtual bool Close() = 0;
};

/// An ICMP datagram socket, or null. Linux gives one only to the groups in `net.ipv4.ping_group_range`.
std::unique_ptr<EchoSocket> OpenIcmpSocket();

}  // namespace vexil
