/*
 * Turns a packed bit stream into PVSData. One reader moves through the stream, so the order of the
 * reads is the format: the header sizes the arrays, and the later steps fill them. Whatever fails
 * a Require throws DamagedStream, which Decode at the end turns into an absent result. Child links
 * are checked here, so that queries can follow them without checks of their own.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <utility>

#include "engine/render/culling/PVSData.h"

// The stream is a sequence of bit fields, least significant bit first: a header, the two maps, the object IDs, the
// bitmap as a Huffman-coded quadtree, the bounds and the two space trees.

namespace vexil {
namespace {

constexpr uint32_t kVersion = 5;
// A binary tree with a leaf for each of the 256 byte values has 511 nodes. The limit also bounds
// the recursion in Read.
constexpr size_t kMaxCodeTreeNodes = 512;
// The bitmap is compressed, so the bits left in the stream say little about its size. This caps it
// at 16 MiB, at one bit a cell.
constexpr uint64_t kMaxBitmapBits = 1 << 27;
/// Region queries recurse once for each level.
constexpr int kMaxTreeDepth = 1024;
constexpr uint32_t kChildIndexMask = (1u << 30) - 1;

struct DamagedStream {};

void Require(bool condition) {
    if (!condition) throw DamagedStream();
}

class PVSBitReader {
public:
    explicit PVSBitReader(std::span<const uint8_t> bytes) : m_Bytes(bytes) {}

    size_t GetBitsLeft() const { return m_Bytes.size() * 8 - m_Position; }

    // From the byte 10110100, reading 3 bits gives 4 and reading 5 more gives 22. A count of 0
    // reads nothing and gives 0.
    uint32_t ReadBits(uint32_t count) {
        Require(count <= 32 && count <= GetBitsLeft());
        uint32_t value = 0;
        for (uint32_t bit = 0; bit < count; ++bit, ++m_Position) {
            value |= (m_Bytes[m_Position / 8] >> m_Position % 8 & 1u) << bit;
        }
        return value;
    }
    bool ReadFlag() { return ReadBits(1) != 0; }
    float ReadFloat() { return std::bit_cast<float>(ReadBits(32)); }
    // Braces evaluate from left to right, which keeps x, y and z in stream order.
    Vector3f ReadVector() { return {ReadFloat(), ReadFloat(), ReadFloat()}; }

    /// A count of things that are still to come, so that it can be trusted with an allocation.
    uint32_t ReadCount(uint32_t bits) {
        const uint32_t count = ReadBits(bits);
        Require(count <= GetBitsLeft());
        return count;
    }

private:
    std::span<const uint8_t> m_Bytes;
    size_t m_Position = 0;
};

/// A prefix code for bytes. Its nodes lie in prefix order, so a node's first child follows it.
class CodeTree {
public:
    void Read(PVSBitReader& reader) {
        Require(m_Nodes.size() < kMaxCodeTreeNodes);
        // An index and not a reference, because the recursive calls grow the vector and may move
        // its nodes.
        const size_t index = m_Nodes.size();
        m_Nodes.emplace_back();
        if (!reader.ReadFlag()) {
            m_Nodes[index].value = reader.ReadBits(8);
            return;
        }
        Read(reader);
        m_Nodes[index].secondChild = m_Nodes.size();
        Read(reader);
    }

    uint32_t ReadCode(PVSBitReader& reader) const {
        // A code tree may be absent from the stream, but not if a block needs it.
        Require(!m_Nodes.empty());
        // Bit 1 leads to the first child and 0 to the second. A tree that is a single leaf gives
        // its value without reading a bit.
        size_t index = 0;
        while (m_Nodes[index].secondChild != 0) index = reader.ReadFlag() ? index + 1 : m_Nodes[index].secondChild;
        return m_Nodes[index].value;
    }

private:
    struct Node {
        size_t secondChild = 0;  ///< 0 in a leaf.
        uint32_t value = 0;
    };

    std::vector<Node> m_Nodes;
};

}  // namespace

class PVSDecoder {
public:
    explicit PVSDecoder(std::span<const uint8_t> stream) : m_Reader(stream) {}

    PVSData Decode() {
        ReadHeader();
        ReadIndexArray(m_Data.m_RowOfCell, m_Data.m_Height);
        ReadIndexArray(m_Data.m_ColumnOfEntry, m_Data.m_Width);
        const uint32_t idBits = m_Reader.ReadBits(6);
        for (uint32_t& id : m_Data.m_ObjectIDs) id = m_Reader.ReadBits(idBits);
        ReadBitmap();
        m_Data.m_Bounds = {m_Reader.ReadVector(), m_Reader.ReadVector()};
        ReadTree(m_Data.m_CellTree, false);
        ReadTree(m_Data.m_RegionTree, true);
        // Moves the result out, so a decoder serves for one call.
        return std::move(m_Data);
    }

private:
    using Tree = std::vector<PVSData::TreeNode>;
    // The values matter: they are the base-3 digits, and a set bit in a smallest block equals
    // kFull.
    enum Quadrant { kEmpty, kFull, kMixed, kQuadrantKinds };

    void ReadHeader() {
        m_Reader.ReadBits(32);
        Require(m_Reader.ReadBits(16) == kVersion);
        // At most 31, so both sizes fit an int32_t when ReadIndexArray compares against them.
        const uint32_t sizeBits = m_Reader.ReadBits(5);
        m_Data.m_Width = m_Reader.ReadBits(sizeBits);
        m_Data.m_Height = m_Reader.ReadBits(sizeBits);
        // Multiplied in 64 bits, as 65536 by 65536 would wrap to 0 in 32.
        Require(uint64_t{m_Data.m_Width} * m_Data.m_Height <= kMaxBitmapBits);
        m_Data.m_ColumnOfEntry.resize(m_Reader.ReadCount(sizeBits));
        m_Data.m_RowOfCell.resize(m_Reader.ReadCount(sizeBits));
        m_Data.m_ObjectIDs.resize(m_Reader.ReadCount(32));
        m_Data.m_CellTree.resize(m_Reader.ReadCount(32));
        // Unused, but it has to be read to reach the next count.
        m_Reader.ReadBits(32);
        m_Data.m_RegionTree.resize(m_Reader.ReadCount(32));
    }

    void ReadIndexArray(std::vector<int32_t>& indices, uint32_t limit) {
        const uint32_t bits = m_Reader.ReadBits(5);
        for (int32_t& index : indices) {
            // At most 31 bits are read, so a stored index cannot turn negative and be taken for
            // -1.
            index = m_Reader.ReadFlag() ? static_cast<int32_t>(m_Reader.ReadBits(bits)) : -1;
            Require(index < static_cast<int32_t>(limit));
        }
    }

    void ReadBitmap() {
        m_Data.m_Bitmap.resize(size_t{m_Data.m_Width} * m_Data.m_Height);
        if (m_Data.m_Bitmap.empty()) return;
        for (CodeTree& codes : m_Codes) {
            if (m_Reader.ReadFlag()) codes.Read(m_Reader);
        }
        // The root is a square with a power of two as its side: a bitmap of 5 by 3 starts at 8.
        DecodeQuadtree(0, 0, std::bit_ceil(std::max({m_Data.m_Width, m_Data.m_Height, 2u})));
    }

    void DecodeQuadtree(uint32_t x, uint32_t y, uint32_t size) {
        // A block wholly outside the bitmap has no code in the stream, so this must come before
        // the read.
        if (x >= m_Data.m_Width || y >= m_Data.m_Height) return;
        // Sizes 2, 4 and 8 pick trees 0, 1 and 2; larger ones also use 2.
        uint32_t code = m_Codes[std::min(std::countr_zero(size) - 1, 2)].ReadCode(m_Reader);

        const uint32_t half = size / 2;
        // Quadrant 3 comes first because it is the lowest digit: code 50 yields 2, 1, 2, 1, so
        // quadrants 3 and 1 are mixed, 2 and 0 full.
        for (int quadrant = 3; quadrant >= 0; --quadrant) {
            // The smallest blocks have a bit for each cell; the others a base-3 digit for each quadrant.
            const uint32_t kind =
                half == 1 ? code >> quadrant & 1 : std::exchange(code, code / kQuadrantKinds) % kQuadrantKinds;
            const uint32_t left = x + quadrant % 2 * half;
            const uint32_t top = y + quadrant / 2 * half;
            if (kind == kFull) Fill(left, top, half);
            // Ends at size 2, where a single bit cannot say kMixed.
            if (kind == kMixed) DecodeQuadtree(left, top, half);
        }
    }

    void Fill(uint32_t left, uint32_t top, uint32_t size) {
        // Clipped, since the blocks may reach beyond the bitmap's edges.
        for (size_t y = top; y < std::min(top + size, m_Data.m_Height); ++y) {
            for (size_t x = left; x < std::min(left + size, m_Data.m_Width); ++x)
                m_Data.m_Bitmap[x + y * m_Data.m_Width] = true;
        }
    }

    void ReadTree(Tree& tree, bool childrenAreOptional) {
        for (PVSData::TreeNode& node : tree) {
            node.isLeaf = m_Reader.ReadFlag();
            if (node.isLeaf) {
                // Not checked here; PVSData tests cells and entries before it indexes with them.
                node.value = m_Reader.ReadBits(32);
                continue;
            }
            node.first = m_Reader.ReadBits(32) & kChildIndexMask;
            node.second = m_Reader.ReadBits(32);
            node.axis = static_cast<int>(m_Reader.ReadBits(2));
            node.split = m_Reader.ReadFloat();
            // Two bits can also hold 3, which is no axis.
            Require(node.axis < 3);
        }
        std::vector<bool> reached(tree.size());
        // Waits until the whole tree is read, since a child may lie anywhere in it.
        if (!tree.empty()) CheckSubtree(tree, 0, 0, childrenAreOptional, reached);
    }

    /// Every walk must end at a leaf: children exist, and no split is reached twice.
    static void CheckSubtree(const Tree& tree, uint32_t index, int depth, bool childrenAreOptional,
                             std::vector<bool>& reached) {
        Require(index < tree.size() && depth <= kMaxTreeDepth);
        // Leaves return before they are marked, so several splits may share one.
        if (tree[index].isLeaf) return;
        Require(!reached[index]);
        reached[index] = true;
        // In the cell tree a child of 0 is followed too; it leads back to the root, which is
        // already marked, and so is refused.
        for (const uint32_t child : {tree[index].first, tree[index].second}) {
            if (child != 0 || !childrenAreOptional) CheckSubtree(tree, child, depth + 1, childrenAreOptional, reached);
        }
    }

    PVSBitReader m_Reader;
    PVSData m_Data;
    std::array<CodeTree, 3> m_Codes;  ///< For blocks of 2, of 4, and of more cells a side.
};

std::optional<PVSData> PVSData::Decode(std::span<const uint8_t> stream) {
    try {
        return PVSDecoder(stream).Decode();
    } catch (const DamagedStream&) {
        // Other exceptions, such as a failed allocation, go on to the caller.
        return std::nullopt;
    }
}

}  // namespace vexil
