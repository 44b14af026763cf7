#include "engine/render/Screenshot.h"

#include "base/Log.h"
#include "base/text/PathNames.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/image/ImagePNG.h"
#include "engine/graphics/texture/RenderTexture.h"
#include "platform/storage/UserFolders.h"

namespace vexil {
namespace {

std::optional<std::string> gQueuedPath;

}  // namespace

void QueueScreenshot(std::string_view fileName) {
    gQueuedPath = AppendPathName(GetPersistentDataPath(), fileName);
}

void CaptureQueuedScreenshot() {
    const std::optional<std::string> path = std::exchange(gQueuedPath, std::nullopt);
    if (!path) return;
    if (!gGfxDevice) {
        LogError("Failed to capture screen shot");
        return;
    }
    RenderTexture::SetActive(nullptr);
    ImageBuffer picture = gGfxDevice->ReadPicture(gGfxDevice->GetTargetRect());
    picture.ReformatIfNeeded(picture.GetWidth(), picture.GetHeight(), TextureFormat::kRGB24, ScaleMode::kNone);
    if (!SaveImagePNG(picture, *path)) LogError("Failed to store screen shot");
}

}  // namespace vexil
