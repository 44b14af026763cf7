/*
 * Fixed texts for the ways a package stream can fail, each a plain pointer to a string literal.
 * Literals live as long as the program, so code that passes one on neither copies nor frees it,
 * and null stays free to mean that there is no error.
 */
#pragma once

/// All that can go wrong with a package.
namespace vexil::web_errors {

inline constexpr const char* kBadHeader = "Invalid Vexil Web File (Can't parse header).";
inline constexpr const char* kBadProperties = "Invalid Vexil Web File (Couldn't Decode Properties).";
inline constexpr const char* kBadBody = "Invalid Vexil Web File (Decompression Failure).";
inline constexpr const char* kBadDirectory = "Invalid Vexil Web File (Can't read Directory).";
inline constexpr const char* kBadLength = "Bad file length.";
inline constexpr const char* kTooLarge = "Invalid Vexil Web File (Unpacks to more than a game can use).";
inline constexpr const char* kTakenName = "The package has a file that is named like one of the game's own files.";

// From here on the package itself may be sound: these are failures to store it in the cache.
inline constexpr const char* kCacheIsFull = "Not enough space in cache to write file.";
inline constexpr const char* kCannotWriteFile = "Couldn't write to cache file!";
inline constexpr const char* kCannotWriteInfo = "Couldn't write cache header file.";
inline constexpr const char* kCannotRemoveOld = "Couldn't remove existing cached file.";
inline constexpr const char* kCannotMove = "Couldn't move cache data into place.";

}  // namespace vexil::web_errors
