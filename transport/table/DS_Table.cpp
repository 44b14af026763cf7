#include "transport/table/DS_Table.h"

namespace vexil::net {

void DS_Table::Cell::Set(double number, ByteSpan data, uint32_t pointer) {
    m_Data = Vector<uint8_t>(data.begin(), data.end());
    m_Number = number;
    m_Pointer = pointer;
    m_IsEmpty = false;
}

void DS_Table::Cell::SetString(std::string_view text) {
    Set(static_cast<double>(text.size() + 1), BytesOf(text), 0);
    m_Data.push_back(0);
}

std::string_view DS_Table::Cell::GetString() const {
    const std::string_view all(reinterpret_cast<const char*>(m_Data.data()), m_Data.size());
    return all.substr(0, all.find('\0'));
}

int DS_Table::AddColumn(std::string_view name, ColumnType type) {
    if (name.empty()) return -1;
    m_Columns.push_back({String(name.substr(0, ColumnDescriptor::kMaxNameLength)), type});
    for (auto& [id, row] : m_Rows) row.cells.emplace_back();
    return static_cast<int>(m_Columns.size()) - 1;
}

DS_Table::Row* DS_Table::AddRow(uint32_t id) {
    const auto [entry, isNew] = m_Rows.try_emplace(id);
    if (!isNew) return nullptr;
    entry->second.cells.resize(m_Columns.size());
    return &entry->second;
}

void DS_Table::Clear() {
    m_Rows.clear();
    m_Columns.clear();
}

}  // namespace vexil::net
