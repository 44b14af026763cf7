/*
 * Translates a server's entry between HostData and the master server's table. ToCells() fills the
 * cells that a host registers with, and FromRow() turns a row of a reply back into a HostData.
 * Both lean on kColumns and Column, which must list the same columns in the same order. Outgoing
 * cells carry column names, while incoming ones are found by position once the column types have
 * been checked.
 */
#include "engine/network/servers/HostData.h"

#include <algorithm>

#include "base/math/Scalar.h"
#include "engine/network/NetworkLog.h"
#include "engine/network/ping/LocalAddresses.h"

namespace vexil {
namespace {

using Cell = net::DS_Table::Cell;
using enum net::DS_Table::ColumnType;

// These values index kColumns and the cells alike. kGuid must stay last, since ToCells() uses its
// value as the count of columns to send.
enum Column { kNat, kGameName, kConnectedPlayers, kPlayerLimit, kPassword, kAddresses, kPort, kComment, kGuid };

constexpr struct {
    const char* name;
    net::DS_Table::ColumnType type;
} kColumns[] = {
    {"NAT", Number},
    {"Game name", String},
    {"Connected players", Number},
    {"Player limit", Number},
    {"Password protected", Number},
    {"IP address", Binary},
    {"Port", Number},
    {"Comment", String},
    {nullptr, String},  // The master server's name for it is its own affair.
};

/// In a reply, columns of the master server's own come before ours.
constexpr size_t kFirstColumn = 4;

constexpr size_t kEntryBytes = sizeof(AddressText);

// Compares types alone, by position, and accepts further columns after ours. The size check has to
// come first, because std::equal() does not know where the table's columns end: 4 + 9 = 13 are
// needed.
bool HasOurColumns(const net::DS_Table& table) {
    const auto& columns = table.GetColumns();
    if (columns.size() < kFirstColumn + std::size(kColumns)) return false;
    return std::equal(std::begin(kColumns), std::end(kColumns), columns.begin() + kFirstColumn,
                      [](const auto& ours, const auto& theirs) { return ours.type == theirs.type; });
}

std::vector<std::string> ReadAddresses(net::ByteSpan entries) {
    if (entries.size() % kEntryBytes != 0) {
        NetLogError("Malformed data inside IP information packet. Size was %d", entries.size());
        return {};
    }
    std::vector<std::string> addresses;
    for (; !entries.empty() && entries[0] != 0; entries = entries.subspan(kEntryBytes)) {
        const net::ByteSpan entry = entries.first(kEntryBytes);
        // A text that fills its entry has no zero; the search then yields the entry's end and the
        // whole of it is taken.
        addresses.emplace_back(entry.begin(), std::ranges::find(entry, 0));
    }
    return addresses;
}

std::string WriteAddresses(const std::vector<std::string>& addresses) {
    std::string entries(addresses.size() * kEntryBytes, '\0');
    // copy() writes no terminator and stops at the entry's size, so a shorter text keeps the zeros
    // behind it that ReadAddresses() looks for.
    for (size_t i = 0; i < addresses.size(); ++i) addresses[i].copy(&entries[i * kEntryBytes], kEntryBytes);
    return entries;
}

}  // namespace

std::optional<HostData> HostData::FromRow(const net::DS_Table& table, const net::DS_Table::Row& row) {
    if (!HasOurColumns(table)) return std::nullopt;
    const auto cell = [&](Column column) -> const Cell& { return row.cells[kFirstColumn + column]; };
    const auto number = [&](Column column) { return SaturatingCast<int>(cell(column).GetNumber()); };
    const auto text = [&](Column column) { return std::string(cell(column).GetString()); };
    if (cell(kGameName).IsEmpty() || cell(kAddresses).GetBinary().empty() || number(kPort) == 0 ||
        cell(kGuid).IsEmpty()) {
        return std::nullopt;
    }

    return HostData{.useNat = number(kNat),
                    .gameName = text(kGameName),
                    .connectedPlayers = number(kConnectedPlayers),
                    .playerLimit = number(kPlayerLimit),
                    .ip = ReadAddresses(cell(kAddresses).GetBinary()),
                    .port = number(kPort),
                    .passwordProtected = cell(kPassword).GetNumber() != 0,
                    .comment = text(kComment),
                    .guid = text(kGuid)};
}

std::vector<net::CellUpdate> HostData::ToCells() const {
    std::vector<net::CellUpdate> cells;
    // Leaves out the GUID, whose column has no name. Cell i belongs to column i, so the enum can
    // index the cells below.
    for (const auto& [name, type] : std::span(kColumns).first(kGuid)) cells.push_back({name, type});

    cells[kNat].value.SetNumber(useNat);
    cells[kGameName].value.SetString(gameName);
    cells[kConnectedPlayers].value.SetNumber(connectedPlayers);
    cells[kPlayerLimit].value.SetNumber(playerLimit);
    cells[kPassword].value.SetNumber(passwordProtected);
    if (!ip.empty()) cells[kAddresses].value.SetBinary(net::BytesOf(WriteAddresses(ip)));
    cells[kPort].value.SetNumber(port);
    cells[kComment].value.SetString(comment);
    return cells;
}

}  // namespace vexil
