#include "transport/table/LightweightDatabaseClient.h"

#include "transport/table/TableSerializer.h"
#include "transport/text/StringCompressor.h"

namespace vexil::net {
namespace {

// The limits of texts, terminator included.
constexpr int kMaxTableText = 32;
constexpr int kMaxColumnName = 64;
constexpr int kMaxQueriedColumnName = 256;

constexpr size_t kMaxListLength = 255;

void WriteText(BitStream& request, std::string_view text, int maxCharacters) {
    StringCompressor::Reference()->EncodeString(text, maxCharacters, request);
}

BitStream BeginRequest(MessageID id, ByteSpan version, const RemoteTable& table) {
    BitStream request;
    request.WriteUInt8(id);
    request.WriteBytes(version);
    WriteText(request, table.name, kMaxTableText);
    request.WriteBit(!table.password.empty());
    if (!table.password.empty()) WriteText(request, table.password, kMaxTableText);
    return request;
}

template <class T, class Writer>
void WriteList(BitStream& request, std::span<const T> list, Writer write) {
    list = list.first(std::min(list.size(), kMaxListLength));
    request.WriteUInt8(static_cast<uint8_t>(list.size()));
    for (const T& entry : list) write(entry);
}

void WriteColumn(BitStream& request, std::string_view name, DS_Table::ColumnType type) {
    WriteText(request, name, kMaxColumnName);
    request.WriteUInt8(static_cast<uint8_t>(type));
}

}  // namespace

void LightweightDatabaseClient::QueryTable(const Version& version, const RemoteTable& table,
                                           std::span<const std::string> columnNames,
                                           std::span<const TableFilter> filters, std::span<const uint32_t> rowIds) {
    BitStream request = BeginRequest(ID_ROW_TABLE_QUERY, version, table);
    WriteList(request, columnNames, [&](const std::string& name) { WriteText(request, name, kMaxQueriedColumnName); });
    WriteList(request, filters, [&](const TableFilter& filter) {
        WriteColumn(request, filter.columnName, filter.columnType);
        request.WriteUInt8(filter.operation);
        if (filter.HasValue()) TableSerializer::SerializeCell(request, filter.value, filter.columnType);
    });
    WriteList(request, rowIds, [&](uint32_t id) { request.WriteUInt32(id); });
    Send(request, table);
}

void LightweightDatabaseClient::UpdateRow(const Version& version, const RemoteTable& table, uint8_t updateMode,
                                          std::optional<uint32_t> rowId, std::span<const CellUpdate> updates) {
    if (updates.empty()) return;

    BitStream request = BeginRequest(ID_ROW_TABLE_UPDATE, version, table);
    request.WriteUInt8(updateMode);
    request.WriteBit(rowId.has_value());
    if (rowId) request.WriteUInt32(*rowId);
    WriteList(request, updates, [&](const CellUpdate& update) {
        WriteColumn(request, update.columnName, update.columnType);
        TableSerializer::SerializeCell(request, update.value, update.columnType);
    });
    Send(request, table);
}

void LightweightDatabaseClient::RemoveRow(const RemoteTable& table, uint32_t rowId) {
    BitStream request = BeginRequest(ID_ROW_TABLE_REMOVE, {}, table);
    request.WriteUInt32(rowId);
    Send(request, table);
}

void LightweightDatabaseClient::Send(const BitStream& request, const RemoteTable& table) {
    if (table.name.empty()) return;
    SendUnified(request, {SendPriority::High, ReliabilityKind::ReliableOrdered, 0}, table.server, table.broadcast);
}

}  // namespace vexil::net
