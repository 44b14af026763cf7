#pragma once

#include <map>

#include "platform/social/SocialClient.h"
#include "platform/storage/SavedFile.h"

namespace vexil {

/// All that the local client remembers of its one user, and the file that it is kept in.
class SocialRecords {
public:
    static constexpr size_t kScoresPerLeaderboard = 100;
    static constexpr float kComplete = 100;

    struct Score {
        int64_t score;
        std::string displayText;
    };

    struct Challenge {
        std::string definitionID;
        std::string text;
        std::string data;
        std::string outcome;  ///< Empty until a result is submitted.
        bool isViewed = false;
    };

    /// A damaged file is set aside. With an empty path the records last only as long as this object.
    void Open(const std::string& path);
    bool Save();

    /// Returns the new score's rank, from 1. Equal scores rank in the order they came.
    size_t AddScore(const std::string& leaderboardID, Score score);

    std::map<std::string, std::vector<Score>> leaderboards;  ///< Best first.
    std::map<std::string, float> achievements;               ///< Per cent complete.
    std::map<std::string, std::string> blobs;
    std::vector<Challenge> challenges;  ///< A challenge's identifier is its index.
    std::vector<std::string> posts;

private:
    bool Load(std::string_view bytes);

    SavedFile m_File;
};

}  // namespace vexil
