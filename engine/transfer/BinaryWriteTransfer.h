#pragma once

#include "engine/transfer/BlockCacheWriter.h"
#include "engine/transfer/ReferenceResolver.h"
#include "engine/transfer/TransferBase.h"

namespace vexil {

/// The pass that turns fields into bytes: little-endian, in the order visited, padded only where asked.
class BinaryWriteTransfer : public TransferBase<BinaryWriteTransfer> {
public:
    static constexpr bool kIsWriting = true;

    /// Writes from the start of `cache`. Data for a serialized file needs the `encoder` of that file.
    explicit BinaryWriteTransfer(WritableCache& cache, TransferFlags flags = kTransferNone,
                                 ReferenceEncoder* encoder = nullptr)
        : TransferBase(flags), m_Writer(cache), m_Encoder(encoder) {}

    template <class T>
    void TransferBasicData(T& value) {
        m_Writer.Write(value);
    }

    template <class Container>
    void TransferArray(Container& data, MetaFlags = kMetaNone) {
        using Element = typename Container::value_type;
        BeginArray(data.size());
        if constexpr (SerializeTraits<Element>::kIsPlainData) {
            m_Writer.WriteBytes(data.data(), data.size() * sizeof(Element));
        } else {
            for (Element& element : data) Transfer(element, "data");
        }
    }

    template <class Bytes>
    void TransferTypelessData(Bytes& bytes, const char* /*name*/, MetaFlags = kMetaNone) {
        TransferArray(bytes);
        Align();
    }

    void TransferInstanceID(int32_t& instanceID) {
        m_Writer.Write(HasFlag(kTransferSerializedFile) ? m_Encoder->InstanceIDToLocalIdentifier(instanceID)
                                                        : LocalIdentifier{.fileID = instanceID});
    }

    size_t BeginArray(size_t count, size_t /*minElementBytes*/ = 1) {
        m_Writer.Write(static_cast<int32_t>(count));
        return count;
    }

    void Align() { m_Writer.Align(); }

    size_t GetPosition() const { return m_Writer.GetPosition(); }

    /// Ends the pass; false if the cache refuses the final length.
    bool CompleteWriting() { return m_Writer.CompleteWriting(); }

private:
    BlockCacheWriter m_Writer;
    ReferenceEncoder* m_Encoder;
};

}  // namespace vexil
