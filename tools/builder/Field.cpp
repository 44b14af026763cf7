/*
 * Holds one value of a type tree, as raw bytes or as nested members, and converts it to and from
 * the engine's serialized form. Numbers and arrays of single bytes keep their content in
 * `m_Bytes`, structures and other arrays in `m_Members`. Reading and writing walk the members in
 * the same order and pad at the same places, so both must change together. A field points to its
 * type without owning it, so the type tree must outlive the field.
 */
#include "tools/builder/Field.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <ranges>
#include <stdexcept>

#include "base/text/Strings.h"

namespace vexil {
namespace {

template <class T>
std::string BytesOf(T value) {
    return {reinterpret_cast<const char*>(&value), sizeof(value)};
}

int32_t ToInt32(const std::string& bytes) {
    int32_t value = 0;
    std::memcpy(&value, bytes.data(), sizeof(value));
    return value;
}

// The loose form for comparing names: "m_Local Position" and "localPosition" both become
// "localposition".
std::string Simplify(std::string_view name) {
    std::string simple = ToLowerString(name.substr(name.starts_with("m_") ? 2 : 0));
    std::erase(simple, ' ');
    return simple;
}

}  // namespace

// Builds the whole tree below a structure, with its numbers at zero. An array starts empty, since
// the type does not tell its length.
Field::Field(const TypeTree& type) : m_Type(&type) {
    if (IsNumber()) {
        m_Bytes.resize(static_cast<size_t>(type.byteSize));
    } else if (!type.isArray) {
        for (const TypeTree& member : type.children) m_Members.emplace_back(member);
    }
}

std::string Field::GetReferredClass() const {
    // "PPtr<Mesh>" in an engine class, "PPtr<$Mesh>" in a script.
    const std::string& type = m_Type->type;
    // In "PPtr<$Mesh>" the last of these signs is at 5, so the name starts at 6 and has 11 - 6 - 1
    // = 4 letters.
    const size_t start = type.find_last_of("<$") + 1;
    return type.substr(start, type.size() - start - 1);
}

Field* Field::Find(std::string_view path) {
    if (IsArray()) return nullptr;
    const size_t dot = path.find('.');
    const std::string_view name = path.substr(0, dot);
    const auto storedName = [](const Field& member) -> std::string_view { return member.m_Type->name; };

    // Searched backwards, so that the last of several members with the same name wins.
    auto newestFirst = m_Members | std::views::reverse;
    auto member = std::ranges::find(newestFirst, name, storedName);
    if (member == newestFirst.end()) {
        // An exact match anywhere goes before a loose one: "speed" finds "speed" even if a later
        // member is called "m_Speed".
        member =
            std::ranges::find(newestFirst, Simplify(name), [&](const Field& m) { return Simplify(storedName(m)); });
    }
    if (member == newestFirst.end()) return nullptr;
    return dot == std::string_view::npos ? &*member : member->Find(path.substr(dot + 1));
}

Field& Field::operator[](std::string_view path) {
    Field* member = Find(path);
    if (!member) throw std::logic_error(m_Type->type + " has no field '" + std::string(path) + "'");
    return *member;
}

// Answers false if the type cannot hold the value, and the field then keeps its old bytes.
bool Field::SetNumber(double value) {
    if (!IsNumber()) throw std::logic_error("'" + m_Type->name + "' is not a number");
    if (m_Type->type == "float") {
        // Infinity and NaN pass, as a float can hold them, but finite values beyond its range do
        // not.
        if (std::isfinite(value) && std::abs(value) > std::numeric_limits<float>::max()) return false;
        m_Bytes = BytesOf(static_cast<float>(value));
    } else if (m_Type->type == "bool") {
        if (value != 0 && value != 1) return false;
        m_Bytes = BytesOf(value == 1);
    } else if (m_Type->type == "double") {
        m_Bytes = BytesOf(value);
    } else {
        // Either signedness will do: -1 is a handy way to write a full mask.
        const double range = std::ldexp(1, 8 * m_Type->byteSize);
        // For one byte the range is 256, so whole numbers from -128 to 255 are accepted. Fractions
        // and NaN differ from their floor and are refused.
        if (value != std::floor(value) || value < -range / 2 || value >= range) return false;
        // Keeps the low bytes, which come first on a little-endian machine: 255 and -1 both give
        // the single byte 0xFF.
        m_Bytes = BytesOf(static_cast<int64_t>(value)).substr(0, m_Bytes.size());
    }
    return true;
}

// Arrays lose their elements, while other fields keep their shape and become zero. A spare stays,
// for elements to come.
void Field::Clear() {
    if (m_Type->isArray) {
        m_Bytes.clear();
        m_Members.clear();
    }
    std::ranges::fill(m_Bytes, '\0');
    for (Field& member : m_Members) member.Clear();
}

Field& Field::Append() {
    if (!IsArray()) throw std::logic_error("'" + m_Type->name + "' is not an array");
    if (!m_Type->isArray) return m_Members.front().Append();
    // The reference holds only until the next element is added, which may move the others.
    return m_Members.emplace_back(m_Spare ? *m_Spare : Field(GetElementType()));
}

void Field::SetSparesAside() {
    // Inner arrays go first, so that an element has its own spares set aside before it becomes a
    // constant spare itself.
    for (Field& member : m_Members) member.SetSparesAside();
    if (!m_Type->isArray || GetElementType().type != "Generic Mono") return;
    m_Spare = std::make_shared<const Field>(std::move(m_Members.back()));
    m_Members.pop_back();
}

void Field::FromBytes(std::span<const uint8_t> bytes) {
    Clear();
    size_t position = 0;
    Read(bytes, position);
    // Padding at the end may be left unread, but nothing beyond it.
    if (position + GetPaddingAt(position) < bytes.size()) throw std::logic_error("too many bytes for " + m_Type->type);
}

std::vector<uint8_t> Field::ToBytes() const {
    std::vector<uint8_t> bytes;
    Write(bytes);
    return bytes;
}

void Field::CollectReferences(std::vector<InstanceID>& ids) const {
    if (!IsReference()) {
        for (const Field& member : m_Members) member.CollectReferences(ids);
    } else if (const InstanceID id = ToInt32(m_Members.front().m_Bytes)) {
        // An ID of zero refers to nothing and is not collected; an object that is referred to
        // twice is listed twice.
        ids.push_back(id);
    }
}

void Field::Read(std::span<const uint8_t> bytes, size_t& position) {
    if (IsNumber()) {
        m_Bytes = Take(bytes, position, m_Bytes.size());
    } else if (m_Type->isArray) {
        const auto count = static_cast<size_t>(ToInt32(Take(bytes, position, sizeof(int32_t))));
        if (GetElementType().children.empty() && GetElementType().byteSize == 1) {
            m_Bytes = Take(bytes, position, count);
        } else {
            m_Members.assign(count, Field(GetElementType()));
        }
    }
    for (Field& member : m_Members) {
        member.Read(bytes, position);
        // Padding counts from the start of the whole buffer, which is why nested reads share one
        // position.
        if (member.m_Type->metaFlags & kMetaAlignAfter) position += GetPaddingAt(position);
    }
}

void Field::Write(std::vector<uint8_t>& bytes) const {
    if (m_Type->isArray) {
        // An array fills only one of the two, so the sum is its length: a text of five characters
        // gives 5 + 0.
        const std::string count = BytesOf(static_cast<int32_t>(m_Bytes.size() + m_Members.size()));
        bytes.insert(bytes.end(), count.begin(), count.end());
    }
    bytes.insert(bytes.end(), m_Bytes.begin(), m_Bytes.end());
    for (const Field& member : m_Members) {
        member.Write(bytes);
        if (member.m_Type->metaFlags & kMetaAlignAfter) bytes.resize(bytes.size() + GetPaddingAt(bytes.size()));
    }
}

std::string Field::Take(std::span<const uint8_t> bytes, size_t& position, size_t count) const {
    if (position + count > bytes.size()) throw std::logic_error("too few bytes for '" + m_Type->name + "'");
    const auto taken = bytes.subspan(std::exchange(position, position + count), count);
    return {taken.begin(), taken.end()};
}

}  // namespace vexil
