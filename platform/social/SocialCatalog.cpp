/*
 * Fills the catalogue's three lists from a text file, one entry a line, and finds entries in them
 * by id. Lookups go from the front, so the first of two entries with the same id is the one found.
 */
#include "platform/social/SocialCatalog.h"

#include <algorithm>

#include "platform/storage/SettingsFile.h"

namespace vexil {
namespace {

/// The text up to the next "|" or the end of the line, without the blanks around it.
std::string ReadPhrase(std::istream& values) {
    std::string phrase;
    std::getline(values >> std::ws, phrase, '|');
    // In a blank phrase nothing is found, and npos + 1 wraps to 0, so the whole of it is erased. A
    // missing description thus ends up empty.
    phrase.erase(phrase.find_last_not_of(' ') + 1);
    return phrase;
}

}  // namespace

void SocialCatalog::Load(const std::string& path) {
    ReadSettingsFile(path, [this](const std::string& keyword, std::istream& values) {
        std::string id;
        std::string attempts;
        if (!(values >> id)) return false;

        if (keyword == "leaderboard") {
            // Braces evaluate their items from left to right, so the title is read before the
            // description; a call with parentheses would not promise that.
            leaderboards.push_back({id, ReadPhrase(values), ReadPhrase(values)});
        } else if (keyword == "achievement") {
            achievements.push_back({id, ReadPhrase(values), ReadPhrase(values)});
        } else if (keyword == "challenge" && values >> attempts && (attempts == "once" || attempts == "repeatable")) {
            challenges.push_back({id, ReadPhrase(values), ReadPhrase(values), attempts == "repeatable"});
        } else {
            return false;
        }
        return true;
    });
}

SocialCatalog::Entry SocialCatalog::Describe(const std::vector<Entry>& entries, const std::string& id,
                                             const char* kind) {
    const auto found = std::ranges::find(entries, id, &Entry::id);
    // The parentheses make a `std::string` first, as two plain C strings cannot be added.
    return found != entries.end() ? *found : Entry{id, kind + (" " + id), {}};
}

std::optional<ChallengeDefinition> SocialCatalog::FindChallenge(const std::string& id) const {
    const auto found = std::ranges::find(challenges, id, &ChallengeDefinition::id);
    return found != challenges.end() ? std::optional(*found) : std::nullopt;
}

}  // namespace vexil
