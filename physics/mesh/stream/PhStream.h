#pragma once

#include <cstddef>
#include <cstdint>

namespace ph {

/// The user's byte stream: cooking stores into it and the mesh loaders read from it. No operation reports an error.
class PhStream {
public:
    virtual ~PhStream() = default;

    /// Past the end of the stream it may leave `destination` as it is.
    virtual void readBuffer(void* destination, size_t size) = 0;
    virtual PhStream& storeBuffer(const void* source, size_t size) = 0;

    /// How much is left to read. A stream that can tell should: a loader then refuses cut data at once, instead of
    /// when the zeros that it reads in its place fail a check.
    virtual size_t getRemainingBytes() const { return SIZE_MAX; }

    // Numbers in the machine's byte order.
    uint8_t readByte() { return read<uint8_t>(); }
    uint16_t readWord() { return read<uint16_t>(); }
    uint32_t readDword() { return read<uint32_t>(); }
    float readFloat() { return read<float>(); }
    double readDouble() { return read<double>(); }
    PhStream& storeByte(uint8_t value) { return storeBuffer(&value, sizeof value); }
    PhStream& storeWord(uint16_t value) { return storeBuffer(&value, sizeof value); }
    PhStream& storeDword(uint32_t value) { return storeBuffer(&value, sizeof value); }
    PhStream& storeFloat(float value) { return storeBuffer(&value, sizeof value); }
    PhStream& storeDouble(double value) { return storeBuffer(&value, sizeof value); }

private:
    template <typename T>
    T read() {
        T value{};
        readBuffer(&value, sizeof value);
        return value;
    }
};

}  // namespace ph
