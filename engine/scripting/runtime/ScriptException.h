#pragma once

#include <stdexcept>
#include <string>

// How an internal call fails. The functions throw a C++ exception, so that destructors run; the wrapper around every
// internal call catches it and hands the script its managed twin.

namespace vexil {

/// A managed exception on its way to the calling script.
class ScriptException : public std::runtime_error {
public:
    /// `systemClass` names a class of the namespace System; null stands for `VexilException`.
    ScriptException(const char* systemClass, const std::string& message)
        : std::runtime_error(message), m_SystemClass(systemClass) {}

    const char* GetSystemClass() const { return m_SystemClass; }

private:
    const char* m_SystemClass;
};

/// The message is cut to 5119 bytes.
[[noreturn]] void RaiseVexilException(const char* format, ...) __attribute__((format(printf, 1, 2)));
[[noreturn]] void RaiseNullException(const char* message = "");
[[noreturn]] void RaiseOutOfRangeException(const char* message = "");
[[noreturn]] void RaiseStackOverflowException();

/// Makes the runtime throw once the running internal call returns. Other C++ exceptions become a `VexilException`.
void SetPendingScriptException(const std::exception& exception);

}  // namespace vexil
