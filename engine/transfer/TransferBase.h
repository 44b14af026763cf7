#pragma once

#include <cstddef>

#include "engine/transfer/SerializeTraits.h"
#include "engine/transfer/TransferFlags.h"

namespace vexil {

/// What a transfer body may call, whichever pass runs it. A pass hides the operations it gives a meaning to.
///
/// Every pass also provides:
/// - `TransferBasicData(value)`: one number, boolean or enumeration;
/// - `TransferArray(container, flags)`: a count and the elements;
/// - `TransferTypelessData(bytes, name, flags)`: a field of raw bytes, such as pixels;
/// - `TransferInstanceID(id)`: the inside of a reference to an engine object;
/// - `BeginArray(count, minElementBytes)` and `EndArray()`, around elements that the body visits itself.
///   `BeginArray` answers how many to visit: the stored count when reading, one sample for a type tree.
template <class Pass>
class TransferBase {
public:
    static constexpr bool kIsReading = false;
    static constexpr bool kIsWriting = false;
    static constexpr bool kIsRemapping = false;
    static constexpr bool kIsBuildingTypeTree = false;

    /// Visits one field.
    template <class T>
    void Transfer(T& data, const char* name, MetaFlags flags = kMetaNone) {
        if constexpr (Pass::kIsBuildingTypeTree) {
            TransferAs(data, name, SerializeTraits<T>::GetTypeString(), flags);
        } else {
            TransferAs(data, name, nullptr, flags);
        }
    }

    /// Visits one field and shows it in type trees under a type name of the caller's choice.
    template <class T>
    void TransferAs(T& data, const char* name, const char* typeName, MetaFlags flags = kMetaNone) {
        if constexpr (!Pass::kIsRemapping || SerializeTraits<T>::kMayHoldReferences) {
            Pass& pass = static_cast<Pass&>(*this);
            pass.TransferField(name, typeName, &data, flags, [&] { SerializeTraits<T>::Transfer(data, pass); });
        }
    }

    /// Visits a field that has no C++ type of its own; `members()` visits what is inside it.
    template <class Members>
    void TransferField(const char* /*name*/, const char* /*typeName*/, void* /*address*/, MetaFlags, Members members) {
        members();
    }

    size_t BeginArray(size_t count, size_t /*minElementBytes*/ = 1) { return count; }
    void EndArray() {}

    /// Pads the stream to a multiple of 4 bytes. Bodies call it after a run of booleans or bytes.
    void Align() {}

    /// Records the layout version of the field being visited.
    void SetVersion(int /*version*/) {}

    /// Whether visited fields may come back changed.
    bool ChangesData() const { return Pass::kIsReading; }

    bool HasFlag(TransferFlags flag) const { return (m_Flags & flag) != 0; }

protected:
    explicit TransferBase(TransferFlags flags) : m_Flags(flags) {}

private:
    TransferFlags m_Flags;
};

}  // namespace vexil
