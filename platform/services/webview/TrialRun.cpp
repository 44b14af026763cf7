#include "platform/services/webview/TrialRun.h"

#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

namespace vexil {
namespace {

/// A trial that is stuck uses no processor time, so the clock ends it too, with room for a busy machine.
constexpr int kClockAllowance = 10;

[[noreturn]] void RunTrial(const std::function<void()>& work, int seconds) noexcept {
    // Its death is an answer, and no matter for a crash handler or a core file.
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT, SIGALRM}) std::signal(signal, SIG_DFL);
    prctl(PR_SET_DUMPABLE, 0);

    const rlimit limit{static_cast<rlim_t>(seconds), static_cast<rlim_t>(seconds)};
    setrlimit(RLIMIT_CPU, &limit);
    alarm(seconds * kClockAllowance);
    work();
    _exit(0);
}

}  // namespace

bool SurvivesTrialRun(const std::function<void()>& work, int seconds) {
    const pid_t trial = fork();
    if (trial == 0) RunTrial(work, seconds);
    if (trial < 0) return false;

    int status = 0;
    while (waitpid(trial, &status, 0) < 0 && errno == EINTR) continue;
    return status == 0;
}

}  // namespace vexil
