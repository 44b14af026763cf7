#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/object/ClassID.h"
#include "engine/transfer/BinaryWriteTransfer.h"
#include "engine/transfer/MathTraits.h"
#include "engine/transfer/MemoryCacher.h"
#include "engine/transfer/TypeTree.h"

namespace vexil {

/// The stored bytes of a field, taken apart along its type tree so that any part can be changed by name.
///
/// Using a field as something that it is not is a fault of the builder, and throws `std::logic_error`.
class Field {
public:
    /// Zeros, empty arrays and null references. The tree must outlive the field.
    explicit Field(const TypeTree& type);

    const TypeTree& GetType() const { return *m_Type; }
    bool IsNumber() const { return m_Type->children.empty() && m_Type->byteSize > 0; }
    bool IsString() const { return m_Type->type == "string"; }
    bool IsReference() const { return m_Type->type.starts_with("PPtr<"); }
    bool IsArray() const { return m_Type->isArray || (m_Members.size() == 1 && m_Members[0].m_Type->isArray); }

    /// Of a reference: the class that it may point to.
    std::string GetReferredClass() const;

    /// A member by its stored name, or by a dotted path. Failing that, case, blanks and a leading "m_" are ignored.
    /// A script's own field comes before one of the same name that it inherits.
    Field* Find(std::string_view path);
    Field& operator[](std::string_view path);
    std::span<Field> GetMembers() { return m_Members; }
    std::span<const Field> GetMembers() const { return m_Members; }

    /// Converts to whatever kind of number the field is. False if the field cannot hold the value.
    bool SetNumber(double value);

    /// Takes any value that is stored in the same way as the field.
    template <class T>
    void Set(T value) {
        if constexpr (std::is_arithmetic_v<T>) {
            SetNumber(static_cast<double>(value));
        } else {
            std::vector<uint8_t> bytes;
            MemoryCacher cache(bytes);
            BinaryWriteTransfer transfer(cache);
            transfer.Transfer(value, "value");
            transfer.CompleteWriting();
            FromBytes(bytes);
        }
    }

    void Clear();

    /// Adds an element to an array: a copy of the one set aside, or else a zeroed one. Earlier elements move.
    Field& Append();

    /// Sets the last element of each array of a script's own objects aside, as the pattern for new ones.
    void SetSparesAside();

    void FromBytes(std::span<const uint8_t> bytes);
    std::vector<uint8_t> ToBytes() const;

    /// Adds the targets of all references in and below this field.
    void CollectReferences(std::vector<InstanceID>& ids) const;

private:
    const TypeTree& GetElementType() const { return m_Type->children.back(); }
    void Read(std::span<const uint8_t> bytes, size_t& position);
    void Write(std::vector<uint8_t>& bytes) const;
    std::string Take(std::span<const uint8_t> bytes, size_t& position, size_t count) const;

    const TypeTree* m_Type;
    std::string m_Bytes;  ///< Of a number; or the elements of an array of bytes, which come before `m_Members`.
    std::vector<Field> m_Members;          ///< Of a structure; or the elements of an array.
    std::shared_ptr<const Field> m_Spare;  ///< Of an array: the element set aside.
};

}  // namespace vexil
