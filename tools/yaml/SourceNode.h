#pragma once

#include <yaml-cpp/yaml.h>

#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/math/Color.h"
#include "base/math/Vector3.h"

namespace vexil {

/// A fault in a source file. Its text starts with the file and, where known, the line.
struct SourceError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// A value in a YAML file that knows where it stands. Every accessor throws a SourceError that names that place.
///
/// Under `With`, a value may use variables: "$name" alone stands for the variable's value, of any shape; inside a text,
/// "$name" stands for its text, "$(2 * name + 1)" for a sum, "$(name:2)" for a number of two digits, "$$" for "$".
class SourceNode {
public:
    using Variables = std::map<std::string, SourceNode>;

    static SourceNode Load(const std::string& file);
    static SourceNode Parse(const std::string& text, const std::string& file);

    /// Also names the place of a variable's value.
    [[noreturn]] void Fail(const std::string& what) const;
    /// "file:line". A value in a map stands where its key does.
    std::string GetPlace() const;
    /// A plain text that stands in the same place, such as this value's key.
    SourceNode MakeScalar(const std::string& text) const { return {YAML::Node(text), m_File, m_Line}; }

    /// The same value, whose faults are reported where `place` stands.
    SourceNode At(const SourceNode& place) const { return {m_Node, place.m_File, place.m_Line, m_Scope}; }

    /// The same value, in and below which `variables` hide earlier ones of the same names.
    SourceNode With(Variables variables) const;
    /// Fills this value's variables into a text, such as a key.
    std::string Expand(std::string_view text) const;
    /// Whether any key or text in and below this value might use the variable `name`.
    bool Mentions(std::string_view name) const;

    bool IsNull() const { return Resolve().m_Node.IsNull(); }
    bool IsScalar() const { return Resolve().m_Node.IsScalar(); }
    bool IsList() const { return Resolve().m_Node.IsSequence(); }
    bool IsMap() const { return Resolve().m_Node.IsMap(); }

    /// The value of a key that must be there.
    SourceNode operator[](const std::string& key) const;
    std::optional<SourceNode> Find(const std::string& key) const;
    /// Refuses any other key, so that a misspelt one is not silently ignored.
    void AllowKeys(std::initializer_list<std::string_view> keys) const;
    /// The pairs of a map, in the file's order; none if all of them are commented out. No key may come twice.
    std::vector<std::pair<std::string, SourceNode>> Entries() const;
    std::vector<SourceNode> Items() const;
    /// The items of a list, or else the value itself.
    std::vector<SourceNode> OneOrMore() const { return IsList() ? Items() : std::vector{*this}; }

    std::string Text() const;
    float Number() const;
    int Integer() const;
    bool Flag() const;
    /// A list of exactly `count` numbers, or one number that stands for all of them.
    std::vector<float> Numbers(size_t count) const;
    Vector3f Vector() const;
    /// "#rrggbb", "#rrggbbaa", ["#rrggbb", alpha], or three or four numbers from 0 to `limit`.
    ColorRGBAf Color(float limit = 1) const;

    /// The value of a key, or `fallback` without it.
    std::string Text(const std::string& key, const std::string& fallback) const;
    float Number(const std::string& key, float fallback) const;
    int Integer(const std::string& key, int fallback) const;
    bool Flag(const std::string& key, bool fallback) const;
    Vector3f Vector(const std::string& key, const Vector3f& fallback) const;

private:
    struct Scope;

    SourceNode(const YAML::Node& node, std::string file, int line, std::shared_ptr<const Scope> scope = nullptr)
        : m_Node(node), m_File(std::move(file)), m_Line(line), m_Scope(std::move(scope)) {}

    /// `node` stands where `anchor` does.
    SourceNode Child(const YAML::Node& node, const YAML::Node& anchor) const {
        return {node, m_File, anchor.Mark().line + 1, m_Scope};
    }
    const SourceNode& GetVariable(const std::string& name) const;
    /// The variable that this value stands for, or else the value itself.
    const SourceNode& Resolve() const;
    std::string ExpandSum(std::string_view sum) const;

    template <class T>
    T As(const char* expected) const;

    // Const, because assigning to a YAML::Node would change the document.
    const YAML::Node m_Node;
    const std::string m_File;
    const int m_Line;                            ///< From 1.
    const std::shared_ptr<const Scope> m_Scope;  ///< Null: "$" is an ordinary character.
};

}  // namespace vexil
