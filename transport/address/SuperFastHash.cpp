#include "transport/address/SuperFastHash.h"

namespace vexil::net {
namespace {

uint32_t Half(ByteSpan bytes, size_t at) {
    return bytes[at] | bytes[at + 1] << 8;
}

uint32_t SignExtended(uint8_t byte) {
    return static_cast<uint32_t>(static_cast<int8_t>(byte));
}

uint32_t MixTail(ByteSpan tail, uint32_t hash) {
    switch (tail.size()) {
        case 3:
            hash += Half(tail, 0);
            hash ^= hash << 16;
            hash ^= SignExtended(tail[2]) << 18;
            return hash + (hash >> 11);
        case 2:
            hash += Half(tail, 0);
            hash ^= hash << 11;
            return hash + (hash >> 17);
        case 1:
            hash += SignExtended(tail[0]);
            hash ^= hash << 10;
            return hash + (hash >> 1);
        default: return hash;
    }
}

uint32_t Avalanche(uint32_t hash) {
    hash ^= hash << 3;
    hash += hash >> 5;
    hash ^= hash << 4;
    hash += hash >> 17;
    hash ^= hash << 25;
    return hash + (hash >> 6);
}

}  // namespace

uint32_t SuperFastHashIncremental(ByteSpan bytes, uint32_t hash) {
    if (bytes.empty()) return 0;

    for (; bytes.size() >= 4; bytes = bytes.subspan(4)) {
        hash += Half(bytes, 0);
        hash = (hash << 16) ^ (Half(bytes, 2) << 11) ^ hash;
        hash += hash >> 11;
    }
    return Avalanche(MixTail(bytes, hash));
}

}  // namespace vexil::net
