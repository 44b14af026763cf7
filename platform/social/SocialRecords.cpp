/*
 * Keeps the user's scores, achievements, blobs, challenges and posts in memory and writes them all
 * to one file at each save. `LoadRow` and `Save` must agree on the name, number and order of the
 * fields of each kind.
 */
#include "platform/social/SocialRecords.h"

#include <algorithm>

#include "platform/storage/LeadingNumber.h"
#include "platform/storage/ValueList.h"

// The file is an archive of rows, each itself an archive: the kind of record, then its fields.

namespace vexil {
namespace {

bool LoadRow(SocialRecords& records, const ValueList& row) {
    // The kind itself takes up one value, so a score with its 3 fields is a row of 4.
    const auto is = [&](const char* kind, size_t fields) { return row.size() == fields + 1 && ToText(row[0]) == kind; };
    const auto field = [&](size_t index) { return ToText(row[index + 1]); };

    if (is("score", 3)) {
        records.AddScore(field(0), {ParseLeadingInt64(field(1)), field(2)});
    } else if (is("achievement", 2)) {
        records.achievements[field(0)] = ParseLeadingFloat(field(1));
    } else if (is("blob", 2)) {
        records.blobs[field(0)] = field(1);
    } else if (is("challenge", 5)) {
        records.challenges.push_back({field(0), field(1), field(2), field(3), ParseLeadingBool(field(4))});
    } else if (is("post", 1)) {
        records.posts.push_back(field(0));
    } else {
        return false;
    }
    return true;
}

}  // namespace

void SocialRecords::Open(const std::string& path) {
    SavedFile file;
    file.Open(path, [this](std::string_view bytes) {
        const bool isWhole = Load(bytes);
        // Loading stops at the first bad row, with those before it already added, so everything is
        // cleared.
        if (!isWhole) *this = {};
        return isWhole;
    });
    // The file is opened as a local because the reset above also clears `m_File`.
    m_File = std::move(file);
}

bool SocialRecords::Load(std::string_view bytes) {
    const std::optional<ValueList> rows = UnarchiveValues(bytes);
    return rows && std::ranges::all_of(*rows, [this](const StoredValue& archive) {
               const std::optional<ValueList> row = UnarchiveValues(ToText(archive));
               return row && LoadRow(*this, *row);
           });
}

bool SocialRecords::Save() {
    ValueList rows;
    const auto add = [&rows](const ValueList& row) { rows.emplace_back(ArchiveValues(row)); };

    for (const auto& [id, scores] : leaderboards) {
        for (const Score& entry : scores) add({"score", id, std::to_string(entry.score), entry.displayText});
    }
    for (const auto& [id, percent] : achievements) add({"achievement", id, percent});
    for (const auto& [key, data] : blobs) add({"blob", key, data});
    for (const Challenge& c : challenges)
        add({"challenge", c.definitionID, c.text, c.data, c.outcome, int32_t{c.isViewed}});
    for (const std::string& text : posts) add({"post", text});
    return m_File.Save(ArchiveValues(rows));
}

size_t SocialRecords::AddScore(const std::string& leaderboardID, Score score) {
    std::vector<Score>& scores = leaderboards[leaderboardID];
    // Scores run from high to low, and a tie goes after its equals: 70 added to 90, 70, 50 lands
    // at index 2, rank 3. Loading the rows in saved order therefore restores the same order.
    const auto place = std::ranges::upper_bound(scores, score.score, std::greater(), &Score::score);
    // Taken before the insertion, which may invalidate `place`.
    const size_t rank = place - scores.begin() + 1;
    scores.insert(place, std::move(score));
    // In a full list the lowest score is dropped, which may be the new one; its rank is then one
    // past the limit.
    if (scores.size() > kScoresPerLeaderboard) scores.pop_back();
    return rank;
}

}  // namespace vexil
