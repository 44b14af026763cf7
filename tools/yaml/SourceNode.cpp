#include "tools/yaml/SourceNode.h"

#include <algorithm>

#include "base/FileSystem.h"
#include "base/text/Strings.h"

namespace vexil {

SourceNode SourceNode::Load(const std::string& file) {
    std::string text;
    if (!ReadStringFromFile(text, file)) throw SourceError(file + ": cannot be read");
    return Parse(text, file);
}

SourceNode SourceNode::Parse(const std::string& text, const std::string& file) {
    try {
        return {YAML::Load(text), file};
    } catch (const YAML::Exception& error) {
        throw SourceError(Format("%s:%d: %s", file.c_str(), error.mark.line + 1, error.msg.c_str()));
    }
}

void SourceNode::Fail(const std::string& what) const {
    throw SourceError(Format("%s:%d: %s", m_File.c_str(), m_Node.Mark().line + 1, what.c_str()));
}

SourceNode SourceNode::operator[](const std::string& key) const {
    if (auto value = Find(key)) return *value;
    Fail("'" + key + "' is missing");
}

std::optional<SourceNode> SourceNode::Find(const std::string& key) const {
    if (!IsMap()) Fail("expected a map");
    if (const YAML::Node value = m_Node[key]) return SourceNode(value, m_File);
    return std::nullopt;
}

void SourceNode::AllowKeys(std::initializer_list<std::string_view> keys) const {
    for (const auto& [key, value] : Entries()) {
        if (std::ranges::find(keys, key) == keys.end()) value.Fail("unknown key '" + key + "'");
    }
}

std::vector<std::pair<std::string, SourceNode>> SourceNode::Entries() const {
    if (!IsMap()) Fail("expected a map");
    std::vector<std::pair<std::string, SourceNode>> entries;
    for (const auto& entry : m_Node) {
        entries.emplace_back(SourceNode(entry.first, m_File).Text(), SourceNode(entry.second, m_File));
    }
    return entries;
}

std::vector<SourceNode> SourceNode::Items() const {
    if (!IsList()) Fail("expected a list");
    std::vector<SourceNode> items;
    for (const auto& item : m_Node) items.push_back({item, m_File});
    return items;
}

template <class T>
T SourceNode::As(const char* expected) const {
    T value{};
    if (!YAML::convert<T>::decode(m_Node, value)) Fail(std::string("expected ") + expected);
    return value;
}

std::string SourceNode::Text() const {
    return As<std::string>("a text");
}

float SourceNode::Number() const {
    return As<float>("a number");
}

int SourceNode::Integer() const {
    return As<int>("a whole number");
}

bool SourceNode::Flag() const {
    return As<bool>("true or false");
}

std::vector<float> SourceNode::Numbers(size_t count) const {
    if (IsScalar()) return std::vector(count, Number());
    std::vector<float> numbers;
    for (const SourceNode& item : Items()) numbers.push_back(item.Number());
    if (numbers.size() != count) Fail(Format("expected %zu numbers", count));
    return numbers;
}

Vector3f SourceNode::Vector() const {
    const std::vector<float> numbers = Numbers(3);
    return {numbers[0], numbers[1], numbers[2]};
}

std::string SourceNode::Text(const std::string& key, const std::string& fallback) const {
    const auto value = Find(key);
    return value ? value->Text() : fallback;
}

float SourceNode::Number(const std::string& key, float fallback) const {
    const auto value = Find(key);
    return value ? value->Number() : fallback;
}

int SourceNode::Integer(const std::string& key, int fallback) const {
    const auto value = Find(key);
    return value ? value->Integer() : fallback;
}

bool SourceNode::Flag(const std::string& key, bool fallback) const {
    const auto value = Find(key);
    return value ? value->Flag() : fallback;
}

Vector3f SourceNode::Vector(const std::string& key, const Vector3f& fallback) const {
    const auto value = Find(key);
    return value ? value->Vector() : fallback;
}

}  // namespace vexil
