#pragma once

#include <array>

#include "transport/address/SystemAddress.h"

struct ifaddrs;

namespace vexil {

/// A dotted quad, padded with zeros.
using AddressText = std::array<char, net::SystemAddress::kMaxDottedLength + 1>;
using LocalAddressList = std::array<AddressText, net::kMaxLocalAddresses>;

/// Where others on this host's networks can reach it: the IPv4 addresses of the interfaces that are up, without
/// 127.0.0.1. Answers how many there are, and zeroes the rest of the list.
int GetLocalIPv4Addresses(LocalAddressList& list);

/// The same for a given chain of interfaces.
int ListIPv4Addresses(const ifaddrs* interfaces, LocalAddressList& list);

}  // namespace vexil
