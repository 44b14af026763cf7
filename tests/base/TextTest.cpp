/*
 * Tests the string, path and Unicode helpers against fixed answers, and the conversions between
 * UTF-8 and UTF-16 also against iconv of the C library. Each test stands alone. Iconv encodes one
 * list of code points both as the input of a conversion and as its expected result.
 */
#include <gtest/gtest.h>
#include <iconv.h>

#include "base/text/PathNames.h"
#include "base/text/Strings.h"
#include "base/text/Unicode.h"

namespace vexil {
namespace {

TEST(Strings, CaseCoversOnlyAscii) {
    EXPECT_EQ(StrICmp("ABC", "abc"), 0);
    EXPECT_EQ(StrICmp("a", "B"), -1);
    EXPECT_LT(StrICmp("ab", "abc"), 0);
    // Bytes above 0x7F sort before the letters, as negative signed chars do.
    EXPECT_LT(StrICmp("\xE9", "a"), 0);
    EXPECT_EQ(ToLowerString("A1[\xC9"), "a1[\xC9");
}

TEST(Strings, FormatCutsLongResultsAndSplitDropsEmptyPieces) {
    EXPECT_EQ(Format("%20000d", 1).size(), 10239u);
    EXPECT_EQ(SplitString("/a//bc/", '/'), (std::vector<std::string>{"a", "bc"}));
}

TEST(PathNames, SplitAndJoinAtSlashes) {
    EXPECT_EQ(GetLastPathNameComponent("dir/file.txt"), "file.txt");
    EXPECT_EQ(DeleteLastPathNameComponent("file"), "");
    EXPECT_EQ(DeletePathNameExtension("dir.old/file"), "dir.old/file");
    EXPECT_EQ(DeletePathNameExtension("dir/file.tar.gz"), "dir/file.tar");
    for (const char* folder : {"a", "a/"}) {
        for (const char* name : {"b", "/b"}) EXPECT_EQ(AppendPathName(folder, name), "a/b");
    }
    EXPECT_EQ(AppendPathName("", "b"), "b");
    EXPECT_EQ(AppendPathName("/", "b"), "/b");
    EXPECT_EQ(AppendPathNameExtension("x", "png"), "x.png");
    EXPECT_EQ(AppendPathNameExtension("x", ""), "x");

    std::string path = "a\\b/c\\";
    ConvertSeparatorsToForwardSlashes(path);
    EXPECT_EQ(path, "a/b/c/");
}

/// Converts all of `from` with the C library; `Out` is the string type of the `target` encoding.
template <class Out>
Out Iconv(std::u32string from, const char* target) {
    // Four units per code point suffice: UTF-8 takes at most four bytes and UTF-16 at most two
    // units.
    Out result(from.size() * 4, 0);
    char* in = reinterpret_cast<char*>(from.data());
    char* out = reinterpret_cast<char*>(result.data());
    size_t inLeft = from.size() * sizeof from[0], outLeft = result.size() * sizeof result[0];
    // Naming the byte order keeps a byte order mark out of the result.
    const iconv_t converter = iconv_open(target, "UTF-32LE");
    iconv(converter, &in, &inLeft, &out, &outLeft);
    iconv_close(converter);
    // iconv counts what is left in bytes, so this converts to units before cutting the unused
    // tail.
    result.resize(result.size() - outLeft / sizeof result[0]);
    return result;
}

TEST(Unicode, AgreesWithIconvOnEveryCodePoint) {
    std::u32string all;
    for (char32_t code = 0; code <= 0x10FFFF; ++code) {
        // Surrogates are no characters of their own, and UTF-8 may not encode them.
        if (code < 0xD800 || code > 0xDFFF) all += code;
    }
    std::u16string converted;
    EXPECT_TRUE(ConvertUTF8toUTF16(Iconv<std::string>(all, "UTF-8"), converted));
    EXPECT_TRUE(converted == Iconv<std::u16string>(all, "UTF-16LE"));
    EXPECT_TRUE(ConvertUTF16toUTF8(converted) == Iconv<std::string>(all, "UTF-8"));
}

TEST(Unicode, RefusesIllegalSequencesAndDropsACutOne) {
    std::u16string out;
    // In turn: an encoded surrogate, an overlong slash, a lone continuation byte, a value above
    // 0x10FFFF, a lead byte without its continuation, and a five-byte form.
    for (const char* text :
         {"a\xED\xA0\x80", "\xC0\xAF", "\x80", "\xF4\x90\x80\x80", "\xE2zz", "\xF8\x88\x80\x80\x80"}) {
        EXPECT_FALSE(ConvertUTF8toUTF16(text, out));
        EXPECT_TRUE(out.empty());
    }
    // A sequence cut off by the end of the text is dropped without failure, unlike the broken one
    // above.
    EXPECT_TRUE(ConvertUTF8toUTF16("ab\xE2\x82", out));
    EXPECT_TRUE(out == u"ab");
    EXPECT_EQ(ConvertUTF16toUTF8(std::u16string{'a', 0xD83D, 'b', 0xDE00}), "a\uFFFDb\uFFFD");
}

}  // namespace
}  // namespace vexil
