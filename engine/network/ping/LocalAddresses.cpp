#include "engine/network/ping/LocalAddresses.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <cstdio>

#include "base/Log.h"

namespace vexil {

int GetLocalIPv4Addresses(LocalAddressList& list) {
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) std::perror("Error getting interface addresses");
    const int count = ListIPv4Addresses(interfaces, list);
    if (interfaces) freeifaddrs(interfaces);
    return count;
}

int ListIPv4Addresses(const ifaddrs* interfaces, LocalAddressList& list) {
    list = {};
    size_t count = 0;
    for (const ifaddrs* entry = interfaces; entry && count < list.size(); entry = entry->ifa_next) {
        if (!entry->ifa_addr || (entry->ifa_flags & IFF_UP) == 0 || entry->ifa_addr->sa_family != AF_INET) continue;

        const in_addr ip = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr;
        if (ip.s_addr == net::SystemAddress::kLoopbackIp) continue;
        if (inet_ntop(AF_INET, &ip, list[count].data(), sizeof(AddressText))) {
            ++count;
        } else {
            PrintConsole("%s: inet_ntop failed!\n", entry->ifa_name);
        }
    }
    return static_cast<int>(count);
}

}  // namespace vexil
