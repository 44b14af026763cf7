#pragma once

#include <array>
#include <type_traits>
#include <unordered_map>

#include "base/Log.h"
#include "base/text/Strings.h"
#include "transport/system/NetTime.h"

// The layer's log lines. They are written like printf's, but "%s" also takes a string or anything with a `ToString`,
// and nothing is converted for a line that the debug level hides.
//
//     NetLogInfo("Connected to %s", address);

namespace vexil {

enum NetworkDebugLevel : int { kNetLogErrors = 0, kNetLogInfo = 1, kNetLogFull = 2 };

/// The network manager's; `kNetLogErrors` while there is none.
int GetNetworkDebugLevel();

namespace netlog {

/// Others can provoke errors at will, so a line that repeats is left out until the minute is over.
class ErrorLimit {
public:
    bool MayLog(const char* format);

private:
    struct LineCount {
        net::TimeMS since = 0;
        int count = 0;
    };

    std::unordered_map<const char*, LineCount> m_Lines;  ///< As many as the code has formats.
};

/// What the network manager's limit says, unless the debug level asks for more than errors.
bool MayLogError(const char* format);

template <class T>
constexpr bool kIsNumber = std::is_integral_v<T> || std::is_enum_v<T>;

/// A format and the line that it stands on. One that does not fit the arguments does not compile.
template <class... Arguments>
struct CheckedFormat {
    consteval CheckedFormat(const char* text, std::source_location where = std::source_location::current())
        : text(text), where(where) {
        const std::string_view format = text;
        size_t at = format.find('%');
        for (const bool isNumber : std::array<bool, sizeof...(Arguments)>{kIsNumber<Arguments>...}) {
            if (at == format.npos || isNumber == (format[at + 1] == 's')) throw "an argument does not fit";
            at = format.find('%', at + 1);
        }
        if (at != format.npos) throw "an argument is missing";
    }

    const char* text;
    std::source_location where;
};

template <class... Arguments>
using FormatOf = CheckedFormat<std::type_identity_t<Arguments>...>;

template <class T>
auto ToPrintable(const T& value) {
    if constexpr (kIsNumber<T>) {
        return static_cast<int>(value);
    } else if constexpr (requires { value.ToString(); }) {
        return value.ToString();
    } else {
        return std::string(value);
    }
}

inline int ToVararg(int number) {
    return number;
}

inline const char* ToVararg(const std::string& text) {
    return text.c_str();
}

template <class... Arguments>
void Write(int level, LogMode mode, int context, FormatOf<Arguments...> format, const Arguments&... arguments) {
    if (GetNetworkDebugLevel() < level || (level == kNetLogErrors && !MayLogError(format.text))) return;
    if constexpr (sizeof...(Arguments) == 0) {
        DebugLog(format.text, mode, context, format.where);
    } else {
        DebugLog(Format(format.text, ToVararg(ToPrintable(arguments))...), mode, context, format.where);
    }
}

}  // namespace netlog

template <class... Arguments>
void NetLogFull(netlog::FormatOf<Arguments...> format, const Arguments&... arguments) {
    netlog::Write(kNetLogFull, kLogLine, 0, format, arguments...);
}

template <class... Arguments>
void NetLogInfo(netlog::FormatOf<Arguments...> format, const Arguments&... arguments) {
    netlog::Write(kNetLogInfo, kLogLine, 0, format, arguments...);
}

/// A plain line that is shown along with the errors.
template <class... Arguments>
void NetLog(netlog::FormatOf<Arguments...> format, const Arguments&... arguments) {
    netlog::Write(kNetLogErrors, kLogLine, 0, format, arguments...);
}

template <class... Arguments>
void NetLogError(netlog::FormatOf<Arguments...> format, const Arguments&... arguments) {
    netlog::Write(kNetLogErrors, kLogError, 0, format, arguments...);
}

/// `context` is the instance ID of the object concerned.
template <class... Arguments>
void NetLogError(int context, netlog::FormatOf<Arguments...> format, const Arguments&... arguments) {
    netlog::Write(kNetLogErrors, kLogError, context, format, arguments...);
}

}  // namespace vexil
