#pragma once

#include <span>
#include <string_view>

#include "app/social/ScriptEntryPoints.h"
#include "platform/social/SocialClient.h"

namespace vexil {

/// Runs the scripts' commands on a social-gaming client. A command is its name and its arguments, joined by "|".
///
/// One that lacks an argument, or names a missing preference or file, is logged and not run. File names must be plain
/// names in the documents folder.
class SocialCommands {
public:
    /// The preference that holds the answer to the last command, if it had an immediate one.
    static constexpr const char* kResultKey = "PLResult";

    SocialCommands(SocialClient& client, const ScriptEntryPoints& scripts);

    void Run(std::string_view command);

    /// Keeps the challenge that later commands refer to, also across runs.
    void SetCurrentChallenge(const ChallengeRecord& challenge, const std::string& data) const;

private:
    using Arguments = std::span<const std::string>;
    using Data = std::optional<std::string>;

    struct Command {
        std::string_view name;
        size_t requiredArguments;
        std::function<void(Arguments)> run;
    };

    void AddUserCommands();
    void AddScoreCommands();
    void AddChallengeCommands();
    void AddStorageCommands();
    void Add(std::string_view name, size_t requiredArguments, std::function<void(Arguments)> run);

    SocialClient::Done ReportAs(ScriptEntryPoints::Submission submission) const;
    std::optional<ChallengeRecord> GetCurrentChallenge() const;
    void SendChallenge(Arguments arguments, const Data& data);
    void CompleteChallenge(Arguments arguments, const Data& data);
    void Upload(const std::string& blobKey, const Data& data);
    /// `store` answers whether it could use the data.
    void Download(const std::string& blobKey, std::function<bool(const std::string&)> store);
    void ReceiveDefinition(const std::optional<ChallengeDefinition>& definition) const;
    void ReceiveHighScores(const std::optional<HighScorePage>& page) const;

    SocialClient& m_Client;
    const ScriptEntryPoints& m_Scripts;
    std::vector<Command> m_Commands;
};

}  // namespace vexil
