#include "engine/scripting/runtime/MonoRuntime.h"

#include <execinfo.h>
#include <mono/jit/jit.h>
#include <mono/metadata/assembly.h>
#include <mono/metadata/environment.h>
#include <mono/metadata/mono-config.h>
#include <mono/metadata/mono-debug.h>
#include <mono/metadata/mono-gc.h>
#include <mono/metadata/threads.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "base/Log.h"
#include "base/text/PathNames.h"
#include "engine/scripting/ScriptingHooks.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/GameCalls.h"
#include "engine/scripting/runtime/Mono.h"
#include "engine/scripting/runtime/StackOverflow.h"

// The runtime exports it, but none of its installed headers declares it.
extern "C" void mono_security_set_core_clr_platform_callback(mono_bool (*isPlatformAssembly)(const char* path));

namespace vexil {
namespace {

constexpr const char* kRootDomainName = "Vexil Root Domain";
constexpr const char* kRuntimeVersion = "v4.0.30319";

MonoDomain* gRootDomain = nullptr;
std::string gManagedFolder;
std::vector<std::string> gPlatformFolders;

/// The runtime asks this of each assembly that it opens itself. Security is off, so the answer grants nothing.
mono_bool ReportAssembly(const char* path) {
    std::string file = path;
    ConvertSeparatorsToForwardSlashes(file);
    const bool isPlatform = IsPlatformAssemblyFolder(DeleteLastPathNameComponent(file));
    PrintConsole("%s assembly: %s (this message is harmless)\n", isPlatform ? "Platform" : "Non platform", path);
    return isPlatform;
}

/// The signals that the runtime hands on where no script is at fault.
constexpr int kCrashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGABRT};
constexpr int kMostReportedCalls = 64;

void PrintInCrash(std::string_view text) {
    [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, text.data(), text.size());
}

/// True ends the list.
mono_bool PrintScriptCall(MonoMethod* method, MonoDomain*, void*, int, void* count) {
    if (!method) return false;
    const char* className = mono_class_get_name(mono_method_get_class(method));
    for (const char* text : {"  ", className, ".", mono_method_get_name(method), "\n"}) PrintInCrash(text);
    return ++*static_cast<int*>(count) == kMostReportedCalls;
}

/// The addresses are those in the executable, for `addr2line`.
void ReportCrash(int signal, siginfo_t*, void* context) {
    PrintInCrash("The engine has crashed. The last calls come first:\n");
    void* calls[kMostReportedCalls];
    backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), STDERR_FILENO);
    for (const int next : kCrashSignals) std::signal(next, SIG_DFL);

    // That list ends at the first script. The runtime knows the rest, but may crash in turn if there is none, or wait
    // forever if the crash has interrupted an allocation.
    std::signal(SIGALRM, [](int) { kill(getpid(), SIGSEGV); });
    alarm(1);
    PrintInCrash("Calls of scripts:\n");
    int count = 0;
    mono_stack_walk_async_safe(PrintScriptCall, context, &count);
    std::raise(signal);
}

/// The runtime's own report would crash in turn on the main thread, and knows no addresses that outlive the process.
void ReportCrashes() {
    void* call;
    backtrace(&call, 1);  // The first one allocates, which a crash may have interrupted.
    for (const int signal : kCrashSignals) {
        struct sigaction present;
        const bool isFree = sigaction(signal, nullptr, &present) == 0 && present.sa_handler == SIG_DFL;
        if (!isFree) continue;  // A sanitizer reports it.
        struct sigaction report = {};
        report.sa_sigaction = ReportCrash;
        report.sa_flags = SA_SIGINFO;
        sigaction(signal, &report, nullptr);
    }
}

/// Some users set no limit, and an endless recursion among scripts would fill the memory.
void LimitStack() {
    constexpr rlim_t kUsualBytes = 8 << 20;
    rlimit stack;
    if (getrlimit(RLIMIT_STACK, &stack) != 0 || stack.rlim_cur != RLIM_INFINITY) return;
    stack.rlim_cur = kUsualBytes;
    setrlimit(RLIMIT_STACK, &stack);
}

void ConfigureRuntime() {
    LimitStack();
    // The collector stops threads with signals, so engine threads may block anywhere without telling it. The
    // ahead-of-time code is compiled for this mode.
    setenv("MONO_THREADS_SUSPEND", "preemptive", true);
    // A native crash is the engine's to report: no debugger, and no dump files. Small structures lie as in the
    // ahead-of-time code, whatever else the user asks for.
    const char* userOptions = std::getenv("MONO_DEBUG");
    setenv("MONO_DEBUG", (std::string(userOptions ? userOptions : "no-gdb-backtrace") + ",align-small-structs").c_str(),
           true);
    setenv("MONO_CRASH_NOFILE", "1", false);
    // Its statistics for other programs would lie in /dev/shm, and end the game if that is full.
    setenv("MONO_DISABLE_SHARED_AREA", "1", true);
    mono_set_signal_chaining(true);
    ReportCrashes();
    // An exception that a thread of a script's own does not catch ends that thread, not the game.
    mono_config_parse_memory(
        R"(<configuration><runtime><legacyUnhandledExceptionPolicy enabled="1"/></runtime></configuration>)");

    // The same arithmetic as in the ahead-of-time code, for tools that run without it.
    char floatOption[] = "--optimize=-float32";
    char* options[] = {floatOption};
    mono_jit_parse_options(1, options);

    // Gives stack traces their file names and lines.
    mono_debug_init(MONO_DEBUG_FORMAT_MONO);
}

/// The collector takes what ended calls have left on the stack for references.
[[gnu::noinline]] void ClearEndedCalls() {
    constexpr size_t kSize = 4096;
    std::fill_n(static_cast<volatile char*>(__builtin_alloca(kSize)), kSize, 0);
}

}  // namespace

void RegisterAOTModules(std::initializer_list<void**> modules) {
    mono_jit_set_aot_only(true);
    for (void** module : modules) mono_aot_register_module(module);
}

bool InitializeMonoRuntime(const std::vector<std::string>& searchFolders, const std::string& configurationFolder) {
    if (gRootDomain) return true;
    if (searchFolders.empty()) return false;

    std::string searchPath;
    for (int index = 0; const std::string& folder : searchFolders) {
        PrintConsole("Mono path[%d] = '%s'\n", index++, folder.c_str());
        searchPath += (searchPath.empty() ? "" : ":") + folder;
    }
    gManagedFolder = searchFolders.front();
    gPlatformFolders = searchFolders;
    mono_set_dirs(gManagedFolder.c_str(), configurationFolder.c_str());
    mono_set_assemblies_path(searchPath.c_str());
    ConfigureRuntime();

    gRootDomain = mono_jit_init_version(kRootDomainName, kRuntimeVersion);
    if (!gRootDomain) return false;

    // The class library reaches files and clocks through this library.
    mono_dllmap_insert(nullptr, "System.Native", nullptr, "libmono-native.so.0", nullptr);
    mono_thread_set_main(mono_thread_current());
    ThrowOverflowsOfNativeCode();
    mono_security_set_core_clr_platform_callback(ReportAssembly);
    ConnectScriptingHooks();
    RegisterAllInternalCalls();
    GameCalls::BindAll();
    return true;
}

void EndProcess() {
    std::fflush(nullptr);
    std::_Exit(gRootDomain ? mono_environment_exitcode_get() : EXIT_SUCCESS);
}

bool IsMonoRuntimeRunning() {
    return gRootDomain != nullptr;
}

const std::string& GetManagedFolder() {
    return gManagedFolder;
}

bool IsPlatformAssemblyFolder(const std::string& folder) {
    return std::ranges::count(gPlatformFolders, folder) > 0;
}

void AttachThreadToMonoRuntime() {
    if (gRootDomain) mono_thread_attach(gRootDomain);
}

void DetachThreadFromMonoRuntime() {
    if (gRootDomain) mono_thread_detach(mono_thread_current());
}

void CollectManagedGarbage() {
    ClearEndedCalls();
    if (gRootDomain) mono_gc_collect(mono_gc_max_generation());
}

}  // namespace vexil
