#pragma once

#include <algorithm>
#include <set>
#include <string>
#include <tuple>

namespace vexil {

/// The messages of one compile, sorted by line and text, without repeats.
class ShaderErrors {
public:
    static constexpr int kNoLine = -1;

    struct Entry {
        int line;
        std::string message;
        bool isWarning;

        bool operator<(const Entry& other) const {
            return std::tie(line, message) < std::tie(other.line, other.message);
        }
    };

    void AddError(std::string message, int line = kNoLine) { m_Entries.insert({line, std::move(message), false}); }
    void AddWarning(std::string message, int line = kNoLine) { m_Entries.insert({line, std::move(message), true}); }
    /// Reports text that the scanner or the grammar cannot get past.
    void AddParseError(const std::string& message, int line) { AddError("Parse error: " + message, line); }

    bool HasErrors() const { return !std::ranges::all_of(m_Entries, &Entry::isWarning); }
    const std::set<Entry>& GetEntries() const { return m_Entries; }

private:
    std::set<Entry> m_Entries;
};

}  // namespace vexil
