/*
 * Joins separate blocks into one payload, adding up their sizes first so that a single allocation
 * is enough.
 */
#include "transport/wire/Payload.h"

#include <algorithm>

namespace vexil::net {

Payload Payload::Join(std::span<const ByteSpan> blocks, Caller where) {
    size_t total = 0;
    for (const ByteSpan block : blocks) total += block.size();

    Payload joined(total * 8, where);
    // Null when the total is 0 or memory has run out; the result is then empty.
    if (uint8_t* at = joined.data()) {
        for (const ByteSpan block : blocks) at = std::ranges::copy(block, at).out;
    }
    return joined;
}

}  // namespace vexil::net
