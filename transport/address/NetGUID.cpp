#include "transport/address/NetGUID.h"

#include "transport/system/Random.h"

namespace vexil::net {

NetGUID NetGUID::Generate() {
    NetGUID guid;
    while (!guid.IsAssigned()) FillSecureRandom(std::as_writable_bytes(std::span(&guid.value, 1)));
    return guid;
}

std::string NetGUID::ToString() const {
    return IsAssigned() ? std::to_string(value) : "UNASSIGNED_NET_GUID";
}

}  // namespace vexil::net
