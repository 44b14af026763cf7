#pragma once

namespace vexil {

/// Whether the world is being played rather than edited. A player always plays.
constexpr bool IsPlayModeActive() {
    return true;
}

}  // namespace vexil
