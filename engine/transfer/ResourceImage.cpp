/*
 * Loads the companion files beside a serialized file: each one found gets its slot, and a
 * streaming one keeps just its path.
 */
#include "engine/transfer/ResourceImage.h"

#include "base/FileSystem.h"
#include "base/Log.h"

namespace vexil {

ResourceImage::ResourceImage(std::string path, bool streaming) : m_Path(std::move(path)) {
    if (streaming) return;
    m_Data.resize(GetFileLength(m_Path));
    // A failed read is only logged; the data keeps its full length.
    if (!ReadFromFile(m_Path, m_Data.data(), m_Data.size())) LogError("Resource image couldn't be loaded completely");
}

ResourceImages OpenResourceImages(const std::string& path) {
    // The order must follow `ResourceImageKind`, because `i` is cast to it below.
    constexpr const char* kExtensions[] = {".gpuResourceImage", ".resourceImage", ".streamingResourceImage"};
    ResourceImages images;
    for (size_t i = 0; i < images.size(); ++i) {
        if (const std::string imagePath = path + kExtensions[i]; IsFileCreated(imagePath)) {
            images[i].emplace(imagePath, static_cast<ResourceImageKind>(i) == ResourceImageKind::kStreaming);
        }
    }
    return images;
}

}  // namespace vexil
