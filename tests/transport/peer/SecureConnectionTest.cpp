/*
 * Checks that a server which demands encryption gives nothing away, lets nobody in around its
 * handshake and still gets through on a bad link. The fixture puts two peers on one simulated
 * network. A test sets `link.faults` to lose, delay or repeat datagrams and `link.tap` to read,
 * record or alter them, then moves the time on with `network.clock`. Keys are handed over before
 * `Start`. One test speaks the handshake message by message through a RawPeer, and the last two
 * call KeyExchange without a network.
 */
#include <gmock/gmock.h>

#include "tests/transport/support/RawPeer.h"
#include "transport/security/KeyExchange.h"
#include "transport/system/Random.h"

namespace vexil::net {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

/// Fixed, since the search for primes would take most of each test's time.
RSACrypt MakeKeys() {
    const RSAPrivateKey primes{
        {0xE4BA40D5, 0xA962740F, 0x003E181A, 0x61C12C05, 0x1BA0895D, 0x53777FEC, 0x90D90E5A, 0xEA9E2DE8},
        {0x6A5DAA45, 0x05092DFD, 0x51B3FB36, 0xF1F70EFB, 0xFBF98BB8, 0x4EB78FC5, 0x7DE3A31C, 0xEDF6A199}};
    RSACrypt keys;
    keys.LoadPrivateKey(BigInt(primes.p), BigInt(primes.q));
    return keys;
}

// Each word goes out highest byte first while the words keep the order of the block, so 0x04030201
// becomes 04 03 02 01.
Bytes WordsOnTheWire(const RSABlock& words) {
    Bytes bytes;
    for (const uint32_t word : words) bytes = bytes + BigEndian(word, 4);
    return bytes;
}

class SecureConnection : public testing::Test {
protected:
    SecureConnection() {
        EXPECT_TRUE(server->EnableSecureConnections(std::nullopt, keys.GetPrivateKey()));
        server.Start();
    }

    /// Whether a message from the client can be read off the link.
    bool TravelsInTheClear() {
        const Bytes secret = Bytes{200} + ToBytes(BytesOf("attack at dawn"));
        bool isSeen = false;
        // The tap sees the datagrams of both directions and lets them pass by returning true. It
        // refers to locals of this method, so it has to be removed before the return.
        network.link.tap = [&](Datagram& datagram) {
            isSeen |= !std::ranges::search(datagram.bytes, secret).empty();
            return true;
        };
        client->Send(secret, {}, server.Address());
        server->Send(secret, {}, client.Address());
        network.clock.Run(5);
        network.link.tap = nullptr;
        // Without these two checks a link that carried nothing at all would look like an encrypted
        // one.
        EXPECT_THAT(server.TakeMessages(), ElementsAre(secret));
        EXPECT_THAT(client.TakeMessages(), ElementsAre(secret));
        return isSeen;
    }

    // The order matters: both peers are references to what `network` makes, so it has to be
    // declared above them, and the constructor's body needs `keys` as well as `server`.
    const RSACrypt keys = MakeKeys();
    TestNetwork network;
    TestPeer& server = network.MakePeer();
    TestPeer& client = network.MakePeer();
};

TEST_F(SecureConnection, CarriesNoPlaintextAndNoticesAFlippedBit) {
    client->EnableSecureConnections(keys.GetPublicKey());
    // Each handshake datagram arrives twice, so a repeated step must not upset either side.
    network.link.faults.repetition = 1;
    ASSERT_TRUE(network.Connect(client.Start(), server));
    network.link.faults.repetition = 0;
    EXPECT_FALSE(TravelsInTheClear());

    network.clock.Run(10'000);
    network.link.tap = [](Datagram& datagram) {
        datagram.bytes[1] ^= 1;
        return true;
    };
    // Several, since a datagram that happens to begin like one of the first stage's is passed over in silence.
    for (int i = 0; i < 10; ++i, network.clock.Run(2)) client->Send(Bytes{200}, {}, server.Address());
    // `Each` also holds for an empty list, hence the demand for at least one report.
    EXPECT_THAT(server.TakeIds(), testing::AllOf(testing::Not(IsEmpty()), testing::Each(ID_TAMPERED_MESSAGE)));
}

TEST_F(SecureConnection, ARecordedSessionCannotBePlayedBack) {
    std::vector<Datagram> recorded;
    client.Start();
    network.link.tap = [&](Datagram& datagram) {
        if (datagram.from == client.Address()) recorded.push_back(datagram);
        return true;
    };
    ASSERT_TRUE(network.Connect(client, server));
    client->Send(Bytes{200}, {}, server.Address());
    network.clock.Run(5);
    client->Stop(100);
    // Removed before the replay: the recorded datagrams still bear the client's address, so the
    // tap would append to `recorded` while the loop walks it.
    network.link.tap = nullptr;
    server.received.clear();

    for (const Datagram& datagram : recorded) {
        network.link.Send(datagram);
        network.clock.Run(1);
    }
    EXPECT_THAT(server.received, IsEmpty());
}

TEST_F(SecureConnection, ABadLinkNeitherBreaksTheHandshakeNorLooksLikeTampering) {
    network.link.faults = {.loss = 0.2, .delay = 5, .jitter = 10};
    server.onPacket = [](const Packet& packet) { EXPECT_NE(packet.data[0], ID_TAMPERED_MESSAGE); };
    client.Start(1);
    for (int i = 0; i < 20; ++i) {
        ASSERT_TRUE(network.Connect(client, server)) << i;
        client->CloseConnection(server.Address(), /*sendNotice=*/true);
        // The sum is zero only once both sides have let go, so that the next round does not meet a
        // connection left over at one end.
        ASSERT_TRUE(
            network.clock.RunUntil([&] { return client->CountConnections() + server->CountConnections() == 0; }, 3000));
    }
}

TEST_F(SecureConnection, AClientWithoutAGivenKeyTakesAnyAndAnExemptOneNeedsNone) {
    // The exempt round comes first, with a client that has no security enabled. The second round
    // takes the exemption back by a single address which the pattern covers, and its client names
    // no key, so it accepts the one the server shows.
    for (const bool isExempt : {true, false}) {
        server->AddSecureExemption("127.0.*");
        if (!isExempt) {
            server->RemoveSecureExemption("127.0.0.1");
            client->EnableSecureConnections();
        }
        ASSERT_TRUE(network.Connect(client.Start(), server));
        EXPECT_EQ(TravelsInTheClear(), isExempt);
        client->Stop(100);
    }
}

TEST_F(SecureConnection, TwoPeersMayConnectToEachOtherAtOnceThoughOneOrBothDemandIt) {
    network.link.faults.delay = 5;
    for (const bool bothDemandIt : {false, true}) {
        // One way takes 5 ms. After 0 or 3 ms the first request is still travelling, after 8 ms it
        // has arrived but no reply can be back before 10, and 14 ms falls into the third leg of
        // the handshake. At 3 ms the roles are swapped, so that the server makes the first move.
        for (const TimeMS headStart : {0, 3, 8, 14}) {
            TestPeer& other = network.MakePeer();
            if (bothDemandIt) other->EnableSecureConnections(std::nullopt, keys.GetPrivateKey());
            other.Start();
            TestPeer& first = headStart == 3 ? server : other;
            TestPeer& second = headStart == 3 ? other : server;
            first->Connect("127.0.0.1", second.Address().port);
            network.clock.Run(headStart);
            second->Connect("127.0.0.1", first.Address().port);
            network.clock.Run(300);
            ASSERT_TRUE(server->IsConnected(other.Address()) && other->IsConnected(server.Address())) << headStart;
            for (TestPeer* peer : {&server, &other}) peer->received.clear();
            server->Send(Bytes{200}, {}, other.Address());
            other->Send(Bytes{201}, {}, server.Address());
            network.clock.Run(20);
            EXPECT_THAT(other.TakeIds(), ElementsAre(200));
            EXPECT_THAT(server.TakeIds(), ElementsAre(201));
            other->Stop(100);
        }
    }
}

TEST_F(SecureConnection, AnotherKeyThanTheGivenOneIsAMismatch) {
    RSAPublicKey other = keys.GetPublicKey();
    other.modulus[3] ^= 1;
    client->EnableSecureConnections(other);
    ASSERT_TRUE(client.Start()->Connect("127.0.0.1", server.Address().port));
    ASSERT_TRUE(network.clock.RunUntil([&] { return client.received.size() >= 2 && server->CountConnections() == 0; }));
    EXPECT_THAT(client.TakeIds(), ElementsAre(ID_KEY_MISMATCH, ID_DISCONNECT_NOTICE));
    EXPECT_THAT(server.received, IsEmpty());
}

TEST_F(SecureConnection, AChallengedRequesterGetsInOnlyByAValidAnswerAndAnEncipheredDatagram) {
    RawPeer raw(network, server);
    raw.Open();
    raw.Send(raw.MakeRequest());
    const std::vector<Bytes> challenge = raw.TakeMessages();
    // One byte of id, 20 of cookie, 4 of exponent and 64 of modulus make 89.
    ASSERT_THAT(challenge, ElementsAre(SizeIs(89)));
    const Bytes cookie = ToBytes(ByteSpan(challenge[0]).subspan(1, 20));
    const RSAPublicKey publicKey = keys.GetPublicKey();
    EXPECT_EQ(challenge[0], Hex("05") + cookie + BigEndian(publicKey.exponent, 4) + WordsOnTheWire(publicKey.modulus));

    // The attempts are a confirmation in the clear, a zero-filled message 0E, a plain user
    // message, and an answer of the right length, 1 + 20 + 64 bytes, whose cookie and block are
    // zeros. A broadcast must not reach the requester either. This runs again after the valid
    // answer, since that alone does not yet let the peer in.
    const auto tryShortcuts = [&] {
        for (const Bytes& message :
             {raw.MakeConfirmation(), Hex("0E") + Bytes(68), Bytes{200}, Hex("06") + Bytes(84)}) {
            raw.Send(message);
        }
        server->Send(Bytes{201}, {}, UNASSIGNED_SYSTEM_ADDRESS, /*broadcast=*/true);
        network.clock.Run(2);
        EXPECT_THAT(raw.TakeMessages(), IsEmpty());
        EXPECT_THAT(server.received, IsEmpty());
    };
    // A repeated request draws no second challenge; the check for an empty inbox in `tryShortcuts`
    // covers this as well.
    raw.Send(raw.MakeRequest());
    tryShortcuts();

    RSABlock encrypted;
    // Read lowest byte first, the first four words hold the bytes 1 to 16, which is why `key`
    // below is the cookie with i + 1 mixed in. The 99 in the fifth word has no part in the key.
    keys.EncryptBlock(BigInt(RSABlock{0x04030201, 0x08070605, 0x0C0B0A09, 0x100F0E0D, 99}))->CopyTo(encrypted);
    raw.Send(Hex("06") + cookie + WordsOnTheWire(encrypted));
    EXPECT_THAT(raw.TakeMessages(), ElementsAre(SizeIs(69)));
    tryShortcuts();

    ConnectionKey key;
    for (uint8_t i = 0; i < key.size(); ++i) key[i] = cookie[i] ^ (i + 1);
    // The raw peer writes in the clear, so its confirmation is enciphered here, on the link, under
    // the key that both sides can now derive.
    network.link.tap = [&](Datagram& datagram) {
        DatagramCipher cipher;
        MersenneTwister random;
        Vector<uint8_t> enciphered;
        cipher.SetKey(key);
        cipher.Encrypt(datagram.bytes, enciphered, random);
        datagram.bytes = ToBytes(enciphered);
        return true;
    };
    raw.Send(raw.MakeConfirmation());
    network.link.tap = nullptr;
    EXPECT_THAT(server.TakeIds(), ElementsAre(ID_INCOMING_LINK));
}

TEST(KeyExchange, AnUnusableKeyInAChallengeIsAMismatch) {
    // The lowest word comes first, so `large` is 2^192 + 1 and `even` is 2^192 + 2. Refused are an
    // exponent of 0, an even modulus, a modulus of zero, and 77, which is odd but far too short.
    const RSABlock large = {1, 0, 0, 0, 0, 0, 1}, even = {2, 0, 0, 0, 0, 0, 1};
    for (const auto& [exponent, modulus, isUsable] : {std::tuple{3, large, true},
                                                      {0, large, false},
                                                      {3, even, false},
                                                      {3, RSABlock{}, false},
                                                      {3, RSABlock{77}, false}}) {
        BitStream answer;
        const Bytes challenge = Hex("05") + Bytes(20) + BigEndian(exponent, 4) + WordsOnTheWire(modulus);
        EXPECT_EQ(KeyExchange().AnswerChallenge(challenge, answer).has_value(), isUsable);
    }
}

TEST(KeyExchange, AnAnswerIsGoodForItsOwnChallengeOnly) {
    KeyExchange responder;
    responder.Enable(std::nullopt, MakeKeys().GetPrivateKey());
    BitStream challenge, another, answer;
    const KeyExchange::Cookie cookie = responder.WriteChallenge({10, 1}, challenge);
    const std::optional<ConnectionKey> key = KeyExchange().AnswerChallenge(challenge.Bytes(), answer);
    ASSERT_TRUE(key);
    EXPECT_EQ(responder.ReadAnswer(cookie, answer.Bytes()), key);
    // The second challenge goes to the same address but has a cookie of its own, and the old
    // answer is bound to the first one.
    EXPECT_FALSE(responder.ReadAnswer(responder.WriteChallenge({10, 1}, another), answer.Bytes()));
}

}  // namespace
}  // namespace vexil::net
