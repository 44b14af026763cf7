/*
 * Parses the big-endian start of a package from whatever has arrived so far. Each call begins
 * again at the first byte and overwrites the fields, so after `kIncomplete` the caller passes
 * everything from the start again, and the fields count only after `kParsed`.
 */
#include "engine/web/WebStreamHeader.h"

#include "engine/assets/files/FieldCursor.h"

namespace vexil {

WebStreamHeader::ParseResult WebStreamHeader::Parse(std::span<const uint8_t> bytes) {
    using enum ParseResult;
    // Compares only what is there: "Vex" may still become a package, while "Vey" is invalid at
    // once.
    const size_t compared = std::min(bytes.size(), sizeof kSignature);
    if (!std::ranges::equal(bytes.first(compared), std::span(kSignature, compared))) return kInvalid;

    // Once 131072 bytes are there, more input cannot help, so running short becomes an error.
    const ParseResult unfinished = bytes.size() < kLongestSize ? kIncomplete : kInvalid;
    FieldCursor cursor(bytes.first(std::min(bytes.size(), kLongestSize)), /*isBigEndian=*/true);
    cursor.ReadTerminatedText();
    formatVersion = cursor.Read<uint32_t>();
    packageVersion = cursor.ReadTerminatedText();
    engineVersion = cursor.ReadTerminatedText();
    reserved[0] = cursor.Read<uint32_t>();
    size = cursor.Read<uint32_t>();
    levelsNeeded = cursor.Read<uint32_t>();
    const size_t levelCount = cursor.ReadCount(sizeof(Level));
    if (cursor.Overran() || bytes.size() < size) return unfinished;
    if (levelCount < levelsNeeded) return kInvalid;

    levels.resize(levelCount);
    // A braced list is evaluated from left to right, so `compressedEnd` is read first.
    for (Level& level : levels) level = {cursor.Read<uint32_t>(), cursor.Read<uint32_t>()};
    reserved[1] = formatVersion >= 2 ? cursor.Read<uint32_t>() : 0;
    return cursor.Overran() ? unfinished : kParsed;
}

}  // namespace vexil
