#pragma once

#include <algorithm>

#include "physics/geo/GeoStream.h"
#include "physics/mesh/stream/PhStream.h"

namespace ph {

/// Lets a `ChunkReader` read the user's stream.
class StreamLoad final : public GeoStream {
public:
    explicit StreamLoad(PhStream& source) : stream(source) {}

    bool ReadBuffer(std::span<std::byte> bytes) override {
        if (bytes.size() > stream.getRemainingBytes()) return false;
        // A stream that cannot tell where it ends may leave the bytes untouched.
        std::ranges::fill(bytes, std::byte{});
        stream.readBuffer(bytes.data(), bytes.size());
        return true;
    }

    void StoreBuffer(std::span<const std::byte>) override {}
    size_t GetRemainingBytes() const override { return stream.getRemainingBytes(); }

private:
    PhStream& stream;
};

/// Lets a `ChunkWriter` write to the user's stream.
class StreamSave final : public GeoStream {
public:
    explicit StreamSave(PhStream& destination) : stream(destination) {}

    bool ReadBuffer(std::span<std::byte>) override { return false; }
    void StoreBuffer(std::span<const std::byte> bytes) override { stream.storeBuffer(bytes.data(), bytes.size()); }

private:
    PhStream& stream;
};

}  // namespace ph
