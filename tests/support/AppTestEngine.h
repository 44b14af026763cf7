#pragma once

#include "tests/support/TestApp.h"

namespace vexil {

/// The native half of scripts/AppTest.cs: an application that tests in C# play. Every run plays the same game.
class AppTestEngine {
public:
    /// Filling pixels is most of a test's cost. So Mesa leaves that out, unless the test `looksAtPixels` or somebody
    /// wants pictures. The engine culls, sorts and draws as ever.
    explicit AppTestEngine(const std::string& bundlePath, bool looksAtPixels = false);

    void RunFrames(int count);

    TestApp& GetApp() { return m_App; }

private:
    TestApp m_App;
    std::string m_PicturePath;
};

}  // namespace vexil
