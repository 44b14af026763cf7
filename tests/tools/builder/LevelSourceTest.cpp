/*
 * Builds small YAML projects and checks what comes of them. Tests that call `Play` look at the
 * running scene, the engine's managers and the log, where the test scripts print the fields they
 * received. Tests that call `Build` look at the files, the returned reports or the exception.
 */
#include <sys/resource.h>

#include <filesystem>

#include "engine/assets/ResourceManager.h"
#include "engine/network/manager/NetworkManager.h"
#include "engine/network/views/NetworkView.h"
#include "engine/object/NamedObject.h"
#include "engine/object/UseClass.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/render/lights/RenderSettings.h"
#include "engine/scene/TagManager.h"
#include "tests/tools/builder/BuilderFixture.h"
#include "tools/yaml/SourceNode.h"

namespace vexil {
namespace {

using LevelSources = BuilderFixture;
using testing::HasSubstr;

// Tests refer to `Dot` but not to `Unused`, whose name in a built file would betray an asset that
// nothing needs.
constexpr const char* kPictures = R"(<svg xmlns="http://www.w3.org/2000/svg">
    <symbol id="Dot" viewBox="0 0 8 8"><circle cx="4" cy="4" r="3"/></symbol>
    <symbol id="Unused" viewBox="0 0 8 8"/></svg>)";

// Main and Arena include each other, which must neither loop nor fail. Where both set a value,
// Main wins: the fog ends at 70, not 50, and Hero has height 4, not 7. What only Arena gives, such
// as the limb `Wheel` and `fog: true`, stays.
TEST_F(LevelSources, TemplatesRepeatsAndIncludesBuildTheHierarchy) {
    SetProject("tags: [Hero, Mite]\nlayers: {14: Charging}\nconstants: {ground: -3}\ncontacts: {Charging: Default}");
    content.Write("templates/all.yaml", R"(
Walker:
  with: {height: 1, limb: Leg}
  at: [0, $height, 0]
  children: {$limb: {at: [0, $ground, 0], children: {Foot: }}}
Mite: {from: Walker, with: {height: 2}, tag: Mite, layer: Charging}
Low: {active: false, at: [0, 1, 0]}
)");
    content.Write("levels/Arena.yaml",
                  "include: levels/Main.yaml\n"
                  "objects: {Lamp: {}, Hero: {from: Walker, tag: Hero, with: {limb: Wheel, height: 7}}}\n"
                  "RenderSettings: {fog: true, linearFogEnd: 50}");
    // For Mite01, i is 0 and the height is 10 * 2 - 9 - 1 + 0.5 + 0.25 = 10.75, as `sin` and `cos`
    // take degrees. The `:2` in its name pads the number to two digits.
    Play(R"(
edit: {Wheel/Foot: {scale: 2, name: Tyre}}
RenderSettings: {linearFogEnd: 70}
objects:
  Hero: {turn: [0, 90, 0], with: {height: 4}}
  Lamp:
  Mite$(i + 1:2): {repeat: 3, from: Mite, with: {height: $(10 * (i + 2) - 9 - 1 + sin(30) - -cos(0) / 4)}}
  $title:
    repeat: [{title: Left, place: [-5, 0, 0]}, {title: Right, place: [5, 0, 0]}]
    at: $place
  Price$(x * 100)-$(floor(x * 100))-$(x * 40 % x)-$(floor(-x)): {repeat: [{x: 10000.13}]}
  Plain: {from: [Mite, Low], active: true}
  Nest: {children: {Nest: , Egg$i: {repeat: 2}}, edit: {Nest: {at: [0, 1, 0]}, Egg*: {at: [0, 2, 0]}}}
  Hidden: {active: false, children: {Inside: , Shown: {active: true}}}
include: levels/Arena.yaml
)");

    // These are world positions, so parents count. Hero stands at height 4 with his wheel 3 lower,
    // which leaves 1 for Tyre; Mite03 has height 30.75, so its Leg is at 27.75. Plain takes its
    // place from Low, the later of its two templates.
    const std::pair<const char*, Vector3f> places[] = {
        {"Hero/Wheel/Tyre", {0, 1, 0}}, {"Mite01", {0, 10.75f, 0}}, {"Mite03/Leg", {0, 27.75f, 0}},
        {"Right", {5, 0, 0}},           {"Plain", {0, 1, 0}},       {"Nest/Nest", {0, 1, 0}},
        {"Nest/Egg1", {0, 2, 0}},       {"Shown", {0, 0, 0}},
    };
    for (const auto& [path, position] : places) {
        ASSERT_TRUE(GameObject::Find(path)) << path;
        EXPECT_EQ(GameObject::Find(path)->GetPosition(), position) << path;
    }
    // 10000.13 has no exact binary form, yet the results must come out whole: 1000013 twice, a
    // remainder of 0, and -10001 because `floor` goes down from -10000.13.
    EXPECT_TRUE(GameObject::Find("Price1000013-1000013-0--10001"));
    // `Inside` is inactive through its parent, so `Find` misses it, whereas `Shown` was found
    // above thanks to its own `active: true`.
    EXPECT_FALSE(GameObject::Find("Inside"));
    EXPECT_EQ(GameObject::Find("Tyre")->GetLocalScale(), Vector3f::kOne * 2);
    EXPECT_NEAR(GameObject::Find("Hero")->GetLocalEulerAngles().y, 90, 1e-3);
    // The three repeated Mites, and Plain, which gets the tag through `from`.
    EXPECT_EQ(FindGameObjectsWithTag(StringToTag("Mite")).size(), 4u);
    EXPECT_EQ(GameObject::Find("Mite02")->GetGameObject()->GetLayer(), 14);
    const PhysicsManager& physics = GetPhysicsManager();
    // A listed contact holds in both directions, and Default does not collide with itself because
    // that pair is not listed.
    EXPECT_TRUE(physics.GetLayersCollide(14, 0) && physics.GetLayersCollide(0, 14) && !physics.GetLayersCollide(0, 0));
    const RenderSettings::Settings& fog = GetRenderSettings().GetSettings();
    EXPECT_TRUE(fog.fog && fog.linearFogEnd == 70);
    EXPECT_EQ(log.Text(), "");
}

// Yard's Cart is already called Wreck when Main's objects are applied, so Main's `Cart` has to be
// a new object. If it still matched the renamed one, no Cart would be left to find.
TEST_F(LevelSources, WhoeverIsRenamedLeavesHisNameToAnother) {
    content.Write("levels/Yard.yaml", "objects: {Cart: {name: Wreck}}");
    Play("include: levels/Yard.yaml\nobjects: {Cart: {at: [5, 0, 0]}, Wreck: {at: [9, 0, 0]}}");
    ASSERT_TRUE(GameObject::Find("Cart") && GameObject::Find("Wreck"));
    EXPECT_EQ(GameObject::Find("Cart")->GetPosition().x, 5);
    EXPECT_EQ(GameObject::Find("Wreck")->GetPosition().x, 9);
}

TEST_F(LevelSources, ALevelThatLeavesTheProjectLeavesTheDataFolder) {
    // Each level numbers its views anew.
    const char* level = "objects: {Thing: {NetworkView: {viewID: {id: 1, type: 1}}}}";
    for (const char* file : {"levels/Main.yaml", "levels/Second.yaml"}) content.Write(file, level);
    content.Write("project.yaml", "levels: [levels/Main.yaml, levels/Second.yaml]");
    const auto built = [&](const char* file) { return IsFileCreated(bundle / kDataFolderName + "/" + file); };
    Build(bundle);
    // The first level becomes `mainData` and the second `level0`, with `sharedassets1.assets`
    // beside it. These two must vanish once the second level is gone.
    EXPECT_TRUE(built("level0") && built("sharedassets1.assets"));

    // A game that runs meanwhile goes on with the files that it has open.
    const std::string assembly = bundle / "Data/Managed/BuilderTestScripts.dll";
    const TemporaryFolder running;
    // The hard link keeps the first assembly reachable under another name. Had the next build
    // written into the existing file, both names would still lead to the same one; it must put a
    // new file in its place.
    std::filesystem::create_hard_link(assembly, running / "mapped");
    SetProject("");
    Build(bundle);
    EXPECT_FALSE(std::filesystem::equivalent(assembly, running / "mapped"));
    EXPECT_FALSE(built("level0") || built("sharedassets1.assets"));
    EXPECT_TRUE(built("mainData") && built("sharedassets0.assets"));
}

// `rose` is both a palette colour and a constant, and the constant wins, so the tint starts with 1
// 0. `Gun` is both an object and an asset, and the class of the field `manual` decides for the
// asset.
TEST_F(LevelSources, ScriptsReceiveEveryKindOfFieldAndKeepTheirDefaults) {
    SetProject("constants: {rose: $red}");
    content.Write("palette.yaml", "{red: '#ff0000', rose: '#ff8080'}");
    content.Write("pictures/all.svg", kPictures);
    content.Write("materials/all.yaml", "Paint: {shader: Diffuse, _MainTex: Dot, _Color: [0, 0.5, 0]}");
    content.Write("assets/all.yaml", "Gun: {class: Manual, fields: {pages: 12, cover: prefabs/Leather}}");
    content.Write("prefabs/all.yaml", "Leather: {}");
    content.Write("templates/all.yaml", "Armed: {Turret: {scores: [9]}}");
    Play(R"(
objects:
  Gun:
    from: Armed
    Turret:
      slot: 3
      label: "$$5"
      offset.y: 4
      groundSlope: [0, 45, 0]
      tint: [$rose, 0.25]
      targets: [Water, 1]
      waves: [{boss: true, wait: 2}, [false, 0.5, ~], {boss: true}]
      scores: [1, 2, 3]
      paint: Paint
      manual: Gun
)");
    // 18 is a layer mask: 16 for Water, layer 4, plus 2 for layer 1. `offset.y` leaves x and z at
    // 0. A wave may be a map or a list in field order, and the third wave, which gives no wait,
    // keeps the default of 7.
    for (const char* line : {"numbers 3 True 2.5 '$5' 18 3", "offset 0 4 0, slope 45", "tint 1 0 0.25", "wave True 2",
                             "wave False 0.5 0", "wave True 7 0", "paint Paint", "12 pages in Leather"}) {
        EXPECT_THAT(log.Text(), HasSubstr(line));
    }
}

TEST_F(LevelSources, FieldInitializersMayAskTheEngineButNotTheScene) {
    content.Write("levels/Main.yaml", "objects: {Box: {Greedy: }}");
    // The build itself runs field initializers, so the forbidden call surfaces before any player
    // starts. The message has to lead to the script's source, not just name the call.
    EXPECT_THAT([&] { Build(bundle); },
                testing::ThrowsMessage<std::exception>(
                    AllOf(HasSubstr("GameObject.CreateGameObject cannot be used in the constructor or a field "
                                    "initializer of a script"),
                          HasSubstr("Gadgets.cs:"))));

    SetProject("resources: {Art: {Material: Paint}}");
    content.Write("materials/all.yaml", "Paint: {shader: Diffuse}");
    // The build refused above must leave nothing behind that disturbs this one in the same
    // process.
    Play("objects: {Box: {Eager: }}");
    EXPECT_THAT(log.Text(), HasSubstr("born 1, True 5 False, 2, False, Paint  Paint"));
}

TEST_F(LevelSources, ARandomInitialValueThatNoLevelReplacesIsReported) {
    SetProject("resources: {Art: {Material: Paint}}");
    content.Write("materials/all.yaml", "Paint: {shader: Diffuse}");
    content.Write("levels/Main.yaml", "objects: {Box$i: {repeat: 2, Moody: {mood: $i}, Eager: }}");
    // `mood` is given for both boxes and so is not reported. `luck` is left to its initializer in
    // both, yet only one report may come, not one per box.
    EXPECT_THAT(Build(bundle), testing::ElementsAre(HasSubstr("'luck' of 'Moody'")));
}

TEST_F(LevelSources, AVillageWhereEverybodyKnowsOthersTakesLittleMoreMemoryThanOneVillager) {
    const auto growthFor = [&](const char* count) {
        // `ru_maxrss` is the highest resident size of the process so far, in kilobytes on Linux,
        // and never falls. The difference is how far this build raised that peak, or 0 if it
        // stayed below an earlier one.
        const auto getPeak = [] {
            rusage usage;
            getrusage(RUSAGE_SELF, &usage);
            return usage.ru_maxrss;
        };
        const long before = getPeak();
        content.Write("levels/Main.yaml", std::string("objects: {Villager$i: {repeat: ") + count +
                                              ", Villager: {name: Ann, self: {age: $i}}}}");
        Build(bundle);
        return getPeak() - before;
    };
    // The single villager comes first because his build sets the peak above which the twenty are
    // measured. The limit, about 50 MB beyond his growth, catches a cost that multiplies with the
    // villagers.
    const long forOne = growthFor("1");
    EXPECT_LT(growthFor("20"), forOne + 50'000) << "kilobytes";
}

TEST_F(LevelSources, AMapWhoseTilesKnowTheirNeighboursLoads) {
    // Tiles 0 to 11999 each point to the next, which makes one chain of 12000 references;
    // following it by recursion would go as many calls deep. Tile12000 is written separately, as
    // the last `$(i + 1)` needs a target.
    Play("objects: {Tile$i: {repeat: 12000, Turret: {partner: Tile$(i + 1)}}, Tile12000: {Lamp: }}");
    EXPECT_THAT(log.Text(), HasSubstr("Tile11999's partner is the Lamp of Tile12000"));
}

// A plain name is looked up outwards from the object that holds the reference, and the field's
// class decides among what it finds. In the log, True follows a shot that lies in the level and
// False one that is a prefab.
TEST_F(LevelSources, ReferencesFindTheNearestObjectOfTheRightClass) {
    SetProject("resources: {Ammo: {GameObject: Bomb}}");
    content.Write("templates/all.yaml", "Round: {at: [$i, $height, 0]}\nTwin: {Turret: {partner: .}}");
    content.Write(
        "prefabs/all.yaml",
        "Bomb: {Lamp: , children: {Fuse: , Shot0: }}\nShot$i: {repeat: [{height: 5}, {height: 6}], from: Round}\n"
        "Slime: {Turret: {shots: Slime}}\nFoe:\n  Lamp:\n  children:\n    Eye:\n"
        "    Bar: {Turret: {partner: Foe:Lamp, muzzle: Foe/Eye, shots: Foe/E*}, children: {Eye: }}");
    // Gun1 has a Lamp and a Turret: Mast's bare `Gun1` gets the Lamp, `Gun1:Turret` picks the
    // class, and `.` gives Gun0's turret itself. The leading slash of `/Gun0/Muzzle` starts at the
    // top of the level and so passes by the Gun0 in Shed. `~` clears the partner that Loner has
    // from Twin.
    Play(R"(
objects:
  Gun$i: {repeat: 2, children: {Muzzle: }, Lamp: , Turret: {muzzle: Muzzle, partner: .}}
  Muzzle:
  Shed: {children: {Gun0: {children: {Muzzle: }}}}
  Tower: {Turret: {partner: "Gun1:Turret", muzzle: /Gun0/Muzzle, shots: [Shot*, Bomb, prefabs/Shot0]}}
  Loner: {from: Twin, Turret: {partner: ~, shots: [~, Bomb]}}
  Mast: {Turret: {partner: Gun1}, children: {Basket: {Turret: {partner: ..}}}}
  Pier: {Lamp: , children: {PierEnd: {Turret: {partner: "Pier*:Lamp"}}}}
  Shot$i: {repeat: 2}
  Dud$i: {repeat: 3, from: Shot1}
  Spare: {from: Shot1, with: {height: 7}}
  Sheep: {Turret: {shots: Sheep*}}
  SheepToo:
  Cow: {children: {Head: {Turret: {shots: Cow*}}}}
  CowToo:
  Door: {Turret: {shots: Door*}, children: {DoorLeft: }}
  Foe: {from: Foe, edit: {Bar: {name: FoesBar}}}
  Boss: {from: Foe, edit: {Bar: {name: BossBar}}}
  Drop: {from: Slime}
)");
    // `from: Shot1` means the prefab, not the level's own Shot1. The prefab's i of 1 and height of
    // 6 stay, although Dud2's own i is 2, but `with` can still replace the height, as Spare shows.
    EXPECT_EQ(GameObject::Find("Dud2")->GetPosition(), Vector3f(1, 6, 0));
    EXPECT_EQ(GameObject::Find("Spare")->GetPosition(), Vector3f(1, 7, 0));
    // Foe and Boss come from one prefab whose references begin with `Foe`. These must follow each
    // copy, so BossBar's partner is in Boss, though nothing there bears the name Foe. `Pier*:Lamp`
    // fits two objects by name, but only Pier has a Lamp.
    for (const char* line :
         {"Gun1's muzzle is below Gun1", "Tower's muzzle is below Gun0", "Gun0's partner is the Turret of Gun0",
          "Tower's partner is the Turret of Gun1", "Mast's partner is the Lamp of Gun1",
          "Basket's partner is the Turret of Mast", "FoesBar's partner is the Lamp of Foe",
          "BossBar's partner is the Lamp of Boss", "BossBar's muzzle is below Boss", "shot Eye True",
          "shot Slime False", "PierEnd's partner is the Lamp of Pier", "shot Shot0 True", "shot Shot1 True",
          "shot Bomb False", "shot Shot0 False", "shot none"}) {
        EXPECT_THAT(log.Text(), HasSubstr(line));
    }
    // A pattern takes the matches of the nearest surroundings that have any. Sheep finds none
    // below itself, so the search moves out to where it and SheepToo stand. Door finds DoorLeft
    // below itself and stops there, hence no shot of Door.
    for (const char* name : {"Sheep", "SheepToo", "Cow", "CowToo", "DoorLeft"})
        EXPECT_THAT(log.Text(), HasSubstr("shot " + std::string(name) + " True"));
    EXPECT_THAT(log.Text(), Not(HasSubstr("shot Door True")));
    EXPECT_THAT(log.Text(), Not(HasSubstr("Loner's partner")));
    const auto bomb = ObjectCast<GameObject>(GetResourceManager().FindResourcesByPath("Ammo/Bomb").at(0).Dereference());
    EXPECT_TRUE(bomb->FindComponent<Transform>()->Find("Fuse"));
}

TEST_F(LevelSources, ACollidersShapeIsTheModelOfItsObject) {
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Lamp.yaml", "bones: {Foot: {at: [0, 0, 0]}}\nparts: [{bone: Foot, color: red, box: 2}]");
    // The clip lifts the cabin by 30, but colliders must fit the pose at rest: a box 4 high,
    // centred at 2, ends at 4.
    content.Write("models/Lift.yaml",
                  "bones: {Cabin: {at: [0, 0, 0]}}\nparts: [{bone: Cabin, color: red, box: [2, 4, 2], at: [0, 2, 0]}]\n"
                  "clips: {Rise: {length: 1, bones: {Cabin: {move: [[0, 0, 0], [0, 30, 0]]}}}}");
    // The bounds are a centre and extents, which are half the size, so the statue's box must
    // measure twice [1, 2, 1].
    content.Write("assets/all.yaml", "Own: {class: Mesh, fields: {m_LocalAABB: [[0, 1, 0], [1, 2, 1]]}}");
    content.Write("prefabs/all.yaml", "Statue: {model: Own, BoxCollider: ~}");
    SetProject("resources: {'': {GameObject: Statue}}");
    content.Write("templates/all.yaml", "Solid: {MeshCollider: ~}");
    Play(R"(
objects:
  Before: {at: [0, 0, 0], MeshCollider: ~, model: Cube}
  Template: {at: [10, 0, 0], from: Solid, model: Cube}
  Bones: {at: [20, 0, 0], model: Lamp, MeshCollider: {convex: true}}
  Other: {at: [30, 0, 0], model: Lamp, MeshCollider: {mesh: Cube}}
  Box: {at: [40, 0, 0], model: Lift, BoxCollider: ~}
  LowBox: {at: [50, 0, 0], BoxCollider: {size: [2, 1, 2]}, model: Lift}
  Ball: {at: [60, 0, 0], model: Lift, SphereCollider: {center: [0.1, 0, 0.2]}}
  Alone: {at: [70, 0, 0], BoxCollider: ~}
  Floor: {at: [80, 0, 0], scale: 20, model: Quad, BoxCollider: ~}
)");
    // The height at which each ray lands tells which shape was used. LowBox gives only a size,
    // takes its centre at 2 from the model and ends at 2.5. Ball's radius is half the model's
    // longest side, 4, and the ray passes right over its centre, so it lands at 2. Before and
    // Other show that the order of keys does not matter and that a given mesh wins over the model.
    for (const auto& [x, top] :
         {std::pair{0.0f, 0.5f}, {10, 0.5f}, {20, 1}, {30, 0.5f}, {40, 4}, {50, 2.5f}, {60, 2}, {70, 0.5f}, {80, 0}}) {
        RaycastHit hit;
        ASSERT_TRUE(GetPhysicsManager().Raycast({x + 0.1f, 5, 0.2f}, -Vector3f::kYAxis, kInfinity, hit, ~0u)) << x;
        EXPECT_NEAR(hit.point.y, top, 1e-3) << x;
    }
    const auto statue = ObjectCast<GameObject>(GetResourceManager().FindResourcesByPath("Statue").at(0).Dereference());
    EXPECT_EQ(statue->FindComponent<BoxCollider>()->GetSize(), Vector3f(2, 4, 2));
}

TEST_F(LevelSources, AProjectSetsUpItsNetwork) {
    SetProject("managers: {NetworkManager: {m_DebugLevel: 1, m_AssetToPrefab: [[[1, 2, 3, 4], Ship]]}}");
    content.Write("prefabs/all.yaml", "Ship: {NetworkView: }");
    Play("objects: {Buoy: {NetworkView: {viewID: {id: 7, type: 1}}}}");

    NetworkManager& network = GetNetworkManager();
    EXPECT_TRUE(network.IsPersistent() && GetManagerFromContext(kMasterServerInterfaceIndex)->IsPersistent());
    EXPECT_EQ(network.GetDebugLevel(), 1);
    const Transform& buoy = *GameObject::Find("Buoy");
    const NetworkView* view = network.FindView(NetworkViewID::Scene(7));
    ASSERT_TRUE(view && view == buoy.FindComponent<NetworkView>());
    // The level names nothing to observe, so the view must have received the Transform of its own
    // object.
    EXPECT_EQ(view->GetObserved().GetIfLoaded(), &buoy);

    // The words 1 to 4 are the ID that the project pairs with Ship. Only if that pair reached the
    // build can the network manager turn this order into a copy.
    BitStream order;
    for (const uint32_t word : {0, 1, 2, 3, 4}) order.WriteUInt32(word);
    order.PadToByteLength(64);
    const Object* ship = network.InstantiateFromStream(order, {});
    EXPECT_TRUE(ship && ship->GetName() == "Ship(Clone)") << log.Text();
}

TEST_F(LevelSources, FaultsNameTheirFileAndLine) {
    // Loop contains itself, which must do no harm until an object uses it: the other cases expect
    // their own faults with this file present.
    content.Write(
        "templates/all.yaml",
        "Loop: {children: {Inner: {from: Loop}}}\nWall: {model: Cube, material: $paint}\nFlock: {model: Bird}");
    content.Write("palette.yaml", "red: '#ff0000'");
    content.Write("models/Bird.yaml", "{bones: {Body: {at: [0, 0, 0]}}, parts: [{bone: Body, color: red, box: 2}]}");
    const std::pair<const char*, const char*> cases[] = {
        {"A: {Turret: {rnge: 1}}", "Main.yaml:4: there is no field 'rnge'; there are m_GameObject"},
        {"A: {Turret: {slot: 1.5}}", "Main.yaml:4: 1.5 does not fit"},
        {"A: {Turret: {slot: 5000000000}}", "Main.yaml:4: 5000000000 does not fit"},
        {"A: {Turret: {range: far}}", "Main.yaml:4: expected a number"},
        {"A: {Turret: {tint: '#12'}}", "Main.yaml:4: expected a colour"},
        {"A: {Turret: {tint: [255, 200, 0]}}", "Main.yaml:4: the numbers of a colour go from 0 to 1"},
        {"A: {Turret: {paint: Gold}}", "Main.yaml:4: there is no Material named 'Gold'"},
        {"A: {Turret: {muzzle: Nobody}}", "Main.yaml:4: there is no Transform named 'Nobody'"},
        {"A: {Turret: {muzzle: Twin}}", "Main.yaml:4: several objects are named 'Twin'"},
        {"A: {Turret: {muzzle: Twin*}}", "Main.yaml:4: 'Twin*' names several objects"},
        {"A: {Turret: {muzzle: 'Who?'}, children: {B: {children: {'Who?': }}, C: {children: {'Who?': }}}}",
         "Main.yaml:4: several objects are named 'Who?'"},
        {"A: {Turret: {partner: Left}}", "Main.yaml:4: 'Left' has no Gadget"},
        {"A: {Turret: {partner: T*}}", "Main.yaml:4: there is no Gadget named 'T*'"},
        {"A: {Guard: }", "Main.yaml:4: all 'Guard' share what 'spears' holds at first"},
        {"Lamp:", "Main.yaml:4: 'Lamp' is a component: indent it below its object"},
        {"A: {Lamp: {name: Bob}}", "Main.yaml:4: 'Lamp' has no field 'name' of its own"},
        {"A: {Gadget: }", "Main.yaml:4: 'Gadget' is no key, component or script"},
        {"A: {Manual: }", "Main.yaml:4: 'Manual' is a ScriptableObject, which is no component"},
        {"A: {LineRenderer: }", "Main.yaml:4: 'LineRenderer' is a component, so rename the script of that name"},
        {"A: {Beacon: , BoxCollider: }", "Main.yaml:4: 'Beacon' requires the component 'Lamp' beside it"},
        {"A: {Beacon: , Lamp: }", "Main.yaml:4: 'Beacon' requires the component 'Collider' beside it"},
        {"A: {HingeJoint: , BoxCollider: }", "Main.yaml:4: 'HingeJoint' requires the component 'Rigidbody' beside it"},
        {"A: {Rigidbody: , HingeJoint: {limits: {max: -90}}}", "Main.yaml:4: the 'max' of the limits lies below"},
        {"A: {Beacon: , BoxCollider: , Lamp: {slot: 1.5}}", "Main.yaml:4: 1.5 does not fit"},
        {"A: {tag: Ghost}", "Main.yaml:4: the tag 'Ghost' is not declared"},
        {"A: {layer: 32}", "Main.yaml:4: the layer '32' is not declared"},
        {"A:\n    Turret:\n      tint: #ff0000", "Main.yaml:6: expected a colour such as \"#ffc247\""},
        {"A: {at: [1, 2]}", "Main.yaml:4: expected a value for each of x, y, z"},
        {"A: {BoxCollider: {size: 2}}", "Main.yaml:4: expected a value for each of x, y, z"},
        {"A: {ConstantForce: {force: -9.81}}", "Main.yaml:4: expected a value for each of x, y, z"},
        {"A: {with: {hight: 1}, at: $height}", "Main.yaml:4: nothing uses the variable 'hight'"},
        {"A: {at: $nowhere}", "Main.yaml:4: there is no variable 'nowhere'"},
        {"A: {name: 5 $}", "Main.yaml:4: '$' begins a variable; '$$' is a dollar sign"},
        {"A:\n  B$j: {repet: 2}", "Main.yaml:5: there is no variable 'j'"},
        {"A: {scale: $(1 / 0)}", "Main.yaml:4: cannot work out '1 / 0'"},
        {"A$i: {repeat: 2000000000}", "Main.yaml:4: 2000000000 copies are too many"},
        {"A: {repeat: 2}", "Main.yaml:4: all copies are named 'A'"},
        {"A: {edit: {Bone: }}", "there is no object named 'Bone' yet"},
        {"A$i: {repeat: 2, NetworkView: {viewID: {id: 3, type: 1}}}", "Main.yaml:4: 'A1' has the view ID 3 of 'A0'"},
        {"A: {NetworkView: {viewID: {id: 3}}}", "Main.yaml:4: the view ID of 'A' needs 'type: 1'"},
        {"A: {material: Default-Diffuse}", "Main.yaml:4: 'A' has no renderer"},
        {"A: {BoxCollider: {isTrigger: 2}}", "Main.yaml:4: 2 does not fit"},
        {"A: {BoxCollider: {isTrigger: maybe}}", "Main.yaml:4: expected true or false, not 'maybe'"},
        {"A: {Turret: {enabled: maybe}}", "Main.yaml:4: expected true, false or a number, not 'maybe'"},
        {"A: {at: 1, at: 2}", "Main.yaml:4: 'at' is given twice"},
        {"A:\n    Turet:\n\n    at: 1", "Main.yaml:5: 'Turet' is no key"},
        {"A:\ninclude: Nowhere.yaml", "Main.yaml:5: there is no file 'Nowhere.yaml'"},
        {"A:\n---\nobjects: {B: }", "Main.yaml:6: what follows a line '---' would be left out"},
        {"A: &a {children: {B: *a}}", "Main.yaml:4: an alias makes this contain itself"},
        {"A: {from: Wall, with: {paint: Default-Diffuse}, model: Bird}", "Main.yaml:4: 'A' has a model already"},
        {"A: {from: Flock, model: Cube}", "Main.yaml:4: 'A' has a model with bones already"},
        {"A: {AudioSource: Theme}", "Main.yaml:4: expected a map of fields"},
        {"A: {from: Wal}", "Main.yaml:4: there is no template or prefab named 'Wal'"},
        {"A: {from: Loop}", "all.yaml:1: 'Loop' contains itself"},
        {"A:\n    from: Wall\n    with: {paint: Gilt}", "Main.yaml:6)"},  // Where the template got it.
    };
    for (const auto& [object, message] : cases) {
        content.Write(
            "levels/Main.yaml",
            std::string("objects:\n  Left: {children: {Twin: }}\n  Right: {children: {Twin: }}\n  ") + object);
        EXPECT_THAT([&] { Build(bundle); }, testing::ThrowsMessage<SourceError>(HasSubstr(message)));
    }
    // The level of the last case is still faulty too, but the prefabs' fault must be the one
    // reported.
    content.Write("prefabs/all.yaml", "Shot: {at: 0}\nLamp:");
    EXPECT_THAT([&] { Build(bundle); }, testing::ThrowsMessage<SourceError>(HasSubstr("all.yaml:2: 'Lamp' is a")));
    // Every build in this test failed, and a failed build must not leave a folder that could pass
    // for a game.
    EXPECT_FALSE(IsDirectoryCreated(bundle / kDataFolderName));
}

// Claims the class ID of Shader, the 48 of the message below, so that two classes contend for it.
class Impostor : public NamedObject {
    VEXIL_CLASS_WITH_ID(Impostor, NamedObject, ClassID::kShader, false)
};

TEST_F(LevelSources, AreNotBlamedForAFaultInTheEnginesClasses) {
    // This test writes no level, so the clash has to be reported before the build misses that
    // file.
    UseClass<Impostor>();
    EXPECT_THAT([&] { Build(bundle); },
                ThrowsMessage<std::runtime_error>(HasSubstr("ClassID: 48 is already registered")));
}

TEST_F(LevelSources, TheSameSourcesGiveTheSameBytesAndUnusedAssetsAreLeftOut) {
    SetProject("resources: {'': {Texture2D: Dot}}");
    content.Write("pictures/all.svg", kPictures);
    content.Write("levels/Main.yaml", "objects: {Gun$i: {repeat: 5, Turret: {shots: Gun*}}}");
    // With a second target folder, a path that slipped into the output would make the bytes
    // differ, as would a time or a random number.
    const TemporaryFolder second;
    Build(bundle);
    Build(second);

    for (const std::string file : {"mainData", "sharedassets0.assets", "resources.assets", "vexil default resources",
                                   "Managed/BuilderTestScripts.dll", "Managed/BuilderTestScripts.dll.mdb"}) {
        std::string firstBytes, secondBytes;
        ASSERT_TRUE(ReadStringFromFile(firstBytes, bundle / ("Data/" + file))) << file;
        ASSERT_TRUE(ReadStringFromFile(secondBytes, second / ("Data/" + file)));
        EXPECT_TRUE(firstBytes == secondBytes) << file;
        EXPECT_EQ(firstBytes.find("Unused"), std::string::npos);
    }
}

}  // namespace
}  // namespace vexil
