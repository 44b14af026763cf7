#pragma once

#include <string>
#include <vector>

namespace vexil {

/// Notes, by name, the GL state calls made while it lives. They still reach the driver.
class GLRecorder {
public:
    GLRecorder() { s_Calls = &m_Calls; }
    ~GLRecorder() { s_Calls = nullptr; }

    const std::vector<std::string>& GetCalls() const { return m_Calls; }

    static void Record(const char* name) {
        if (s_Calls) s_Calls->emplace_back(name);
    }

private:
    static inline std::vector<std::string>* s_Calls = nullptr;
    std::vector<std::string> m_Calls;
};

}  // namespace vexil
