/*
 * Carries a failure from engine code to a script in two steps. The raising functions throw a C++
 * exception that holds no more than a class name and a text. Whoever catches it passes it to
 * `SetPendingScriptException`, which builds the managed exception and leaves it pending in the
 * runtime.
 */
#include "engine/scripting/runtime/ScriptException.h"

#include <mono/metadata/exception.h>

#include "base/text/Strings.h"
#include "engine/scripting/runtime/CommonClasses.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/scripts/MonoManager.h"

namespace vexil {
namespace {

constexpr size_t kMaxMessageLength = 5119;

}  // namespace

void RaiseVexilException(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // The text is finished before the throw, which would otherwise skip `va_end`. A message of
    // 6000 bytes loses its last 881.
    const std::string message = VFormat(format, arguments);
    va_end(arguments);
    throw ScriptException(nullptr, message.substr(0, kMaxMessageLength));
}

void RaiseNullException(const char* message) {
    throw ScriptException("NullReferenceException", message);
}

void RaiseOutOfRangeException(const char* message) {
    throw ScriptException("IndexOutOfRangeException", message);
}

void RaiseStackOverflowException() {
    throw ScriptException("StackOverflowException", "The stack is too full to call the engine.");
}

void SetPendingScriptException(const std::exception& exception) {
    const auto* raised = dynamic_cast<const ScriptException*>(&exception);
    const char* systemClass = raised ? raised->GetSystemClass() : nullptr;
    // A script's own thread may still run when the engine's classes have gone.
    if (!systemClass && !GetCommonClasses().object) systemClass = "InvalidOperationException";
    // Image, namespace and class name all hang on `systemClass` and must agree: classes of System
    // lie in the core library, `VexilException` in the engine's image.
    MonoImage* image = systemClass ? mono_get_corlib() : GetEngineImage();
    MonoException* managed = mono_exception_from_name_two_strings(image, systemClass ? "System" : kEngineNamespace,
                                                                  systemClass ? systemClass : "VexilException",
                                                                  MonoStringNew(exception.what()), nullptr);
    mono_runtime_set_pending_exception(managed, true);
}

}  // namespace vexil
