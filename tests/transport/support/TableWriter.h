#pragma once

#include "transport/table/DS_Table.h"
#include "transport/wire/BitStream.h"

namespace vexil::net {

/// Appends a table as a database server sends it. The library itself only reads tables.
void WriteTable(BitStream& stream, const DS_Table& table);

}  // namespace vexil::net
