#include "base/threads/CurrentThread.h"

#include <atomic>

namespace vexil::CurrentThread {
namespace {

std::atomic<ID> g_MainThread = GetID();

}  // namespace

void MarkAsMain() {
    g_MainThread = GetID();
}

bool IsMain() {
    return EqualsID(g_MainThread.load(std::memory_order_relaxed));
}

}  // namespace vexil::CurrentThread
