/*
 * Keeps the living sources in a map under rising numbers, so that its key order is their order of
 * age.
 */
#include "platform/RunLoopSource.h"

#include <map>

namespace vexil {
namespace {

unsigned gLastNumber = 0;

std::map<unsigned, RunLoopSource*>& GetSources() {
    // Never destroyed: static sources leave it at exit.
    static auto* const sources = new std::map<unsigned, RunLoopSource*>;
    return *sources;
}

}  // namespace

RunLoopSource::RunLoopSource() : m_Number(++gLastNumber) {
    GetSources().emplace(m_Number, this);
}

RunLoopSource::~RunLoopSource() {
    GetSources().erase(m_Number);
}

void RunLoopSource::PollAll() {
    for (auto next = GetSources().begin(); next != GetSources().end();) {
        const auto [number, source] = *next;
        source->Poll();
        // The turn may have erased this source, so the next is found by number.
        next = GetSources().upper_bound(number);
    }
}

}  // namespace vexil
