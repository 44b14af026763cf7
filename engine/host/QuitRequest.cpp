/*
 * Keeps one process-wide flag that says whether quitting was requested.
 */
#include "engine/host/QuitRequest.h"

namespace vexil {
namespace {

bool gIsRequested = false;

}  // namespace

bool IsQuitRequested() {
    return gIsRequested;
}

void SetQuitRequested(bool requested) {
    gIsRequested = requested;
}

}  // namespace vexil
