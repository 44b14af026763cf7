#pragma once

namespace vexil {

/// Whether the application ends after this frame.
bool IsQuitRequested();
void SetQuitRequested(bool requested);

}  // namespace vexil
