#pragma once

#include <string>
#include <vector>

namespace vexil {

/// Notes, by name, the GL state calls made while it lives. They still reach the driver. At most one may exist.
class GLRecorder {
public:
    GLRecorder();
    ~GLRecorder();
    GLRecorder(const GLRecorder&) = delete;
    GLRecorder& operator=(const GLRecorder&) = delete;

    const std::vector<std::string>& GetCalls() const { return m_Calls; }

private:
    std::vector<std::string> m_Calls;
};

}  // namespace vexil
