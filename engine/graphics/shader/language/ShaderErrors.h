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
        bool isKept = false;  ///< Outlasts `ClearUnkept`.

        bool operator<(const Entry& other) const {
            return std::tie(line, message) < std::tie(other.line, other.message);
        }
    };

    void Add(Entry entry) { m_Entries.insert(std::move(entry)); }
    void AddError(std::string message, int line = kNoLine) { Add({line, std::move(message), false}); }
    void AddWarning(std::string message, int line = kNoLine) { Add({line, std::move(message), true}); }
    /// Reports text that the scanner or the grammar cannot get past.
    void AddParseError(const std::string& message, int line) { AddError("Parse error: " + message, line); }

    /// Readies the list for another compile.
    void ClearUnkept() {
        std::erase_if(m_Entries, [](const Entry& entry) { return !entry.isKept; });
    }

    bool HasErrors() const { return !std::ranges::all_of(m_Entries, &Entry::isWarning); }
    const std::set<Entry>& GetEntries() const { return m_Entries; }

private:
    std::set<Entry> m_Entries;
};

}  // namespace vexil
