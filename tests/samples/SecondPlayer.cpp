/*
 * Runs the current test in two processes that take turns over a socket pair. The first process
 * picks a port, puts it into the environment and starts its own executable again, with one end of
 * the pair as standard input; the second knows itself by that variable. A turn ends with one byte,
 * the sender's m_Reached, so the same message hands over control and reports progress.
 */
#include "tests/samples/SecondPlayer.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

namespace vexil {
namespace {

/// Tells the second process the port. Its input is the channel.
constexpr const char* kPortVariable = "SAMPLE_TEST_PORT";

int FindFreePort() {
    const int probe = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address{.sin_family = AF_INET};
    socklen_t size = sizeof address;
    // Port 0 lets the kernel choose a free UDP port, which getsockname then reads back.
    bind(probe, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
    close(probe);
    return ntohs(address.sin_port);
}

pid_t RunThisTest(int input) {
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    const std::string filter = std::string("--gtest_filter=") + test.test_suite_name() + "." + test.name();
    const char* arguments[] = {"/proc/self/exe", filter.c_str(), "--gtest_brief=1", nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    // The copy made by dup2 lacks the close-on-exec flag, so this end alone outlives the exec.
    posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
    pid_t id = 0;
    const int error = posix_spawn(&id, arguments[0], &actions, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&actions);
    if (error != 0) throw std::runtime_error("the second player did not start");
    return id;
}

}  // namespace

SecondPlayer::SecondPlayer() {
    if (const char* port = std::getenv(kPortVariable)) {
        m_Channel = STDIN_FILENO;
        m_Port = std::atoi(port);
        return;
    }
    m_Port = FindFreePort();
    setenv(kPortVariable, std::to_string(m_Port).c_str(), true);
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("no socket pair");
    m_Channel = ends[0];
    m_ID = RunThisTest(ends[1]);
    // While this copy stayed open, Await would not see the stream end when the second process
    // does.
    close(ends[1]);
    unsetenv(kPortVariable);
}

SecondPlayer::~SecondPlayer() {
    // Has to come before waitpid: the second process may be waiting in recv, and this wakes it.
    shutdown(m_Channel, SHUT_RDWR);  // The other one goes on alone.
    if (!IsFirst()) return;
    int status = -1;
    waitpid(m_ID, &status, 0);
    close(m_Channel);
    EXPECT_EQ(status, 0) << "the second player failed";
}

void SecondPlayer::TakeTurn(const std::function<void()>& runFrame) {
    if (!IsFirst()) Await();
    runFrame();
    Pass();
    if (IsFirst()) Await();
}

void SecondPlayer::Await() {
    const bool hasEnded = recv(m_Channel, &m_OtherReached, 1, 0) <= 0;
    // The highest value makes HasOtherReached true from now on, so nobody waits for a player who
    // has left.
    if (hasEnded) m_OtherReached = UINT8_MAX;
}

void SecondPlayer::Pass() {
    send(m_Channel, &m_Reached, 1, MSG_NOSIGNAL);
}

}  // namespace vexil
