#pragma once

#include <optional>
#include <string>
#include <vector>

#include "transport/table/LightweightDatabaseClient.h"

namespace vexil {

/// One server in the master server's list.
struct HostData {
    /// All but the game type, from a row of a reply. Nothing for a malformed row.
    static std::optional<HostData> FromRow(const net::DS_Table& table, const net::DS_Table::Row& row);
    /// The cells that a server registers itself with. The master server adds the GUID.
    std::vector<net::CellUpdate> ToCells() const;

    bool operator==(const HostData&) const = default;

    int useNat = 0;
    std::string gameType;
    std::string gameName;
    int connectedPlayers = 0;
    int playerLimit = 0;
    std::vector<std::string> ip;  ///< Dotted quads.
    int port = 0;
    bool passwordProtected = false;
    std::string comment;
    std::string guid;
};

}  // namespace vexil
