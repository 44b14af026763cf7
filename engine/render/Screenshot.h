#pragma once

#include <string_view>

namespace vexil {

/// Asks for the frame to be saved as a PNG file in the documents folder. Of several requests in a frame the last wins.
void QueueScreenshot(std::string_view fileName);

/// Saves the screen, upright, if that was asked for. Runs once the frame is drawn and before it is presented.
void CaptureQueuedScreenshot();

}  // namespace vexil
