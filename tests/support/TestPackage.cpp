/*
 * Lays out a package as a plain header of fixed size, followed by an LZMA stream that holds a
 * directory and the files' contents end to end. Adding files and ending levels only records them.
 * The offsets are worked out when the body and the header are written, because each further file
 * lengthens the directory and so moves the contents of all. The directory and the levels' ends
 * take their offsets from the same sum, so they agree.
 */
#include "tests/support/TestPackage.h"

#include <lzma.h>

#include <cstring>
#include <random>
#include <stdexcept>

namespace vexil {
namespace {

using Bytes = TestPackage::Bytes;

// Four bytes, the highest first: 258 becomes 0, 0, 1, 2.
void PutNumber(Bytes& bytes, size_t value) {
    for (const int shift : {24, 16, 8, 0}) bytes.push_back(static_cast<uint8_t>(value >> shift));
}

void PutText(Bytes& bytes, const std::string& text) {
    for (const char c : text) bytes.push_back(c);
    bytes.push_back(0);
}

/// The encoder leaves the size open and ends with a marker. Only the low half of the size is filled in.
Bytes Compress(const Bytes& body) {
    lzma_options_lzma options;
    lzma_lzma_preset(&options, 0);
    Bytes packed(body.size() * 2 + 1024);
    lzma_stream stream{
        .next_in = body.data(), .avail_in = body.size(), .next_out = packed.data(), .avail_out = packed.size()};
    if (lzma_alone_encoder(&stream, &options) != LZMA_OK || lzma_code(&stream, LZMA_FINISH) != LZMA_STREAM_END) {
        throw std::runtime_error("the body could not be compressed");
    }
    packed.resize(stream.total_out);
    lzma_end(&stream);

    const auto size = static_cast<uint32_t>(body.size());
    // The size follows one byte of properties and four of dictionary size, hence the 5.
    std::memcpy(&packed[5], &size, sizeof size);
    return packed;
}

}  // namespace

TestPackage& TestPackage::AddFile(const std::string& name, Bytes contents) {
    m_Files.emplace_back(name, std::move(contents));
    return *this;
}

TestPackage& TestPackage::EndLevel() {
    // Counted from the first file on, not from the last level: levels of 2 and 3 files are kept as
    // 2 and 5.
    m_LevelFileCounts.push_back(m_Files.size());
    return *this;
}

size_t TestPackage::GetFileStart(size_t index) const {
    // The directory has 4 bytes for its count and, for each file, the name, its closing 0 and two
    // numbers. Files named "a" and "bc" start at 4 + 10 + 11 = 25. An index equal to the number of
    // files gives the end of the body.
    size_t start = 4;
    for (const auto& [name, contents] : m_Files) start += name.size() + 9;
    for (size_t i = 0; i < index; ++i) start += m_Files[i].second.size();
    return start;
}

Bytes TestPackage::GetBody() const {
    Bytes body;
    PutNumber(body, m_Files.size());
    for (size_t i = 0; i < m_Files.size(); ++i) {
        PutText(body, m_Files[i].first);
        PutNumber(body, GetFileStart(i));
        PutNumber(body, m_Files[i].second.size());
    }
    for (const auto& [name, contents] : m_Files) body.insert(body.end(), contents.begin(), contents.end());
    return body;
}

Bytes TestPackage::Pack(const Bytes& body) const {
    Bytes package;
    PutText(package, "VexilWeb");
    PutNumber(package, 2);
    PutText(package, "1.0");
    PutText(package, "test");
    for (const size_t field : {size_t{0}, kHeaderSize, size_t{levelsNeeded}, m_LevelFileCounts.size()})
        PutNumber(package, field);
    // The ends come from the recorded files, not from the body passed in. With the 38 bytes before
    // them and 8 for each, 11 levels fit into the header.
    for (const size_t fileCount : m_LevelFileCounts) {
        PutNumber(package, 0);
        PutNumber(package, GetFileStart(fileCount));
    }
    package.resize(kHeaderSize);

    const Bytes packed = Compress(body);
    package.insert(package.end(), packed.begin(), packed.end());
    return package;
}

Bytes TestPackage::MakeNoise(size_t size, unsigned seed) {
    std::mt19937 random(seed);
    Bytes noise(size);
    for (uint8_t& byte : noise) byte = static_cast<uint8_t>(random());
    return noise;
}

}  // namespace vexil
