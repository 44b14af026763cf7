#pragma once

#include <utility>

namespace vexil {

/// While one lives on a thread, a script is being read there from a file. Its constructor and field initializers run in
/// the middle of that, mostly on the loading thread, so only a few internal calls are open to them: see
/// `InternalCalls::AllowInConstructors`.
class ScriptReading {
public:
    explicit ScriptReading(bool isUnderWay = true) : m_Outer(std::exchange(s_IsUnderWay, isUnderWay)) {}
    ScriptReading(const ScriptReading&) = delete;
    ~ScriptReading() { s_IsUnderWay = m_Outer; }

    static bool IsUnderWay() { return s_IsUnderWay; }

private:
    static inline constinit thread_local bool s_IsUnderWay = false;

    bool m_Outer;
};

}  // namespace vexil
