#pragma once

#include <string_view>

#include "transport/system/Containers.h"

namespace vexil::net {

/// A text that never changes, so its copies share it. They may live on different threads.
class SharedString {
public:
    static constexpr size_t kMaxFormattedLength = 8095;

    SharedString() = default;
    explicit SharedString(std::string_view text) : m_Text(text.empty() ? nullptr : MakeShared<String>(text)) {}
    /// printf, cut to kMaxFormattedLength.
    static SharedString Format(const char* format, ...) __attribute__((format(printf, 1, 2)));

    const char* CStr() const { return m_Text ? m_Text->c_str() : ""; }
    std::string_view View() const { return CStr(); }
    void Free() { m_Text.reset(); }

    /// Whether a dotted address fits this text as a pattern, in which "*" stands for all the rest: "192.168.*".
    bool MatchesAddress(std::string_view address) const;

private:
    NetSharedPtr<const String> m_Text;
};

}  // namespace vexil::net
