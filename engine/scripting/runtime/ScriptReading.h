#pragma once

#include <utility>

#include "base/threads/CurrentThread.h"

namespace vexil {

/// While one lives on a thread, a script is being read there from a file. Its constructor and field initializers run in
/// the middle of that, mostly on the loading thread, so only a few internal calls are open to them: see
/// `InternalCalls::AllowInConstructors`.
class ScriptReading {
public:
    explicit ScriptReading(bool isUnderWay = true) : m_Outer(std::exchange(s_IsUnderWay, isUnderWay)) {
        s_IsSceneOpen = false;
    }
    ScriptReading(const ScriptReading&) = delete;
    ~ScriptReading() {
        s_IsUnderWay = m_Outer;
        s_IsSceneOpen = false;
    }

    static bool IsUnderWay() { return s_IsUnderWay; }

    /// Whether scripts may use the scene from here: on the main thread, while none is being read.
    static bool IsSceneOpen() {
        if (!s_IsSceneOpen) [[unlikely]]
            s_IsSceneOpen = !s_IsUnderWay && CurrentThread::IsMain();
        return s_IsSceneOpen;
    }

private:
    static inline constinit thread_local bool s_IsUnderWay = false;
    static inline constinit thread_local bool s_IsSceneOpen = false;  ///< Once somebody has asked.

    bool m_Outer;
};

}  // namespace vexil
