#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

namespace vexil {

/// The program that shows pages in the game's window (`PageProgram.cpp`). It ends with this object, or with the game.
class PageProcess {
public:
    /// `window` is X11's number.
    explicit PageProcess(unsigned long window);
    ~PageProcess();
    PageProcess(const PageProcess&) = delete;
    PageProcess& operator=(const PageProcess&) = delete;

    void Send(const std::string& message);
    /// The next message, if there is one.
    std::optional<std::string> Receive();
    /// Also if it could not start. Every message has been received by then.
    bool HasEnded() const { return m_HasEnded; }

private:
    pid_t m_Process = 0;
    int m_Socket = -1;
    bool m_HasEnded = false;
};

}  // namespace vexil
