#pragma once

#include "platform/social/SocialClient.h"

namespace vexil {

/// What a service's server would know of the game. The local client reads it from a text file:
///
///     leaderboard 55 Normal
///     achievement 77 Joyrider | Board five vehicles in one game.
///     challenge 5000000000 once Beat my score | http://example.org/icon.png
///     challenge 6 repeatable Last longer
///
/// Scores and achievements that are not listed are still kept, and shown by their number.
struct SocialCatalog {
    struct Entry {
        std::string id;
        std::string title;
        std::string description;
    };

    void Load(const std::string& path);

    /// The entry, or one made up from `kind` and the number.
    static Entry Describe(const std::vector<Entry>& entries, const std::string& id, const char* kind);
    std::optional<ChallengeDefinition> FindChallenge(const std::string& id) const;

    std::vector<Entry> leaderboards;
    std::vector<Entry> achievements;
    std::vector<ChallengeDefinition> challenges;
};

}  // namespace vexil
