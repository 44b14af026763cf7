#pragma once

#include <string_view>

namespace vexil {

/// Asks for the frame to be saved as a PNG file in the documents folder. Of several requests in a frame the last wins.
void QueueScreenshot(std::string_view fileName);

/// Who encodes and writes a captured picture.
enum class ScreenshotWriter {
    kCaller,  ///< The file exists when the capture returns, which scripts rely on.
    kThread,  ///< The frame goes on meanwhile. A further capture waits until the one before is written.
};

/// Saves the screen, upright, if that was asked for. Runs once the frame is drawn and before it is presented.
void CaptureQueuedScreenshot(ScreenshotWriter writer = ScreenshotWriter::kCaller);

/// Waits for the writer thread, if it was started.
void StopScreenshotThread();

}  // namespace vexil
