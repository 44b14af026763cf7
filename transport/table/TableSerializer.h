#pragma once

#include "transport/table/DS_Table.h"
#include "transport/wire/BitStream.h"

/// Cells and tables on the wire:
///
///     cell    empty (1 bit) | a double, a compressed text, a 32-bit pointer, or a length and aligned bytes
///     table   column count | name, type of each | row count | id, cell count, (column index, cell)... of each
///
/// A read that fails leaves the table with the columns and the whole rows that came before.
namespace vexil::net::TableSerializer {

/// Column names of a table are read into buffers of this size, terminator included.
constexpr int kMaxColumnName = 32;

void SerializeCell(BitStream& stream, const DS_Table::Cell& cell, DS_Table::ColumnType type);
bool DeserializeCell(BitStream& stream, DS_Table::Cell& cell, DS_Table::ColumnType type);

/// Clears the table once it has read a column count that it believes.
bool DeserializeColumns(BitStream& stream, DS_Table& table);
bool DeserializeRow(BitStream& stream, DS_Table& table);
bool DeserializeTable(ByteSpan bytes, DS_Table& table);

}  // namespace vexil::net::TableSerializer
