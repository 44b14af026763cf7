#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

#include "tests/base/TemporaryFolder.h"

namespace vexil {

/// A running `network_test_player`: see PlayerMain.cpp. It is killed when this goes.
class PlayerProcess {
public:
    PlayerProcess();
    ~PlayerProcess();

    void Tell(const std::string& command);
    /// Whether its scripts have made that note by now.
    bool HasNoted(const std::string& note);
    /// In order, those that contain the text.
    std::vector<std::string> GetNotes(const std::string& text) const;
    /// All that it has printed.
    const std::string& GetOutput() const { return m_Output; }

    /// Lets it shut down, and answers whether that went well.
    bool Quit();
    void Kill();

private:
    TemporaryFolder m_Home;  ///< For all its files, which a killed player cannot remove.
    pid_t m_ID = 0;
    int m_Channel;  ///< Its input and its output.
    std::string m_Output;
};

}  // namespace vexil
