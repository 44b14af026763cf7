/*
 * Turns a list of values into bytes and back. Reading works on a view that shrinks from the front:
 * each step checks that enough bytes are left, takes them and moves on, and the first step that
 * fails makes the whole archive invalid. `ToText` stands apart and serves callers that need a
 * value as text.
 */
#include "platform/storage/ValueList.h"

#include <bit>
#include <charconv>
#include <cstring>

namespace vexil {
namespace {

constexpr std::string_view kSignature = "VXVL";

/// The alternatives of `StoredValue`.
enum Kind : uint8_t { kInteger, kFloat, kText };

template <class T>
void Append(std::string& bytes, T value) {
    // Copies the bytes as they lie in memory, so the little-endian format rests on a little-endian
    // machine.
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(T));
}

// On failure both `bytes` and `value` stay as they were.
template <class T>
bool Take(std::string_view& bytes, T& value) {
    if (bytes.size() < sizeof(T)) return false;
    // The bytes may lie at any address, so they are copied rather than read through a cast
    // pointer.
    std::memcpy(&value, bytes.data(), sizeof(T));
    bytes.remove_prefix(sizeof(T));
    return true;
}

bool TakeValue(std::string_view& bytes, ValueList& values) {
    uint8_t kind = 0;
    uint32_t word = 0;
    // Every kind has the same head of five bytes; the kind decides what the word means.
    if (!Take(bytes, kind) || !Take(bytes, word)) return false;

    if (kind == kInteger) {
        values.emplace_back(std::bit_cast<int32_t>(word));
    } else if (kind == kFloat) {
        values.emplace_back(std::bit_cast<float>(word));
    } else if (kind == kText && word <= bytes.size()) {
        // The length has been checked against what is left, since `substr` would quietly shorten
        // the text.
        values.emplace_back(std::string(bytes.substr(0, word)));
        bytes.remove_prefix(word);
    } else {
        return false;
    }
    return true;
}

}  // namespace

// The list {7, "ab"} takes 20 bytes: 4 for the signature, 4 for the count, 5 for the number and 5
// + 2 for the text.
std::string ArchiveValues(const ValueList& values) {
    std::string bytes(kSignature);
    Append(bytes, static_cast<uint32_t>(values.size()));
    for (const StoredValue& value : values) {
        // The index of the alternative is the kind byte, so `Kind` and `StoredValue` must keep the
        // same order, and a new order would misread existing files.
        Append(bytes, static_cast<Kind>(value.index()));
        if (const auto* text = std::get_if<std::string>(&value)) {
            Append(bytes, static_cast<uint32_t>(text->size()));
            bytes += *text;
        } else if (const auto* integer = std::get_if<int32_t>(&value)) {
            Append(bytes, *integer);
        } else {
            Append(bytes, std::get<float>(value));
        }
    }
    return bytes;
}

std::optional<ValueList> UnarchiveValues(std::string_view bytes) {
    if (!bytes.starts_with(kSignature)) return std::nullopt;
    bytes.remove_prefix(kSignature.size());

    uint32_t count = 0;
    if (!Take(bytes, count)) return std::nullopt;
    ValueList values;
    // The count is not used to reserve memory. A huge false one just ends at the first value for
    // which no bytes are left.
    while (values.size() < count) {
        if (!TakeValue(bytes, values)) return std::nullopt;
    }
    if (!bytes.empty()) return std::nullopt;
    return values;
}

std::string ToText(const StoredValue& value) {
    if (const auto* text = std::get_if<std::string>(&value)) return *text;
    if (const auto* integer = std::get_if<int32_t>(&value)) return std::to_string(*integer);

    // Without an exponent, so that the leading integer of the text is that of the number.
    char digits[64];
    // With an exponent, 1e+20 would read as the integer 1. Even the largest and smallest floats
    // fit into 64 characters in this form.
    return {digits, std::to_chars(digits, std::end(digits), std::get<float>(value), std::chars_format::fixed).ptr};
}

}  // namespace vexil
