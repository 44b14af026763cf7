/*
 * Starts a player program as a child process and talks to it over a socket pair, whose far end is
 * both its input and its output. Commands go out as lines, and what comes back gathers in one
 * text. Only HasNoted reads from the channel, so GetNotes and GetOutput know no more than its last
 * call took in. Quit and Kill both set the process ID to 0, so that the child is waited for once
 * and the destructor's Kill then does nothing.
 */
#include "tests/engine/network/processes/PlayerProcess.h"

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <stdexcept>
#include <utility>

#include "base/text/Strings.h"

namespace vexil {

PlayerProcess::PlayerProcess() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) throw std::runtime_error("no socket pair");
    m_Channel = ends[0];

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    // The copies made for the child lack the close-on-exec flag of the original ends, so they
    // alone survive into the program.
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO}) posix_spawn_file_actions_adddup2(&actions, ends[1], stream);

    const std::string data = "XDG_DATA_HOME=" + m_Home.Path();
    const char* arguments[] = {"env",          data.c_str(),          "SDL_AUDIODRIVER=dummy",
                               PLAYER_PROGRAM, m_Home.Path().c_str(), nullptr};
    const int error = posix_spawnp(&m_ID, arguments[0], &actions, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&actions);
    // Were this copy kept open, the channel would not report its end when the child goes.
    close(ends[1]);
    if (error != 0) throw std::runtime_error("the player did not start");
}

PlayerProcess::~PlayerProcess() {
    Kill();
    close(m_Channel);
}

void PlayerProcess::Tell(const std::string& command) {
    const std::string line = command + '\n';
    // The flag turns a write to a dead player into an error instead of a signal that would end the
    // test.
    send(m_Channel, line.data(), line.size(), MSG_NOSIGNAL);
}

bool PlayerProcess::HasNoted(const std::string& note) {
    char buffer[4096];
    // Takes what is there without waiting, so it can be polled. The closing newline in the search
    // keeps "Buoy at 7" from matching "Buoy at 70".
    for (ssize_t count; (count = recv(m_Channel, buffer, sizeof buffer, MSG_DONTWAIT)) > 0;)
        m_Output.append(buffer, count);
    return m_Output.find("> " + note + '\n') != std::string::npos;
}

std::vector<std::string> PlayerProcess::GetNotes(const std::string& text) const {
    std::vector<std::string> notes;
    for (const std::string& line : SplitString(m_Output, '\n')) {
        if (line.starts_with("> ") && line.find(text) != std::string::npos) notes.push_back(line.substr(2));
    }
    return notes;
}

bool PlayerProcess::Quit() {
    // Ends the child's input, on which it leaves its loop and shuts down, while its output can
    // still arrive.
    shutdown(m_Channel, SHUT_WR);
    int status = -1;
    waitpid(std::exchange(m_ID, 0), &status, 0);
    return status == 0;
}

void PlayerProcess::Kill() {
    if (m_ID == 0) return;
    kill(m_ID, SIGKILL);
    waitpid(std::exchange(m_ID, 0), nullptr, 0);
}

}  // namespace vexil
