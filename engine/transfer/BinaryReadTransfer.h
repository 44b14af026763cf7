#pragma once

#include <algorithm>

#include "engine/transfer/BlockCacheReader.h"
#include "engine/transfer/ReferenceResolver.h"
#include "engine/transfer/ResourceImage.h"
#include "engine/transfer/TransferBase.h"

namespace vexil {

/// The pass that fills fields from bytes. Corrupted data is reported and reads as zeros and empty arrays.
class BinaryReadTransfer : public TransferBase<BinaryReadTransfer> {
public:
    static constexpr bool kIsReading = true;

    /// Reads `size` bytes at `position`. Data of a serialized file needs the `resolver` of that file.
    BinaryReadTransfer(CacheBase& cache, size_t position, size_t size, TransferFlags flags = kTransferNone,
                       ReferenceResolver* resolver = nullptr)
        : TransferBase(flags), m_Reader(cache, position, size), m_Resolver(resolver) {}

    template <class T>
    void TransferBasicData(T& value) {
        m_Reader.Read(value);
    }

    void TransferBasicData(bool& value) {
        uint8_t byte = 0;
        m_Reader.Read(byte);
        value = byte != 0;
    }

    template <class Container>
    void TransferArray(Container& data, MetaFlags = kMetaNone) {
        using Element = typename Container::value_type;
        if constexpr (!SerializeTraits<Element>::kIsPlainData) {
            ReadElements(data, BeginArray(0));
        } else if (m_ActiveImage) {
            const std::span<const uint8_t> bytes = ReadArrayFromImage(sizeof(Element));
            data.resize(bytes.size() / sizeof(Element));
            if (!bytes.empty()) std::memcpy(static_cast<void*>(data.data()), bytes.data(), bytes.size());
        } else {
            data.resize(BeginArray(0, sizeof(Element)));
            m_Reader.ReadDirect(data.data(), data.size() * sizeof(Element));
        }
    }

    template <class Bytes>
    void TransferTypelessData(Bytes& bytes, const char* /*name*/, MetaFlags = kMetaNone) {
        TransferArray(bytes);
        Align();
    }

    /// Passes over a field of typeless data without copying it.
    void SkipTypelessData();

    void TransferInstanceID(int32_t& instanceID);

    /// Reads a count. One that is negative, or too large for the bytes left, is corruption and gives 0.
    size_t BeginArray(size_t /*count*/, size_t minElementBytes = 1);

    void Align() { m_Reader.Align(); }
    void SetFileStart(size_t position) { m_Reader.SetFileStart(position); }

    /// Hands over the images of the file being read; they must outlive the pass.
    void SetResourceImages(const ResourceImages& images) { m_Images = &images; }

    /// Makes the next array of plain data, or `GetStreamingInfo`, use an image. False if the file has none such.
    bool ActivateResourceImage(ResourceImageKind kind);

    /// A range of the active image; empty, with an error, if there is no such image or range.
    std::span<const uint8_t> ReadResourceImage(size_t offset, size_t size) const;

    /// Describes a range of the active image for a class that streams it later, and leaves no image active.
    StreamingInfo GetStreamingInfo(uint32_t offset, uint32_t size);

    /// Ends the pass and answers the position reached in the cache.
    size_t End() { return m_Reader.End(); }

    bool IsOutOfBounds() const { return m_Reader.IsOutOfBounds(); }

private:
    /// An element may take far more memory than the byte that its count was checked for, so room is made as they come.
    template <class Container>
    void ReadElements(Container& data, size_t count) {
        constexpr size_t kFirstRoom = 16;
        data.resize(std::min(count, std::max(data.size(), kFirstRoom)));
        size_t position = 0;
        for (; position < count && !IsOutOfBounds(); ++position) {
            if (position == data.size()) data.resize(std::min(count, 2 * position));
            Transfer(data[position], "data");
        }
        data.resize(position);
    }

    std::span<const uint8_t> ReadArrayFromImage(size_t elementSize);
    void ReportMissingImage() const;

    BlockCacheReader m_Reader;
    ReferenceResolver* m_Resolver;
    const ResourceImages* m_Images = nullptr;
    const ResourceImage* m_ActiveImage = nullptr;
};

}  // namespace vexil
