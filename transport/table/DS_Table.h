#pragma once

#include <string_view>

#include "transport/system/Containers.h"
#include "transport/wire/Bytes.h"

namespace vexil::net {

/// Named, typed columns, and rows in the order of their ids.
class DS_Table {
public:
    /// Any other value is treated like Binary.
    enum class ColumnType : uint8_t { Number = 0, String = 1, Binary = 2, Pointer = 3 };

    struct ColumnDescriptor {
        static constexpr size_t kMaxNameLength = 63;

        String name;
        ColumnType type;
    };

    /// A value of any column type. Asking for another type than was set is harmless, whatever a server declared.
    class Cell {
    public:
        void Clear() { *this = Cell(); }
        void SetNumber(double number) { Set(number, {}, 0); }
        void SetString(std::string_view text);
        void SetBinary(ByteSpan bytes) { Set(static_cast<double>(bytes.size()), bytes, 0); }
        /// An opaque number that means something only to whoever set it.
        void SetPtr(uint32_t pointer) { Set(0, {}, pointer); }

        bool IsEmpty() const { return m_IsEmpty; }
        /// For a text or raw data, its length in bytes; a text's counts a terminator.
        double GetNumber() const { return m_Number; }
        /// The data up to its first zero byte or its end.
        std::string_view GetString() const;
        ByteSpan GetBinary() const { return m_Data; }
        uint32_t GetPtr() const { return m_Pointer; }

    private:
        void Set(double number, ByteSpan data, uint32_t pointer);

        Vector<uint8_t> m_Data;
        double m_Number = 0;
        uint32_t m_Pointer = 0;
        bool m_IsEmpty = true;
    };

    struct Row {
        Vector<Cell> cells;  ///< One for each column.
    };

    /// The new column's index, or -1 for an empty name. Every row gets an empty cell.
    int AddColumn(std::string_view name, ColumnType type);
    /// A row of empty cells, or null when the id is taken.
    Row* AddRow(uint32_t id);
    bool RemoveRow(uint32_t id) { return m_Rows.erase(id) != 0; }
    void Clear();

    const Vector<ColumnDescriptor>& GetColumns() const { return m_Columns; }
    const Map<uint32_t, Row>& GetRows() const { return m_Rows; }

private:
    Vector<ColumnDescriptor> m_Columns;
    Map<uint32_t, Row> m_Rows;
};

}  // namespace vexil::net
