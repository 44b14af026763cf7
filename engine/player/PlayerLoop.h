#pragma once

namespace vexil {

/// Runs one frame. Scripts rely on the order of its steps. The picture of a frame is presented when the next begins.
///
/// `batchMode` runs without a window. That, like `performRendering` false, skips the cameras and the end-of-frame
/// calls. Returns the seconds that it took to present and to draw.
double PlayerLoop(bool batchMode = false, bool performRendering = true);

/// Makes the next frame a first frame, which has nothing to present.
void ResetPlayerLoop();

}  // namespace vexil
