#include "transport/address/NetGUID.h"

#include <algorithm>
#include <chrono>

#include "transport/system/NetThread.h"

namespace vexil::net {
namespace {

LazyMutex gDrawMutex;
int64_t gLastDrawn = 0;

/// The time of day in microseconds, but never the same one twice.
int64_t DrawMicrosecond() {
    using namespace std::chrono;
    const int64_t now = duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
    const std::lock_guard lock(gDrawMutex);
    return gLastDrawn = std::max(now, gLastDrawn + 1);
}

}  // namespace

NetGUID NetGUID::Generate() {
    NetGUID guid;
    while (!guid.IsAssigned()) guid.value = static_cast<uint64_t>(static_cast<int32_t>(DrawMicrosecond()));
    return guid;
}

std::string NetGUID::ToString() const {
    return IsAssigned() ? std::to_string(value) : "UNASSIGNED_NET_GUID";
}

}  // namespace vexil::net
