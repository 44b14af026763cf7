/*
 * Checks the transport's addresses, IDs and hash: how addresses are read and printed, what decides
 * when IDs are compared, that generated GUIDs differ even between processes, and that hashes match
 * known values.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>

#include "tests/transport/support/TestBytes.h"
#include "transport/address/NetworkID.h"
#include "transport/address/SuperFastHash.h"

namespace vexil::net {
namespace {

TEST(SystemAddress, ParsingChangesOnlyWhatTheTextGives) {
    for (const auto& [text, expected] : {std::pair{"192.168.1.5:7777", "192.168.1.5:7777"},
                                         {"192.168.1.5", "192.168.1.5:1234"},
                                         {"192.168.1.5:", "192.168.1.5:1234"},
                                         {"1.2.3.4:80x", "1.2.3.4:80"},
                                         {"1.2.3.400:9", "255.255.255.255:9"},
                                         {"localhost:5000", "127.0.0.1:5000"},
                                         {"LOCALHOST", "127.0.0.1:1234"},
                                         {"", "10.0.0.1:1234"}}) {
        SystemAddress address{0x0100000A, 1234};
        address.SetBinaryAddress(text);
        EXPECT_EQ(address.ToString(), expected) << text;
    }
    EXPECT_EQ(SystemAddress::Resolve("255.255.255.255", 7).value().ToString(), "255.255.255.255:7");
    // The second is a host name, though too long to ask anyone about.
    for (const std::string& text : {std::string("1.2.3.400"), "2" + std::string(64, 'b')})
        EXPECT_FALSE(SystemAddress::Resolve(text, 7)) << text;
    EXPECT_EQ((SystemAddress{0x0100000A, 1234}).ToString(false), "10.0.0.1");
    EXPECT_EQ(SystemAddress().ToString(false), "UNASSIGNED_SYSTEM_ADDRESS");
    // The third number takes no part in equality.
    EXPECT_EQ((SystemAddress{1, 2, 3}), (SystemAddress{1, 2, 4}));
}

TEST(NetGUID, NoTwoAreAlikeAlsoInGamesThatStartTogether) {
    std::set<uint64_t> values;
    for (int i = 0; i < 1000; ++i) values.insert(NetGUID::Generate().value);
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    // Both processes run the next line with the same inherited state, so a generator relying on
    // that alone would give one value twice. The child leaves through `_exit`, so it never goes on
    // with the tests.
    const pid_t other = fork();
    uint64_t value = NetGUID::Generate().value;
    if (other == 0) _exit(write(ends[1], &value, sizeof value) != sizeof value);
    values.insert(value);
    EXPECT_EQ(read(ends[0], &value, sizeof value), ssize_t{sizeof value});
    values.insert(value);
    waitpid(other, nullptr, 0);
    for (const int end : ends) close(end);
    EXPECT_EQ(values.size(), 1002u);
    EXPECT_EQ(NetGUID{~uint64_t{1}}.ToString(), "18446744073709551614");
    EXPECT_EQ(NetGUID().ToString(), "UNASSIGNED_NET_GUID");
}

TEST(NetworkID, ComparesOwnersByGuidOrElseByAddress) {
    EXPECT_EQ((NetworkID{{7}, {1, 1}, 5}), (NetworkID{{7}, {2, 2}, 5}));
    EXPECT_LT((NetworkID{{7}, {2, 2}, 9}), (NetworkID{{8}, {1, 1}, 5}));
    // Without GUIDs the address decides before the last number does: {2, 2} beats {2, 1} although
    // 5 is less than 9.
    EXPECT_GT((NetworkID{{}, {2, 2}, 5}), (NetworkID{{}, {2, 1}, 9}));
    EXPECT_NE((NetworkID{{}, {2, 2}, 5}), (NetworkID{{}, {2, 2}, 6}));
}

TEST(SuperFastHash, TreatsEveryLengthOfTailAsPublished) {
    // The hash takes four bytes at a time, so lengths 4 to 7 leave tails of 0 to 3. The tail bytes
    // lie above 0x7F, where reading them as signed or unsigned makes a difference.
    const Bytes bytes = Hex("01 02 03 04 80 81 82");
    for (const auto& [length, hash] :
         {std::pair{0, 0u}, {4, 0xB3EF7D13}, {5, 0x546D5476}, {6, 0x022A8D04}, {7, 0xE3E57E0C}}) {
        EXPECT_EQ(SuperFastHashIncremental(ByteSpan(bytes).first(length), 4), hash) << length;
    }
}

}  // namespace
}  // namespace vexil::net
