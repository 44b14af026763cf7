#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vexil::net {

/// The place of a system in a peer's table of connections. Addresses and GUIDs carry it only as a hint.
using SystemIndex = uint16_t;
constexpr SystemIndex kUnassignedSystemIndex = 0xFFFF;

/// How many of a host's own addresses a peer knows and tells others.
constexpr size_t kMaxLocalAddresses = 10;

/// An IPv4 address and a UDP port. A new one is unassigned.
struct SystemAddress {
    static constexpr uint32_t kUnassignedIp = 0xFFFFFFFF;
    static constexpr uint32_t kLoopbackIp = 0x0100007F;
    /// The length of "255.255.255.255".
    static constexpr size_t kMaxDottedLength = 15;

    uint32_t ip = kUnassignedIp;  ///< In network byte order, as in a socket address.
    uint16_t port = 0xFFFF;
    SystemIndex systemIndex = kUnassignedSystemIndex;

    /// From a dotted quad or a host name, which is looked up. Nothing for an empty text, a malformed quad or an unknown
    /// name.
    static std::optional<SystemAddress> Resolve(std::string_view host, uint16_t port);

    /// Takes the ip from a dotted quad or a host name. A dotted quad or "localhost" may be followed by ":port". Parts
    /// that the text does not give stay as they were; a malformed quad gives 255.255.255.255.
    void SetBinaryAddress(std::string_view text);
    std::string ToString(bool withPort = true) const;

    bool IsAssigned() const { return *this != SystemAddress(); }

    bool operator==(const SystemAddress& other) const { return ip == other.ip && port == other.port; }
    std::strong_ordering operator<=>(const SystemAddress& other) const {
        return ip != other.ip ? ip <=> other.ip : port <=> other.port;
    }
};

constexpr SystemAddress UNASSIGNED_SYSTEM_ADDRESS;

}  // namespace vexil::net
