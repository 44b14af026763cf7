#include "transport/table/TableSerializer.h"

#include "transport/text/StringCompressor.h"

namespace vexil::net::TableSerializer {
namespace {

using ColumnType = DS_Table::ColumnType;

constexpr int kMaxCellText = 65535;
constexpr uint32_t kMaxCellBytes = 10'000'000;
constexpr uint32_t kMaxColumns = 10'000;
constexpr uint32_t kMaxRows = 100'000;
/// Empty cells take no room on the wire, so a short reply could otherwise ask for gigabytes of them.
constexpr size_t kMaxCells = 2'000'000;

bool ReadValue(BitStream& stream, DS_Table::Cell& cell, ColumnType type) {
    double number;
    std::string text;
    uint32_t word;
    ByteSpan bytes;
    if (type == ColumnType::Number) {
        if (stream.ReadDoubleBigEndian(number)) cell.SetNumber(number);
    } else if (type == ColumnType::String) {
        if (StringCompressor::Reference()->DecodeString(text, kMaxCellText, stream)) cell.SetString(text);
    } else if (type == ColumnType::Pointer) {
        if (stream.ReadUInt32(word)) cell.SetPtr(word);
    } else if (stream.ReadUInt32(word) && word <= kMaxCellBytes && stream.ViewAlignedBytes(word, bytes)) {
        cell.SetBinary(bytes);
    }
    return !cell.IsEmpty();
}

bool ReadCells(BitStream& stream, const DS_Table& table, DS_Table::Row& row) {
    uint32_t count, column;
    if (!stream.ReadUInt32(count)) return false;
    for (; count > 0; --count) {
        if (!stream.ReadUInt32(column) || column >= row.cells.size()) return false;
        if (!DeserializeCell(stream, row.cells[column], table.GetColumns()[column].type)) return false;
    }
    return true;
}

}  // namespace

void SerializeCell(BitStream& stream, const DS_Table::Cell& cell, ColumnType type) {
    stream.WriteBit(cell.IsEmpty());
    if (cell.IsEmpty()) return;

    switch (type) {
        case ColumnType::Number: return stream.WriteDoubleBigEndian(cell.GetNumber());
        case ColumnType::String:
            return StringCompressor::Reference()->EncodeString(cell.GetString(), kMaxCellText, stream);
        case ColumnType::Pointer: return stream.WriteUInt32(cell.GetPtr());
        default:
            stream.WriteUInt32(static_cast<uint32_t>(cell.GetBinary().size()));
            stream.WriteAlignedBytes(cell.GetBinary());
    }
}

bool DeserializeCell(BitStream& stream, DS_Table::Cell& cell, ColumnType type) {
    cell.Clear();
    bool isEmpty;
    return stream.ReadSingleBit(isEmpty) && (isEmpty || ReadValue(stream, cell, type));
}

bool DeserializeColumns(BitStream& stream, DS_Table& table) {
    uint32_t count;
    if (!stream.ReadUInt32(count) || count > kMaxColumns) return false;

    table.Clear();
    const StringCompressor::Reference compressor;
    std::string name;
    for (uint8_t type; count > 0; --count) {
        if (!compressor->DecodeString(name, kMaxColumnName, stream) || !stream.ReadUInt8(type)) return false;
        table.AddColumn(name, static_cast<ColumnType>(type));
    }
    return true;
}

bool DeserializeRow(BitStream& stream, DS_Table& table) {
    uint32_t id;
    DS_Table::Row* row = stream.ReadUInt32(id) ? table.AddRow(id) : nullptr;
    if (!row) return false;
    if (ReadCells(stream, table, *row)) return true;
    table.RemoveRow(id);
    return false;
}

bool DeserializeTable(ByteSpan bytes, DS_Table& table) {
    // Without a peer to hold one, every text would build the code anew.
    const StringCompressor::Reference compressor;
    BitStream stream(bytes);
    uint32_t count;
    if (!DeserializeColumns(stream, table) || !stream.ReadUInt32(count)) return false;
    if (count > kMaxRows || count * table.GetColumns().size() > kMaxCells) return false;

    for (; count > 0; --count) {
        if (!DeserializeRow(stream, table)) return false;
    }
    return true;
}

}  // namespace vexil::net::TableSerializer
