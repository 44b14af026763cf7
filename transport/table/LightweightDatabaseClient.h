#pragma once

#include <array>
#include <optional>
#include <string>

#include "transport/PluginInterface2.h"
#include "transport/table/DS_Table.h"

namespace vexil::net {

struct CellUpdate {
    std::string columnName;
    DS_Table::ColumnType columnType;
    DS_Table::Cell value;
};

struct TableFilter {
    /// The server gives the operations their meaning. These two take no value.
    bool HasValue() const { return operation != 6 && operation != 7; }

    std::string columnName;
    DS_Table::ColumnType columnType;
    uint8_t operation;
    DS_Table::Cell value;
};

/// A table that a database server keeps. Of the two texts, 31 characters are sent.
struct RemoteTable {
    std::string_view name;
    std::string_view password;
    SystemAddress server;
    bool broadcast = false;
};

/// Sends requests to a server of row tables. It keeps nothing: the replies, ID_ROW_TABLE_REPLY and the two refusals, go
/// to the application. Nothing is sent without a peer or a table name, and of each list only the first 255 entries are.
class LightweightDatabaseClient : public PluginInterface2 {
public:
    using Version = std::array<uint8_t, 3>;

    ~LightweightDatabaseClient() override { Detach(); }

    void QueryTable(const Version& version, const RemoteTable& table, std::span<const std::string> columnNames = {},
                    std::span<const TableFilter> filters = {}, std::span<const uint32_t> rowIds = {});
    /// The server gives `updateMode` its meaning. Nothing is sent without an update.
    void UpdateRow(const Version& version, const RemoteTable& table, uint8_t updateMode, std::optional<uint32_t> rowId,
                   std::span<const CellUpdate> updates);
    void RemoveRow(const RemoteTable& table, uint32_t rowId);

private:
    void Send(const BitStream& request, const RemoteTable& table);
};

}  // namespace vexil::net
