/*
 * Serves the sound engine's file calls from a download that may still be arriving. The name passed
 * to open is really the address of the ClipDownload, which becomes the handle, while a cursor made
 * for that opening travels as the user data. Open and read hold the download's lock while they use
 * its bytes; seek and close touch the cursor alone.
 */
#include "engine/audio/ClipDownload.h"

#include <algorithm>
#include <mutex>

#include "base/math/Scalar.h"

namespace vexil {
namespace {

/// Several sounds may read one download, each at its own place.
struct ReadCursor {
    uint32_t position = 0;
    uint32_t fileSize = 0;  ///< Estimated from the progress.
};

CHIME_RESULT DownloadOpenCallback(const void* name, uint32_t& fileSize, void*& handle, void*& userData) {
    if (!name) return Chime::kInvalidParameter;
    auto& download = *static_cast<ClipDownload*>(const_cast<void*>(name));
    const std::scoped_lock lock(download);
    if (download.GetData().empty()) return Chime::kNotReady;

    // The total is the bytes so far divided by the progress: 300,000 bytes at 0.25 give 1,200,000.
    fileSize = SaturatingCast<uint32_t>(static_cast<double>(download.GetData().size()) / download.GetProgress());
    handle = &download;
    userData = new ReadCursor{.fileSize = fileSize};
    return Chime::kOk;
}

CHIME_RESULT DownloadCloseCallback(void* handle, void* userData) {
    if (!handle) return Chime::kInvalidParameter;
    // Open allocated just the cursor, so the download itself must not be deleted here.
    delete static_cast<ReadCursor*>(userData);
    return Chime::kOk;
}

CHIME_RESULT DownloadReadCallback(void* handle, void* buffer, uint32_t size, uint32_t& bytesRead, void* userData) {
    if (!handle) return Chime::kInvalidParameter;
    auto& download = *static_cast<ClipDownload*>(handle);
    auto& cursor = *static_cast<ReadCursor*>(userData);
    const std::scoped_lock lock(download);
    const std::span<const uint8_t> data = download.GetData();
    if (data.size() < cursor.position) return Chime::kNotReady;

    bytesRead = static_cast<uint32_t>(std::min<size_t>(data.size() - cursor.position, size));
    std::ranges::copy(data.subspan(cursor.position, bytesRead), static_cast<uint8_t*>(buffer));
    cursor.position += bytesRead;
    return bytesRead < size ? Chime::kEndOfFile : Chime::kOk;
}

CHIME_RESULT DownloadSeekCallback(void* handle, uint32_t position, void* userData) {
    if (!handle) return Chime::kInvalidParameter;
    auto& cursor = *static_cast<ReadCursor*>(userData);
    // The limit is the estimated size, so a seek may go beyond the bytes received; reads there
    // return kNotReady until the data reaches that position.
    if (position > cursor.fileSize) return Chime::kCannotSeek;
    cursor.position = position;
    return Chime::kOk;
}

}  // namespace

CHIME_FILE_CALLBACKS GetDownloadCallbacks() {
    return {.open = DownloadOpenCallback,
            .close = DownloadCloseCallback,
            .read = DownloadReadCallback,
            .seek = DownloadSeekCallback};
}

}  // namespace vexil
