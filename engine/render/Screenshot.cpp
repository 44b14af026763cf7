/*
 * Keeps a requested path until the end of the frame, then reads the picture from the device and
 * stores it as a PNG. Only conversion and writing may move to a thread; the device is read by the
 * caller.
 */
#include "engine/render/Screenshot.h"

#include <thread>

#include "base/Log.h"
#include "base/text/PathNames.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/image/ImagePNG.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "platform/storage/UserFolders.h"

namespace vexil {
namespace {

// Holds one request: a second in the same frame replaces the first.
std::optional<std::string> gQueuedPath;
std::jthread gWriterThread;

void StoreScreenshot(ImageBuffer picture, const std::string& path) {
    picture.ReformatIfNeeded(picture.GetWidth(), picture.GetHeight(), TextureFormat::kRGB24, ScaleMode::kNone);
    if (!SaveImagePNG(picture, path)) LogError("Failed to store screen shot");
}

}  // namespace

void QueueScreenshot(std::string_view fileName) {
    const std::string folder = GetPersistentDataPath();
    // With the folder "/data", "/data/a.png" stays and "a.png" becomes "/data/a.png". The added
    // slash keeps "/database/a.png" from matching.
    gQueuedPath = fileName.starts_with(folder + '/') ? std::string(fileName) : AppendPathName(folder, fileName);
}

void CaptureQueuedScreenshot(ScreenshotWriter writer) {
    // Emptied before anything can fail, so a failed capture is not tried again.
    const std::optional<std::string> path = std::exchange(gQueuedPath, std::nullopt);
    if (!path) return;
    if (!gGfxDevice) {
        LogError("Failed to capture screen shot");
        return;
    }
    RenderTexture::SetActive(nullptr);
    ImageBuffer picture = gGfxDevice->ReadPicture(gGfxDevice->GetTargetRect());
    StopScreenshotThread();  // It may be writing the same file.
    if (writer == ScreenshotWriter::kThread) {
        gWriterThread = std::jthread(StoreScreenshot, std::move(picture), *path);
    } else {
        StoreScreenshot(std::move(picture), *path);
    }
}

void StopScreenshotThread() {
    // Not joinable before the first picture or after a join, so repeated calls do nothing.
    if (gWriterThread.joinable()) gWriterThread.join();
}

}  // namespace vexil
