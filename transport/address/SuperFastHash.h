#pragma once

#include "transport/address/SystemAddress.h"
#include "transport/wire/Bytes.h"

namespace vexil::net {

/// Paul Hsieh's SuperFastHash, continued from `hash`. No bytes give 0.
uint32_t SuperFastHashIncremental(ByteSpan bytes, uint32_t hash);

struct SystemAddressHash {
    size_t operator()(const SystemAddress& address) const {
        const uint32_t ipHash = SuperFastHashIncremental(BytesOf(address.ip), sizeof address.ip);
        return SuperFastHashIncremental(BytesOf(address.port), ipHash);
    }
};

}  // namespace vexil::net
