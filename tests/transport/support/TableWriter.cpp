/*
 * Writes the columns first, as a count and then a name and type for each, and after them the rows,
 * so a reader knows the type of each cell before it comes.
 */
#include "tests/transport/support/TableWriter.h"

#include "transport/table/TableSerializer.h"
#include "transport/text/StringCompressor.h"

namespace vexil::net {

void WriteTable(BitStream& stream, const DS_Table& table) {
    const StringCompressor::Reference compressor;
    const auto& columns = table.GetColumns();
    stream.WriteUInt32(static_cast<uint32_t>(columns.size()));
    for (const auto& [name, type] : columns) {
        compressor->EncodeString(name, TableSerializer::kMaxColumnName, stream);
        stream.WriteUInt8(static_cast<uint8_t>(type));
    }

    stream.WriteUInt32(static_cast<uint32_t>(table.GetRows().size()));
    for (const auto& [id, row] : table.GetRows()) {
        stream.WriteUInt32(id);
        stream.WriteUInt32(static_cast<uint32_t>(row.cells.size()));
        // Each cell follows its column's index. The index also picks the type, so a row must not
        // have more cells than the table has columns.
        for (uint32_t column = 0; column < row.cells.size(); ++column) {
            stream.WriteUInt32(column);
            TableSerializer::SerializeCell(stream, row.cells[column], columns[column].type);
        }
    }
}

}  // namespace vexil::net
