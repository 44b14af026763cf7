#pragma once

#include <cstdio>
#include <cstdlib>

namespace vexil {

/// Runs `round` with one seed after another. The tests here pass if they neither crash nor hang, so each seed is
/// printed first. VEXIL_ROUNDS asks for a longer run, and VEXIL_FIRST_SEED for another or a single one again.
template <class Round>
void ForEachSeed(int usualRounds, Round round) {
    const auto setting = [](const char* name, int usual) {
        const char* text = std::getenv(name);
        return text ? std::atoi(text) : usual;
    };
    const int first = setting("VEXIL_FIRST_SEED", 1);
    for (int seed = first, end = first + setting("VEXIL_ROUNDS", usualRounds); seed < end; ++seed) {
        std::fprintf(stderr, "seed %d\n", seed);
        round(seed);
    }
}

}  // namespace vexil
