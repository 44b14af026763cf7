#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace vexil {

/// Puts a downloadable package together, byte by byte and with liblzma's encoder.
class TestPackage {
public:
    using Bytes = std::vector<uint8_t>;

    TestPackage& AddFile(const std::string& name, Bytes contents);
    /// The files added so far make a level.
    TestPackage& EndLevel();

    /// The directory and the files.
    Bytes GetBody() const;
    Bytes Pack() const { return Pack(GetBody()); }
    /// With another body, for instance a damaged one.
    Bytes Pack(const Bytes& body) const;

    /// Bytes that do not compress.
    static Bytes MakeNoise(size_t size, unsigned seed = 1);

    static constexpr size_t kHeaderSize = 128;
    uint32_t levelsNeeded = 1;

private:
    size_t GetFileStart(size_t index) const;

    std::vector<std::pair<std::string, Bytes>> m_Files;
    std::vector<size_t> m_LevelFileCounts;
};

}  // namespace vexil
