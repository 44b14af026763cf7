#pragma once

#include <string>
#include <string_view>

#include "base/Log.h"
#include "base/threads/Mutex.h"

namespace vexil {

/// Collects everything that any thread writes to the console while it lives. An inner one hides that text from
/// an outer one.
class CapturedLog {
public:
    CapturedLog() : m_OuterText(Text()) {
        ++s_Depth;
        Clear();
        SetConsoleWriter([](std::string_view text) {
            Mutex::AutoLock lock(s_Mutex);
            s_Text += text;
        });
    }

    ~CapturedLog() {
        if (--s_Depth == 0) SetConsoleWriter(nullptr);
        Mutex::AutoLock lock(s_Mutex);
        s_Text = m_OuterText;
    }

    std::string Text() const {
        Mutex::AutoLock lock(s_Mutex);
        return s_Text;
    }

    /// How often `fragment` was written.
    int Count(std::string_view fragment) const {
        const std::string text = Text();
        int count = 0;
        for (size_t at = text.find(fragment); at != std::string::npos; at = text.find(fragment, at + 1)) ++count;
        return count;
    }

    bool Contains(std::string_view fragment) const { return Count(fragment) > 0; }

    void Clear() {
        Mutex::AutoLock lock(s_Mutex);
        s_Text.clear();
    }

private:
    static inline Mutex s_Mutex;
    static inline std::string s_Text;
    static inline int s_Depth = 0;
    std::string m_OuterText;
};

}  // namespace vexil
