// A whole player, on the real clock and real sockets, for the tests that need several. It takes one command from each
// line of its input, prints a random number and its scripts' notes after a "> ", and quits when its input ends. Its
// argument is an empty folder for its data.

#include <poll.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <sstream>

#include "base/text/Strings.h"
#include "engine/network/servers/MasterServerInterface.h"
#include "engine/network/views/NetworkView.h"
#include "engine/player/Player.h"
#include "engine/player/PlayerLoop.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scripting/bindings/math/RandomBindings.h"
#include "engine/scripting/scripts/MonoManager.h"
#include "engine/settings/BuildSettings.h"
#include "tests/engine/network/support/LocalPlayer.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/TestBundle.h"

namespace vexil {
namespace {

// The level files, in the same order as the names in the build settings below. Level 0 is
// "mainData" and level 1 is "level0", and these are the numbers that "enter" and "order" take.
constexpr std::array kLevels = {"mainData", "level0"};
constexpr const char* kAssets = "sharedassets0.assets";
constexpr const char* kGameType = "Regatta";
// Each player process authors the game afresh, so a fixed GUID is what lets an order from one of
// them find the same prefab in another.
constexpr AssetGUID kShip{{1, 2, 3, 4}};
// Both levels give their buoy this ID, so a call addressed to it has a target in whichever of them
// is loaded.
constexpr NetworkViewID kBuoy = NetworkViewID::Scene(1);

constexpr int kFrameMilliseconds = 10;
/// However slow the machine, no living player is taken for lost.
constexpr net::TimeMS kPatience = 600'000;

/// Each of the two levels has a "Buoy". The prefab is a "Ship" with a "Sail". Each has a view of its transform.
void AuthorGame(BundleAuthor& bundle) {
    NetworkManager& network = CreateObject<NetworkManager>();
    bundle.managers[kNetworkManagerIndex] = &network;
    bundle.managers[kMonoManagerIndex] = &CreateObject<MonoManager>();
    LoadTestAssemblies();

    const auto addScriptAsset = [&](const char* className) {
        MonoScript& script = MonoScript::Create(className, "", "NetworkTestScripts.dll");
        bundle.writer.Add(kAssets, script);
        return &script;
    };
    MonoScript* pawn = addScriptAsset("Pawn");
    const auto addPawn = [&](const char* file, const char* name, GameObject* parent = nullptr) -> GameObject& {
        GameObject& gameObject = bundle.AddGameObject(file, name, parent);
        // Objects in a level start active, and those of the prefab, which lie in the shared
        // assets, inactive.
        gameObject.SetActiveFlag(file != kAssets);
        bundle.AddComponent<NetworkView>(file, gameObject).ResetWithContext();
        bundle.AddComponent<MonoBehaviour>(file, gameObject).SetScript(pawn);
        return gameObject;
    };

    MonoScript* witness = addScriptAsset("Witness");
    for (const char* level : kLevels) {
        GameObject& buoy = addPawn(level, "Buoy");
        buoy.FindComponent<NetworkView>()->SetViewID(kBuoy);
        bundle.AddComponent<MonoBehaviour>(level, buoy).SetScript(witness);
    }
    GetBuildSettings().levels = {"Harbour.level", "Sea.level"};

    GameObject& ship = addPawn(kAssets, "Ship");
    addPawn(kAssets, "Sail", &ship);
    // An instantiation order carries only the GUID, so without this entry no player could turn it
    // into a ship.
    network.AddPrefab(kShip, &ship);
}

MasterServerInterface& UseMasterServer(int port) {
    MasterServerInterface& master = *FindMasterServerInterface();
    // The port comes with the command because the test's master server listens on whichever one it
    // was given. Everything stays on loopback, including the addresses that this player lists as
    // its own.
    master.GetSettings().server.address = {SystemAddress::kLoopbackIp, static_cast<uint16_t>(port)};
    master.GetSettings().listAddresses = ListLoopbackAddress;
    return master;
}

// Takes the first two free IDs, one for the "Ship" and one for its "Sail", and needs them to be
// neighbours in the first free range. The others and this player then carry out the same order, so
// the copies share their IDs everywhere.
void LaunchShip() {
    const uint32_t first = GetNetworkManager().GetViewIDAllocator().GetFreeRanges().at(0).first;
    Fields order = MakeInstantiation(kShip, 0, {NetworkViewID::Allocated(first), NetworkViewID::Allocated(first + 1)});
    CallOthers(kInstantiateRPC, order);
    GetNetworkManager().InstantiateFromStream(order.stream, {.sender = GetNetworkManager().GetOwnPlayerID()});
}

// Reads a command, a number and a word, of which the last two may be absent and are then 0 and
// empty. In "say 6 kept" the number is the mode of the call and "kept" its text.
void Obey(const std::string& line) {
    std::string command, word;
    int number = 0;
    std::istringstream(line) >> command >> number >> word;

    NetworkManager& manager = GetNetworkManager();
    if (command == "host") {
        StartServer();
        UseMasterServer(number).RegisterHost(kGameType, "Harbour", "");
    } else if (command == "search") {
        // The answer arrives in a later frame, so whoever gives the commands must wait for its
        // note before "join", which picks a host from that list by index.
        UseMasterServer(number).QueryHostList(kGameType);
    } else if (command == "join") {
        const HostData& host = FindMasterServerInterface()->GetHostList().at(number);
        StartPeer();
        manager.ConnectToServer(host.ip.at(0), static_cast<uint16_t>(host.port));
    } else if (command == "say") {
        CallOthers("Say", Fields().View(kBuoy).Mode(static_cast<uint8_t>(number)).Text(word));
    } else if (command == "whisper") {
        // Mode 3 goes to a single player: a set bit says that his number follows. "whisper 2 psst"
        // reaches player 2 alone.
        CallOthers("Say", Fields().View(kBuoy).Mode(3).Bits("1").Int(number).Text(word));
    } else if (command == "order") {
        // Here the word is a number as well: "order 1 0" sends player 1 to level 0.
        CallOthers("Enter", Fields().View(kBuoy).Mode(3).Bits("1").Int(number).Int(std::stoi(word)));
    } else if (command == "launch") {
        LaunchShip();
    } else if (command == "enter") {
        LoadLevel({}, number, LevelLoadMode::kSingle, true);
    } else if (command == "move") {
        GameObject::Find(word)->SetLocalPosition({static_cast<float>(number), 0, 0});
    } else if (command == "sink") {
        // The number has no use here but must be given, as in "sink 0 Sail", or the name would not
        // be read as the word. The ID is needed for both the call and the buffer, so the object
        // goes last.
        const NetworkView& view = *GameObject::Find(word)->FindComponent<NetworkView>();
        CallOthers(kDestroyRPC, Fields().View(view.GetViewID()));
        manager.BufferDestruction(view.GetViewID());
        DestroyObjectDelayed(view.GetGameObject());
    } else if (command == "stop-waiting-for") {
        // Replaces the long patience for this one player, so that his loss is noticed after 100 ms
        // without an answer.
        manager.GetPeer().SetTimeout(100, manager.GetAddressFromPlayerID(number));
    } else {
        throw std::runtime_error("unknown command: " + line);
    }
}

/// Waits out a frame, or less if a command comes. False at the end of the input.
bool TakeCommand() {
    pollfd input{.fd = STDIN_FILENO, .events = POLLIN};
    // A timeout counts as a frame without a command. At the end of the input poll reports the
    // stream as ready, and the read below then gets nothing.
    if (poll(&input, 1, kFrameMilliseconds) <= 0) return true;

    std::string line;
    // Reads single bytes so as not to take anything beyond the line. Further commands stay in the
    // stream, where the next poll sees them, and each gets a frame of its own.
    for (char next; read(STDIN_FILENO, &next, 1) == 1; line += next) {
        if (next == '\n') return Obey(line), true;
    }
    return false;
}

int Play(const std::string& folder) {
    StartTestRuntime({"NetworkTestScripts"});
    const std::string data = folder + "/" + kDataFolderName;
    // The temporary bundle lives until the end of this statement, so its data has moved to the
    // player's folder before it goes.
    std::filesystem::rename(TestBundle(AuthorGame).GetDataFolder(), data);
    if (!PlayerInitEngineNoGraphics(data, folder) || !PlayerInitEngineGraphics() || !PlayerLoadFirstLevel()) {
        return 1;
    }

    GetNetworkManager().GetPeer().SetTimeout(kPatience);
    printf("> rolls %u\n", GetScriptRandom().Next());
    while (TakeCommand()) {
        PlayerLoop(true, false);
        // Notes are collected after the frame, so they include what the latest command caused in
        // it. The flush matters because output to a socket is otherwise held back until a buffer
        // fills, while the test waits for it.
        for (const std::string& note : SplitString(CallScript("Journal", "Take"), '\n')) printf("> %s\n", note.c_str());
        fflush(stdout);
    }
    PlayerShutdown();
    return 0;
}

}  // namespace
}  // namespace vexil

int main(int argc, char** argv) {
    return argc == 2 ? vexil::Play(argv[1]) : 2;
}
