#pragma once

#include <yaml-cpp/yaml.h>

#include <initializer_list>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/math/Vector3.h"

namespace vexil {

/// A fault in a source file. Its text starts with the file and, where known, the line.
struct SourceError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// A value in a YAML file that knows where it stands. Every accessor throws a SourceError that names that place.
class SourceNode {
public:
    static SourceNode Load(const std::string& file);
    static SourceNode Parse(const std::string& text, const std::string& file);

    [[noreturn]] void Fail(const std::string& what) const;
    const std::string& GetFile() const { return m_File; }

    bool IsNull() const { return m_Node.IsNull(); }
    bool IsScalar() const { return m_Node.IsScalar(); }
    bool IsList() const { return m_Node.IsSequence(); }
    bool IsMap() const { return m_Node.IsMap(); }

    /// The value of a key that must be there.
    SourceNode operator[](const std::string& key) const;
    std::optional<SourceNode> Find(const std::string& key) const;
    /// Refuses any other key, so that a misspelt one is not silently ignored.
    void AllowKeys(std::initializer_list<std::string_view> keys) const;
    /// The pairs of a map, in the file's order.
    std::vector<std::pair<std::string, SourceNode>> Entries() const;
    std::vector<SourceNode> Items() const;

    std::string Text() const;
    float Number() const;
    int Integer() const;
    bool Flag() const;
    /// A list of exactly `count` numbers, or one number that stands for all of them.
    std::vector<float> Numbers(size_t count) const;
    Vector3f Vector() const;

    /// The value of a key, or `fallback` without it.
    std::string Text(const std::string& key, const std::string& fallback) const;
    float Number(const std::string& key, float fallback) const;
    int Integer(const std::string& key, int fallback) const;
    bool Flag(const std::string& key, bool fallback) const;
    Vector3f Vector(const std::string& key, const Vector3f& fallback) const;

private:
    SourceNode(const YAML::Node& node, std::string file) : m_Node(node), m_File(std::move(file)) {}

    template <class T>
    T As(const char* expected) const;

    // Const, because assigning to a YAML::Node would change the document.
    const YAML::Node m_Node;
    const std::string m_File;
};

}  // namespace vexil
