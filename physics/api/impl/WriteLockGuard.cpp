/*
 * Words the reports of calls that are not carried out, taking the operation's name from the
 * caller's source location.
 */
#include "physics/api/impl/WriteLockGuard.h"

#include <string>

#include "physics/foundation/Report.h"

namespace ph {
namespace {

/// The bare name in a signature such as "virtual void ph::ApiActor::setMass(float)".
std::string operationName(std::source_location call) {
    // The parameters are cut off first, as their types may hold spaces and colons too. What
    // follows the last separator is "setMass"; without a separator, `npos + 1` is 0 and the whole
    // name stays.
    std::string_view name = call.function_name();
    name = name.substr(0, name.find('('));
    return std::string(name.substr(name.find_last_of(": ") + 1));
}

}  // namespace

void reportRefusal(const char* classWord, const char* reason, std::source_location call) {
    PhFoundationReport({PhErrorCode::kInvalidParameter, call}, "%s::%s: %s", classWord, operationName(call).c_str(),
                       reason);
}

void reportBusyScene(std::source_location call) {
    PhFoundationReport({PhErrorCode::kInvalidOperation, call},
                       "PhysicsSDK: %s: WriteLock is still acquired. Procedure call skipped to avoid a deadlock!",
                       operationName(call).c_str());
}

}  // namespace ph
