/*
 * Copies the data folder file by file, notes the objects of each file that has some, and shortens
 * the bulky ones in place. Only words inside the files change, never their length, so the noted
 * positions stay valid.
 */
#include "tests/game/abuse/BundleCopy.h"

#include <filesystem>
#include <fstream>

#include "engine/scripting/runtime/MonoRuntime.h"
#include "tests/base/CapturedLog.h"

namespace vexil {
namespace {

namespace fs = std::filesystem;

// A picture of 64 by 64 pixels takes 16384 bytes at 4 bytes a pixel, or 21844 with all its smaller
// mip levels, which fits.
constexpr int32_t kKeptBytes = 32 * 1024;
constexpr int32_t kKeptSide = 64;  ///< Pixels.

int32_t ReadWord(const std::string& path, size_t position) {
    int32_t word = 0;
    std::ifstream(path, std::ios::binary).seekg(position).read(reinterpret_cast<char*>(&word), sizeof word);
    return word;
}

void WriteWords(const std::string& path, size_t position, std::initializer_list<int32_t> words) {
    ExchangeBytes(path, position, {reinterpret_cast<const char*>(words.begin()), words.size() * sizeof(int32_t)});
}

/// A sound or a texture begins with its name and ends with its bytes, which the word before them counts.
void Shrink(const std::string& path, const ObjectInfo& asset) {
    const auto aligned = [](int32_t size) { return (size + 3) / 4 * 4; };
    // The name is a length, then letters padded to a multiple of 4: five letters put this at
    // byteStart + 4 + 8.
    const int32_t afterName = asset.byteStart + 4 + aligned(ReadWord(path, asset.byteStart));
    // Goes on word by word until one, read as a length, reaches exactly to the object's end. In an
    // object of 100 bytes, a 36 at offset 60 fits, as 60 + 4 + 36 = 100.
    int32_t count = afterName;
    while (count + 4 + aligned(ReadWord(path, count)) != asset.byteStart + asset.byteSize) count += 4;
    WriteWords(path, count, {kKeptBytes});
    if (asset.classID == ClassID::kTexture2D) WriteWords(path, afterName, {kKeptSide, kKeptSide, kKeptBytes});
}

}  // namespace

BundleCopy::BundleCopy() {
    InitializeMonoRuntime({HALVANE_BUNDLE "/Data/Managed"}, HALVANE_BUNDLE "/Data/Managed");
    fs::create_directory(m_Folder / "Data");
    for (const fs::directory_entry& entry : fs::directory_iterator(HALVANE_BUNDLE "/Data")) {
        const std::string copy = m_Folder / ("Data/" + entry.path().filename().string());
        fs::copy(entry.path(), copy, fs::copy_options::recursive);
        const CapturedLog quiet;
        const auto file = entry.is_regular_file() ? SerializedFile::InitializeRead(copy, 1024, 2) : nullptr;
        if (!file || file->GetObjects().empty()) continue;

        m_Objects[copy] = file->GetObjects();
        for (const ObjectInfo& object : file->GetObjects()) {
            const bool isBulky = object.classID == ClassID::kAudioClip || object.classID == ClassID::kTexture2D;
            if (isBulky && object.byteSize > 2 * kKeptBytes) Shrink(copy, object);
        }
    }
}

std::string ExchangeBytes(const std::string& path, size_t position, const std::string& bytes) {
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    std::string old = bytes;
    file.seekg(position).read(old.data(), std::ssize(old));
    // A file stream needs this seek between reading and writing.
    file.seekp(position).write(bytes.data(), std::ssize(bytes));
    return old;
}

}  // namespace vexil
