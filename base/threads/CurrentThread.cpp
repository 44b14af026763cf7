/*
 * Remembers the main thread's identity in an atomic, set during static initialisation and replaced
 * by MarkAsMain.
 */
#include "base/threads/CurrentThread.h"

#include <atomic>

namespace vexil::CurrentThread {
namespace {

std::atomic<ID> gMainThread = GetID();

}  // namespace

void MarkAsMain() {
    gMainThread = GetID();
}

bool IsMain() {
    return EqualsID(gMainThread.load(std::memory_order_relaxed));
}

}  // namespace vexil::CurrentThread
