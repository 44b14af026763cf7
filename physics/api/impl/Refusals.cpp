/*
 * Formats the messages for calls that are not carried out and files each under the source location
 * inside its `Operation`, so a report points there and not here.
 */
#include "physics/api/impl/Refusals.h"

#include "physics/foundation/Report.h"

namespace ph {

void reportRefusal(const char* classWord, Operation operation, const char* reason) {
    PhFoundationReport({PhErrorCode::kInvalidParameter, operation.where}, "%s::%s: %s", classWord, operation.name,
                       reason);
}

void reportInvalidDesc(const char* classWord, Operation operation, const char* reason, const char* fault) {
    PhFoundationReport({PhErrorCode::kInvalidParameter, operation.where}, "%s::%s: %s %s", classWord, operation.name,
                       reason, fault);
}

// An invalid operation rather than an invalid parameter: the same call can succeed later.
void reportBusyScene(Operation operation) {
    PhFoundationReport({PhErrorCode::kInvalidOperation, operation.where},
                       "PhysicsSDK: %s: WriteLock is still acquired. Procedure call skipped to avoid a deadlock!",
                       operation.name);
}

}  // namespace ph
