// The members of LocalSocialClient that make its screens.

#include <algorithm>
#include <utility>

#include "base/text/Strings.h"
#include "platform/social/LocalSocialClient.h"

namespace vexil {
namespace {

using Page = ListView::Page;

/// The catalogue's entries, then those that only the records know.
template <class Records>
std::vector<SocialCatalog::Entry> ListEntries(std::vector<SocialCatalog::Entry> entries, const Records& records,
                                              const char* kind) {
    // Works on its own copy of the catalogue's list. For a recorded id "9" that is not in it,
    // `Describe` finds nothing and makes up a title such as "Leaderboard 9".
    for (const auto& [id, record] : records) {
        if (std::ranges::count(entries, id, &SocialCatalog::Entry::id) == 0)
            entries.push_back(SocialCatalog::Describe(entries, id, kind));
    }
    return entries;
}

// Has no rows, so its text for an empty page is all there is to show. It stands in for the screens
// that would need other players.
Page MakeLonelyPage(const char* title) {
    return {.title = title, .textIfEmpty = "You are the only player on this machine."};
}

}  // namespace

void LocalSocialClient::Show(Page page, std::optional<ChallengeEvent> eventOnClosing) {
    // Has to be read before the push, which may change it. A page opened from a row of another
    // finds the dashboard already presented, so the game is not told a second time that it
    // appears.
    const bool appears = !m_Dashboard.IsPresented();
    if (eventOnClosing) m_EventsOnClosing.push_back(*eventOnClosing);
    m_Dashboard.Push(std::move(page));
    if (appears) m_Delegate->DashboardWillAppear();
}

void LocalSocialClient::OnDashboardClosed() {
    // The events are taken out first, so that the next closing does not repeat them. They are only
    // queued here, whereas the delegate is called directly below: the game hears that the
    // dashboard has gone before it hears of these events.
    for (const ChallengeEvent event : std::exchange(m_EventsOnClosing, {})) Announce(event);
    m_Delegate->DashboardDidDisappear();
}

// Also the target of the main page's links, whose pages are thus pushed on top of it. A page is
// built at the moment of the call and does not follow later changes to the records.
void LocalSocialClient::LaunchDashboard(DashboardPage page) {
    switch (page) {
        case DashboardPage::kLeaderboards: return Show(MakeLeaderboardList());
        case DashboardPage::kAchievements: return Show(MakeAchievementList());
        case DashboardPage::kChallenges: return Show(MakeChallengeList());
        case DashboardPage::kFindFriends: return Show(MakeLonelyPage("Find friends"));
        case DashboardPage::kWhoIsPlaying: return Show(MakeLonelyPage("Who is playing"));
        case DashboardPage::kChatRooms: return Show(MakeLonelyPage("Chat rooms"));
        case DashboardPage::kSwitchUser: return Show(MakeLonelyPage("Switch user"));
        default: return Show(MakeMainPage());
    }
}

void LocalSocialClient::LaunchLeaderboard(const std::string& leaderboardID) {
    // An id that is in neither the catalogue nor the records still gets a page, with a made-up
    // title and no scores.
    Show(MakeLeaderboard(leaderboardID));
}

void LocalSocialClient::PresentApprovalScreen() {
    // There is nothing to approve, as `HasUserApproved` is always true, so the page only informs.
    Show({.title = m_GameName, .textIfEmpty = "Scores and achievements stay on this machine."});
}

Page LocalSocialClient::MakeMainPage() {
    Page page{m_GameName};
    // The summary is fixed when the main page is made, but the action keeps only the target, so
    // the linked page is built from the records as they are when the row is chosen.
    const auto addLink = [&](const char* label, DashboardPage target, const std::string& summary = {}) {
        page.rows.push_back({.label = label, .value = summary, .action = [this, target] { LaunchDashboard(target); }});
    };
    addLink("Leaderboards", DashboardPage::kLeaderboards);
    const std::vector<ListView::Row> achievements = MakeAchievementList().rows;
    // `MakeAchievementList` makes the unearned rows faint, so those that are not faint are the
    // earned ones. With one of three complete the link reads "1 of 3".
    const auto earned = std::ranges::count(achievements, false, &ListView::Row::isFaint);
    addLink("Achievements", DashboardPage::kAchievements, Format("%td of %zu", earned, achievements.size()));
    // Without definitions `FindChallenge` finds nothing and the list would have no rows.
    if (!m_Catalog.challenges.empty()) addLink("Challenges", DashboardPage::kChallenges);

    if (!m_Records.posts.empty()) {
        Page posts{"Posts"};
        for (const std::string& text : m_Records.posts) posts.rows.push_back({.label = m_User.name, .detail = text});
        // The action holds its own copy of the page, as the local one ends with this block.
        page.rows.push_back({.label = posts.title, .action = [this, posts] { Show(posts); }});
    }
    return page;
}

Page LocalSocialClient::MakeLeaderboardList() {
    Page page{.title = "Leaderboards", .textIfEmpty = "No scores yet."};
    for (const SocialCatalog::Entry& entry :
         ListEntries(m_Catalog.leaderboards, m_Records.leaderboards, "Leaderboard")) {
        // Built ahead for the sake of its first row: scores are kept highest first, so that row
        // holds the best one. The row's action then shows this same page.
        const Page scores = MakeLeaderboard(entry.id);
        const std::string best = scores.rows.empty() ? "" : scores.rows.front().value;
        page.rows.push_back(
            {.label = entry.title, .detail = entry.description, .value = best, .action = [this, scores] {
                 Show(scores);
             }});
    }
    return page;
}

Page LocalSocialClient::MakeLeaderboard(const std::string& id) const {
    Page page{.title = SocialCatalog::Describe(m_Catalog.leaderboards, id, "Leaderboard").title,
              .textIfEmpty = "No scores yet."};
    // The lookup must not add an empty leaderboard for an unknown id, as `operator[]` would; that
    // also could not be used in a const method.
    if (!m_Records.leaderboards.contains(id)) return page;

    for (const SocialRecords::Score& entry : m_Records.leaderboards.at(id)) {
        // The place is the number of rows so far plus one, so the first row is "1." and two equal
        // scores get successive places.
        page.rows.push_back(
            {.label = Format("%zu.  %s", page.rows.size() + 1, m_User.name.c_str()), .value = entry.displayText});
    }
    return page;
}

Page LocalSocialClient::MakeAchievementList() const {
    Page page{.title = "Achievements", .textIfEmpty = "No achievements yet."};
    for (const SocialCatalog::Entry& entry :
         ListEntries(m_Catalog.achievements, m_Records.achievements, "Achievement")) {
        const float progress = m_Records.achievements.contains(entry.id) ? m_Records.achievements.at(entry.id) : 0;
        const bool isEarned = progress >= SocialRecords::kComplete;
        // Rounded to a whole number, so 49.6 shows as "50%". An achievement not yet begun shows no
        // figure at all.
        const std::string state = isEarned ? "Earned" : progress > 0 ? Format("%.0f%%", progress) : "";
        page.rows.push_back({.label = entry.title, .detail = entry.description, .value = state, .isFaint = !isEarned});
    }
    return page;
}

Page LocalSocialClient::MakeChallengeList() {
    Page page{.title = "Challenges", .textIfEmpty = "Nobody has challenged you."};
    for (size_t index = 0; index < m_Records.challenges.size(); ++index) {
        SocialRecords::Challenge& stored = m_Records.challenges[index];
        // Marked before the lookup below can skip the record. `Initialize` counts all records, so
        // one without a definition would otherwise be reported as unviewed at every start.
        stored.isViewed = true;
        // The id comes from the position in the records, not from the row: if record 0 is skipped,
        // the first row still has the id "1".
        const std::optional<ChallengeRecord> challenge = FindChallenge(std::to_string(index));
        if (!challenge) continue;

        ListView::Row row{.label = challenge->definition.title, .detail = stored.text, .value = stored.outcome};
        // A challenge that allows one attempt and has an outcome is done with: it turns faint and
        // gets no action. A repeatable one can be launched again, whatever its outcome.
        row.isFaint = !stored.outcome.empty() && !challenge->definition.multiAttempt;
        // Captures a copy of the record, which does not depend on the vector of stored challenges
        // staying in place.
        if (!row.isFaint) row.action = [this, challenge] { LaunchChallenge(*challenge); };
        page.rows.push_back(std::move(row));
    }
    m_Records.Save();
    return page;
}

void LocalSocialClient::DisplaySendChallenge(const std::string& definitionID, const std::string& text,
                                             const std::string& data) {
    Page page{.title = "Send a challenge", .textIfEmpty = "This game has no such challenge."};
    if (const std::optional<ChallengeDefinition> definition = m_Catalog.FindChallenge(definitionID)) {
        // Captures copies, as the row may be chosen long after the caller's strings have gone.
        const auto send = [=, this] { SendChallenge({definitionID, text, data, {}}); };
        page.rows.push_back(
            {.label = "Challenge " + m_User.name, .detail = definition->title + ": " + text, .action = send});
    }
    // Shown even when the definition is unknown, so the game gets its closing event in that case
    // too.
    Show(std::move(page), ChallengeEvent::kSendScreenClosed);
}

void LocalSocialClient::DisplayChallengeCompleted(const ChallengeRecord& challenge, const std::string& resultData,
                                                  const std::string& resultDescription,
                                                  const std::string& reChallengeDescription) {
    // The new challenge has the same definition, with this attempt's result data as its own data.
    const auto sendBack = [=, this] {
        SendChallenge({challenge.definition.id, reChallengeDescription, resultData, {}});
    };
    const auto restart = [this] {
        // Queued before the closing, so that it precedes `kCompletedScreenClosed`.
        Announce(ChallengeEvent::kRestarted);
        m_Dashboard.Close();
    };

    // The first row only states the result and has no action.
    Page page{challenge.definition.title, {{.label = resultDescription}}};
    page.rows.push_back({.label = "Challenge back", .detail = reChallengeDescription, .action = sendBack});
    if (challenge.definition.multiAttempt) page.rows.push_back({.label = "Try again", .action = restart});
    Show(std::move(page), ChallengeEvent::kCompletedScreenClosed);
}

}  // namespace vexil
