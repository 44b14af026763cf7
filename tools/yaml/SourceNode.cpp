/*
 * Gives YAML values a file, a line and a scope of variables, so that wrong input fails with a
 * SourceError that says where it stands. Parse checks the text and its structure before it wraps
 * the root, and With attaches variables to a value. A value that is just "$name" is replaced as a
 * whole by Resolve, while Expand fills in variables and sums within a text. The typed readers go
 * through As, which does both before it converts.
 */
#include "tools/yaml/SourceNode.h"

#include <algorithm>
#include <bit>
#include <charconv>

#include "base/FileSystem.h"
#include "base/text/Strings.h"
#include "base/text/Unicode.h"
#include "tools/yaml/Arithmetic.h"

namespace vexil {

namespace {

ColorRGBAf ReadHexColor(const SourceNode& value) {
    constexpr size_t kLength = std::string_view("#rrggbbaa").size();
    std::string text = value.Text();
    // "#ffc247" has 7 characters and becomes "#ffc247ff", which is opaque.
    if (text.size() == kLength - 2) text += "ff";
    uint32_t word = 0;
    const char* end = text.data() + text.size();
    if (text.size() != kLength || text[0] != '#' || std::from_chars(text.data() + 1, end, word, 16).ptr != end) {
        value.Fail("expected a colour such as \"#ffc247\"");
    }
    // "#ffc247ff" is read as 0xffc247ff. Swapping its bytes puts red first in memory on a
    // little-endian machine, followed by green, blue and alpha.
    return ColorRGBAf::FromColorRGBA32(std::bit_cast<ColorRGBA32>(__builtin_bswap32(word)));
}

/// A variable can be any word after the first "$" of a text.
bool MentionsVariable(const YAML::Node& node, std::string_view name) {
    if (node.IsScalar()) {
        std::string_view rest = node.Scalar();
        rest.remove_prefix(std::min(rest.find('$'), rest.size()));
        // Moves on by whole words, so that "size" is not found inside "resize".
        while (!rest.empty() && LeadingName(rest) != name)
            rest.remove_prefix(std::max<size_t>(LeadingName(rest).size(), 1));
        return !rest.empty();
    }
    return std::any_of(node.begin(), node.end(), [&](const auto& entry) {
        if (node.IsSequence()) return MentionsVariable(entry, name);
        return MentionsVariable(entry.first, name) || MentionsVariable(entry.second, name);
    });
}

/// Other bytes would reach the game as an empty text.
void CheckEncoding(std::string_view text, const std::string& file) {
    // A byte order mark, or the zeros of plain letters, tell UTF-16 and UTF-32, which the parser reads too.
    const bool isWide = text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF") || text.find('\0') != text.npos;
    std::u16string units;
    for (int line = 1; !isWide && !text.empty(); ++line) {
        // Takes one line with its line break, or the rest if there is none, so that an error can
        // tell the line.
        const size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
        // The converter forgives a letter that the end of the text cuts short; plain letters behind it expose one.
        if (!ConvertUTF8toUTF16(std::string(text.substr(0, length)) + "     ", units))
            throw SourceError(Format("%s:%d: the text is not UTF-8", file.c_str(), line));
        text.remove_prefix(length);
    }
}

/// An alias may stand in the very thing that it names, which then has no end.
void CheckEnd(const YAML::Node& node, const std::string& file, std::vector<YAML::Node>& around) {
    if (node.IsScalar() || node.IsNull()) return;
    // Looks only at the containers that enclose this one. An alias used twice side by side is no
    // loop, which is why a node leaves the list again once its entries are done.
    if (std::ranges::any_of(around, [&](const YAML::Node& outer) { return outer.is(node); }))
        throw SourceError(Format("%s:%d: an alias makes this contain itself", file.c_str(), node.Mark().line + 1));
    around.push_back(node);
    for (const auto& entry : node) CheckEnd(node.IsSequence() ? entry : entry.second, file, around);
    around.pop_back();
}

}  // namespace

// One link in a chain of variables, from the innermost outwards. Shared ownership keeps the outer
// links alive for as long as an inner one needs them.
struct SourceNode::Scope {
    Variables variables;
    std::shared_ptr<const Scope> outer;
};

SourceNode SourceNode::Load(const std::string& file) {
    std::string text;
    if (!ReadStringFromFile(text, file)) throw SourceError(file + ": cannot be read");
    return Parse(text, file);
}

SourceNode SourceNode::Parse(const std::string& text, const std::string& file) {
    CheckEncoding(text, file);
    try {
        const std::vector<YAML::Node> documents = YAML::LoadAll(text);
        for (size_t i = 1; i < documents.size(); ++i) {
            // An empty document loses nothing, such as the one after a closing '---'.
            if (documents[i].IsNull()) continue;
            throw SourceError(Format("%s:%d: what follows a line '---' would be left out; remove that line",
                                     file.c_str(), documents[i].Mark().line + 1));
        }
        // An empty file counts as a null value, which Entries reads as a map without entries.
        if (documents.empty()) return {YAML::Node(), file, 1};
        std::vector<YAML::Node> around;
        // A loop needs an anchor, and an anchor needs "&", so other files are spared the walk.
        if (text.find('&') != text.npos) CheckEnd(documents.front(), file, around);
        return {documents.front(), file, 1};
    } catch (const YAML::Exception& error) {
        // The parser counts lines from 0.
        throw SourceError(Format("%s:%d: %s", file.c_str(), error.mark.line + 1, error.msg.c_str()));
    }
}

std::string SourceNode::GetPlace() const {
    return m_File + ":" + std::to_string(m_Line);
}

void SourceNode::Fail(const std::string& what) const {
    // A template is seldom to blame for what it was given.
    const std::string origin = Resolve().GetPlace();
    const std::string given = origin == GetPlace() ? "" : " (given in " + origin + ")";
    throw SourceError(GetPlace() + ": " + what + given);
}

SourceNode SourceNode::With(Variables variables) const {
    const SourceNode& value = Resolve();
    // The new scope encloses the one in which the value was written, not the one of the "$name"
    // that led to it. Its variables hide outer ones of the same name.
    return {value.m_Node, value.m_File, value.m_Line,
            std::make_shared<Scope>(Scope{std::move(variables), value.m_Scope})};
}

const SourceNode& SourceNode::GetVariable(const std::string& name) const {
    for (const Scope* scope = m_Scope.get(); scope; scope = scope->outer.get()) {
        if (const auto found = scope->variables.find(name); found != scope->variables.end()) return found->second;
    }
    // Throws directly, because Fail resolves the node first and would come back here without end
    // if the node is the unknown variable itself.
    throw SourceError(GetPlace() + ": there is no variable '" + name + "'");
}

const SourceNode& SourceNode::Resolve() const {
    // Without a scope "$" is an ordinary character. A text with more in it than one name, such as
    // "$a b" or "$(a)", is left to Expand.
    if (!m_Scope || !m_Node.IsScalar() || !m_Node.Scalar().starts_with('$')) return *this;
    const std::string name = m_Node.Scalar().substr(1);
    // The variable may be given as another variable, which is looked up in the scope of its own
    // value. The result can refer into the chain of scopes, so it must not outlive them.
    return !name.empty() && LeadingName(name) == name ? GetVariable(name).Resolve() : *this;
}

// Replaces the first "$" and calls itself for the text behind it. With size 3, "a$size-$(size*2)"
// becomes "a3-6". Inserted text is not searched again.
std::string SourceNode::Expand(std::string_view text) const {
    const size_t dollar = text.find('$');
    if (!m_Scope || dollar == std::string_view::npos) return std::string(text);

    const std::string before(text.substr(0, dollar));
    const std::string_view after = text.substr(dollar + 1);
    // "$$5" becomes "$5".
    if (after.starts_with('$')) return before + '$' + Expand(after.substr(1));
    if (!after.starts_with('(')) {
        // Takes the longest name, so "$sizepx" asks for sizepx; "$(size)px" keeps them apart.
        const std::string name(LeadingName(after));
        if (name.empty()) Fail("'$' begins a variable; '$$' is a dollar sign");
        return before + GetVariable(name).Text() + Expand(after.substr(name.size()));
    }
    const size_t close = FindClosingBracket(after);
    if (close == std::string_view::npos) Fail("')' is missing in '" + std::string(text) + "'");
    return before + ExpandSum(after.substr(1, close - 1)) + Expand(after.substr(close + 1));
}

bool SourceNode::Mentions(std::string_view name) const {
    // Looks at the text as written and does not follow the variables in it to their own values.
    return MentionsVariable(Resolve().m_Node, name);
}

std::string SourceNode::ExpandSum(std::string_view sum) const {
    // Digits after a colon set a minimum width, filled up with zeros: with n 7, "$(n:3)" gives
    // "007".
    const size_t colon = sum.find(':');
    const int digits = colon == std::string_view::npos ? 0 : StringToInt(std::string(sum.substr(colon + 1)));
    // As a float, 0.57 * 100 would be 56.9999993.
    const auto getVariable = [this](const std::string& name) { return GetVariable(name).As<double>("a number"); };
    const auto value = EvaluateArithmetic(sum.substr(0, colon), getVariable);
    if (!value) Fail("cannot work out '" + std::string(sum) + "'");
    // Nine significant digits hide the rounding of doubles, so 0.57 * 100 comes out as "57".
    return Format("%0*.9g", digits, *value);
}

SourceNode SourceNode::operator[](const std::string& key) const {
    if (auto value = Find(key)) return *value;
    Fail("'" + key + "' is missing");
}

std::optional<SourceNode> SourceNode::Find(const std::string& key) const {
    // Unlike Entries, this rejects a null value.
    if (!IsMap()) Fail("expected a map");
    const SourceNode& map = Resolve();
    for (const auto& entry : map.m_Node) {
        if (entry.first.Scalar() == key) return map.Child(entry.second, entry.first);
    }
    return std::nullopt;
}

void SourceNode::AllowKeys(std::initializer_list<std::string_view> keys) const {
    // Going through Entries also reports repeated keys and keys that are no text.
    for (const auto& [key, value] : Entries()) {
        if (std::ranges::find(keys, key) == keys.end()) value.Fail("unknown key '" + key + "'");
    }
}

std::vector<std::pair<std::string, SourceNode>> SourceNode::Entries() const {
    if (IsNull()) return {};
    if (!IsMap()) Fail("expected a map");
    std::vector<std::pair<std::string, SourceNode>> entries;
    const SourceNode& map = Resolve();
    for (const auto& entry : map.m_Node) {
        const std::string& key = entry.first.Scalar();
        // Made before the checks, so that their errors can name its place.
        const SourceNode value = map.Child(entry.second, entry.first);
        if (!entry.first.IsScalar()) value.Fail("expected a text as the key");
        const auto isRepeated = [&](const auto& earlier) { return earlier.first == key; };
        if (std::ranges::any_of(entries, isRepeated)) value.Fail("'" + key + "' is given twice");
        entries.emplace_back(key, value);
    }
    return entries;
}

std::vector<SourceNode> SourceNode::Items() const {
    if (!IsList()) Fail("expected a list");
    std::vector<SourceNode> items;
    const SourceNode& list = Resolve();
    for (const auto& item : list.m_Node) items.push_back(list.Child(item, item));
    return items;
}

template <class T>
T SourceNode::As(const char* expected) const {
    T value{};
    const SourceNode& source = Resolve();
    // Variables are filled in before the conversion, so "$(2 * 3)" can be read as a number. The
    // text is expanded in the scope of the resolved value, but errors are reported from this node.
    const YAML::Node node =
        source.m_Scope && IsScalar() ? YAML::Node(source.Expand(source.m_Node.Scalar())) : source.m_Node;
    if (!YAML::convert<T>::decode(node, value)) Fail(std::string("expected ") + expected);
    return value;
}

std::string SourceNode::Text() const {
    return As<std::string>("a text");
}

float SourceNode::Number() const {
    return As<float>("a number");
}

int SourceNode::Integer() const {
    // A sum passes if its result prints as a whole number: 7 / 2 * 2 gives "7".
    return As<int>("a whole number");
}

bool SourceNode::Flag() const {
    return As<bool>("true or false");
}

std::vector<float> SourceNode::Numbers(size_t count) const {
    // One number stands for the whole list: 2 with a count of 3 gives 2, 2, 2.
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

// Accepts a hex text, a pair of hex text and alpha such as ["#ffc247", 0.5], or a list of three or
// four numbers.
ColorRGBAf SourceNode::Color(float limit) const {
    if (IsNull()) Fail("expected a colour such as \"#ffc247\"; without quotes it is a comment");
    if (IsScalar()) return ReadHexColor(*this);
    const std::vector<SourceNode> items = Items();
    if (items.size() == 2) {
        ColorRGBAf color = ReadHexColor(items[0]);
        // Replaces the alpha from the hex text, even if that had one of its own.
        color.a = items[1].Number();
        return color;
    }
    // Lists of other lengths are asked for four numbers and fail there, so the maximum below is
    // not taken of an empty list.
    const std::vector<float> numbers = Numbers(items.size() == 3 ? 3 : 4);
    if (std::ranges::max(numbers) > limit) Fail("the numbers of a colour go from 0 to 1, not to 255");
    // Three numbers make an opaque colour.
    return {numbers[0], numbers[1], numbers[2], numbers.size() == 4 ? numbers[3] : 1};
}

// The fallback stands in for a missing key only. A value that is present but wrong still fails,
// here and in the readers below.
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

// A single number fills the three axes here too.
Vector3f SourceNode::Vector(const std::string& key, const Vector3f& fallback) const {
    const auto value = Find(key);
    return value ? value->Vector() : fallback;
}

}  // namespace vexil
