#include "engine/scripting/runtime/StackGuard.h"

#include <pthread.h>

#include <algorithm>
#include <cstdint>

#include "base/Log.h"
#include "engine/scripting/runtime/ScriptException.h"
#include "engine/scripting/runtime/StackOverflow.h"

namespace vexil {
namespace {

/// A stack without a limit counts as this large.
constexpr size_t kMaxStackBytes = 64 << 20;

constexpr int kMaxNestedInstantiations = 100;

/// So many calls are refused before the whole recursion is ended.
constexpr int kMaxRefusals = 20;

/// To log one takes milliseconds, because the runtime walks the whole stack.
constexpr int kMaxExceptionsAfterRefusal = 10;

/// The stack grows down. Its last quarter is kept for the engine, whose walks of a hierarchy are recursive.
struct StackLimit {
    uintptr_t lowestEntry = UINTPTR_MAX;  ///< So that a thread's first call takes the slow path.
    size_t reserve = 0;
    bool isMeasured = false;

    uintptr_t GetLowestInternalCall() const { return lowestEntry - reserve / 2; }
};

constinit thread_local StackLimit gLimit;
constinit thread_local int gScriptCalls = 0;     ///< That are under way.
constinit thread_local int gInstantiations = 0;  ///< The same.
constinit thread_local int gRefusals = 0;        ///< Since the outermost script call began.
constinit thread_local int gExceptionsAfterRefusal = 0;

StackLimit MeasureStack() {
    const std::span<std::byte> stack = GetStackOfThread();
    if (stack.empty()) return {.lowestEntry = 0, .isMeasured = true};
    const uintptr_t top = reinterpret_cast<uintptr_t>(stack.data()) + stack.size();
    const size_t usable = std::min(stack.size(), kMaxStackBytes);
    return {.lowestEntry = top - usable + usable / 4, .reserve = usable / 4, .isMeasured = true};
}

void CountRefusal() {
    if (++gRefusals == kMaxRefusals) gLowestInternalCall = UINTPTR_MAX;
}

[[gnu::cold]] bool IsNearLimit(uintptr_t position) {
    if (!gLimit.isMeasured) {
        gLimit = MeasureStack();
        gLowestInternalCall = gLimit.GetLowestInternalCall();
    }
    return position < gLimit.lowestEntry;
}

[[gnu::cold]] bool CheckNearLimit(uintptr_t position, InstanceID context) {
    if (!IsNearLimit(position)) return true;
    LogError("A script was not called, because the stack is nearly full. Is there an endless recursion?", context);
    CountRefusal();
    return false;
}

[[gnu::cold]] void ForgetRefusals() {
    gRefusals = gExceptionsAfterRefusal = 0;
    gLowestInternalCall = gLimit.GetLowestInternalCall();
}

}  // namespace

ScriptCallGuard::ScriptCallGuard(InstanceID context) {
    ++gScriptCalls;
    const auto position = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
    m_IsAllowed = position >= gLimit.lowestEntry || CheckNearLimit(position, context);
}

ScriptCallGuard::~ScriptCallGuard() {
    if (--gScriptCalls == 0 && gRefusals > 0) ForgetRefusals();
    RestoreStackEnd();
}

bool HasRoomForScriptCall() {
    const auto position = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
    return !IsNearLimit(position) && !IsNearLimit(position - gLimit.reserve / 2) && !IsStackTooFullForInternalCall();
}

InstantiationGuard::InstantiationGuard() {
    if (gInstantiations == kMaxNestedInstantiations) {
        CountRefusal();
        RaiseVexilException("%d objects have instantiated each other as they awoke. Is there an endless recursion?",
                            kMaxNestedInstantiations);
    }
    ++gInstantiations;
}

InstantiationGuard::~InstantiationGuard() {
    --gInstantiations;
}

std::span<std::byte> GetStackOfThread() {
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return {};
    void* bottom = nullptr;
    size_t size = 0;
    pthread_attr_getstack(&attributes, &bottom, &size);
    pthread_attr_destroy(&attributes);
    return {static_cast<std::byte*>(bottom), size};
}

bool IsExceptionWorthLogging() {
    return gRefusals == 0 || ++gExceptionsAfterRefusal <= kMaxExceptionsAfterRefusal;
}

}  // namespace vexil
