#include "engine/scripting/runtime/StackOverflow.h"

#include <mono/metadata/exception.h>
#include <sys/mman.h>
#include <ucontext.h>

#include "engine/scripting/runtime/Mono.h"
#include "engine/scripting/runtime/StackGuard.h"

namespace vexil {
namespace {

/// So much below the stack is the runtime's. It opens that when it is touched, for code that must still run then.
constexpr size_t kSpareBytes = 32 << 10;

std::span<std::byte> gSpareStack;
/// Made in advance: the fault may have interrupted an allocation.
MonoException* gOverflow = nullptr;
struct sigaction gRuntimeHandler;

bool IsInNativeCode([[maybe_unused]] const mcontext_t& registers) {
#if defined(__x86_64__)
    return !mono_jit_info_table_find(mono_domain_get(), reinterpret_cast<void*>(registers.gregs[REG_RIP]));
#else
    return false;  // Leaves the fault to the runtime.
#endif
}

void HandleFault(int signal, siginfo_t* info, void* context) {
    const auto* address = static_cast<std::byte*>(info->si_addr);
    const bool isOverflow = address >= gSpareStack.data() && address < gSpareStack.data() + gSpareStack.size();
    if (isOverflow && IsInNativeCode(static_cast<ucontext_t*>(context)->uc_mcontext)) {
        // Thrown as soon as the native code returns to the script.
        mono_runtime_set_pending_exception(gOverflow, false);
        gIsStackEndOpen = true;
    }
    gRuntimeHandler.sa_sigaction(signal, info, context);
}

}  // namespace

void ThrowOverflowsOfNativeCode() {
    const std::span<std::byte> stack = GetStackOfThread();
    if (stack.empty()) return;
    gSpareStack = {stack.data() - kSpareBytes, kSpareBytes};
    gOverflow = mono_get_exception_stack_overflow();
    mono_gchandle_new(reinterpret_cast<MonoObject*>(gOverflow), true);

    sigaction(SIGSEGV, nullptr, &gRuntimeHandler);
    struct sigaction handler = gRuntimeHandler;
    handler.sa_sigaction = HandleFault;
    sigaction(SIGSEGV, &handler, nullptr);
}

void CloseStackEnd() {
    gIsStackEndOpen = false;
    mprotect(gSpareStack.data(), gSpareStack.size(), PROT_NONE);
}

}  // namespace vexil
