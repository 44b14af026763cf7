/*
 * Keeps one growing byte array with a read position at the front and a bit cursor in the last
 * byte. Whole-file import and export go through the same bytes.
 */
#include "physics/geo/BlockArray.h"

#include <algorithm>
#include <climits>
#include <fstream>

namespace ph {

bool GeoBlockArray::ReadBuffer(std::span<std::byte> destination) {
    if (destination.size() > GetRemainingBytes()) return false;
    std::ranges::copy(GetBytes().subspan(readPosition, destination.size()), destination.begin());
    readPosition += destination.size();
    return true;
}

void GeoBlockArray::StoreBuffer(std::span<const std::byte> source) {
    // Closes a partly filled byte, so the next PushBit opens a new one.
    freeBits = 0;
    bytes.insert(bytes.end(), source.begin(), source.end());
}

void GeoBlockArray::PushBit(bool bit) {
    if (freeBits == 0) {
        bytes.emplace_back();
        freeBits = CHAR_BIT;
    }
    // Pushing 1, 0, 1 into a new byte sets bits 7 and 5, giving 0xA0.
    bytes.back() |= std::byte{bit} << --freeBits;
}

void GeoBlockArray::Seek(size_t position) {
    // The end itself is allowed; the bound keeps GetRemainingBytes from wrapping.
    if (position <= bytes.size()) readPosition = position;
}

bool GeoBlockArray::Import(const char* path) {
    std::ifstream file(path, std::ios::binary);
    GeoBlockArray loaded;
    char block[4096];
    do {
        file.read(block, sizeof(block));
        loaded.StoreBuffer(std::as_bytes(std::span(block, static_cast<size_t>(file.gcount()))));
    } while (file);
    // A short last read sets eof, whereas a file that failed to open has failed without it.
    if (!file.eof() || file.bad()) return false;
    *this = std::move(loaded);
    return true;
}

bool GeoBlockArray::Export(const char* path) const {
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Closing flushes, so late write errors show in good().
    file.close();
    return file.good();
}

}  // namespace ph
