#include "transport/system/Random.h"

#include <sys/random.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "base/Log.h"
#include "transport/system/NetThread.h"

namespace vexil::net {
namespace {

/// A seed sequence whose words become the twister's state as they are.
struct KnuthSequence {
    using result_type = uint32_t;
    static constexpr uint32_t kMultiplier = 69069;

    template <class Iterator>
    void generate(Iterator word, Iterator end) const {
        for (uint32_t x = seed | 1; word != end; x *= kMultiplier) *word++ = x;
    }

    uint32_t seed;
};

LazyMutex gTwisterMutex;

MersenneTwister& SharedTwister() {
    static MersenneTwister twister;
    return twister;
}

}  // namespace

void MersenneTwister::Seed(uint32_t seed) {
    KnuthSequence sequence{seed};
    m_Engine.seed(sequence);
}

void seedMT(uint32_t seed) {
    const std::lock_guard lock(gTwisterMutex);
    SharedTwister().Seed(seed);
}

uint32_t randomMT() {
    const std::lock_guard lock(gTwisterMutex);
    return SharedTwister().Next();
}

void fillBufferMT(std::span<uint8_t> buffer) {
    for (size_t at = 0; at < buffer.size(); at += sizeof(uint32_t)) {
        const uint32_t word = randomMT();
        std::memcpy(&buffer[at], &word, std::min(sizeof word, buffer.size() - at));
    }
}

void FillSecureRandom(std::span<std::byte> buffer) {
    while (!buffer.empty()) {
        const ssize_t count = getrandom(buffer.data(), buffer.size(), 0);
        if (count >= 0) {
            buffer = buffer.subspan(count);
        } else if (errno != EINTR) {
            // Going on would mean handing out a key that anyone can guess.
            LogError("The system's random source is unavailable.");
            std::abort();
        }
    }
}

}  // namespace vexil::net
