/*
 * Starts a helper program with one end of a socket pair as its descriptor 3, then trades whole
 * messages with it without waiting for either side. Sending and receiving share one flag that says
 * the other end is gone. A program that could not start leaves the process number at zero, and the
 * next receive finds its end closed.
 */
#include "platform/services/webview/PageProcess.h"

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>

#include "base/FileSystem.h"

namespace vexil {
namespace {

constexpr int kProgramSocket = 3;
constexpr size_t kLongestMessage = 1 << 16;

}  // namespace

PageProcess::PageProcess(unsigned long window) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return;
    m_Socket = ends[0];

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The copy at 3 has no close-on-exec flag, so it outlives the start of the program.
    posix_spawn_file_actions_adddup2(&files, ends[1], kProgramSocket);
    // A group of its own, as it starts others in turn.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);

    std::string program = GetAppBundlePath() + "/webpage";
    std::string number = std::to_string(window);
    char* const arguments[] = {program.data(), number.data(), nullptr};
    if (posix_spawn(&m_Process, program.c_str(), &files, &attributes, arguments, environ) != 0) m_Process = 0;

    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    // With this copy left open, receiving would never report that the program has ended.
    close(ends[1]);
}

PageProcess::~PageProcess() {
    close(m_Socket);
    if (m_Process == 0) return;
    // A page may hang, and would not hear of it.
    kill(-m_Process, SIGKILL);
    waitpid(m_Process, nullptr, 0);
}

void PageProcess::Send(const std::string& message) {
    const ssize_t sent = send(m_Socket, message.c_str(), message.size() + 1, MSG_DONTWAIT | MSG_NOSIGNAL);
    m_HasEnded |= sent < 0;
}

std::optional<std::string> PageProcess::Receive() {
    char message[kLongestMessage];
    const ssize_t size = recv(m_Socket, message, sizeof(message) - 1, MSG_DONTWAIT);
    // The size counts the closing zero: "abc" arrives as 4 bytes and gives 3.
    if (size > 0) return std::string(message, size - 1);
    // EAGAIN only means that nothing is waiting yet.
    m_HasEnded |= size == 0 || errno != EAGAIN;
    return std::nullopt;
}

}  // namespace vexil
