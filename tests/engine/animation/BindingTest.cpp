/*
 * Tests how an Animation ties the curves of a clip to transforms, component fields, script fields
 * and material properties, and what happens when those targets change or vanish. The tests on the
 * Binding fixture fill the curve lists of the clip first, then play it and step the time by hand.
 * The ramps climb from 0 to 1 in one second, so a driven value equals the time played. The
 * AnimatedRenderer tests run whole engine frames instead, and look at pixels and state times.
 */
#include "engine/graphics/GraphicsClasses.h"
#include "engine/graphics/material/Material.h"
#include "engine/render/RenderClasses.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "tests/engine/animation/AnimationFixture.h"
#include "tests/support/Probe.h"
#include "tests/support/RenderFixture.h"
#include "tests/support/ScriptTestEngine.h"
#include "tests/support/TestScenery.h"

namespace vexil {
namespace {

// The value equals the time in seconds. `script` tells which script class is meant when `classID`
// is kMonoBehaviour; for other classes it stays null.
FloatCurve MakeRamp(std::string path, ClassID classID, std::string attribute, Object* script = nullptr) {
    return {std::move(path), std::move(attribute), classID, script, MakeLine<AnimationCurve>(0.0f, 1.0f)};
}

struct Binding : AnimationFixture<ScriptTestEngine> {
    Binding()
        : AnimationFixture([] { UseAnimationClasses(), UseGraphicsClasses(), UseRenderClasses(), UseClass<Probe>(); }) {
    }

    // Made after the base class has built the engine, as a clip needs its class registered first.
    // It slides the root, which gives the tests a curve that works beside those they add.
    AnimationClip& clip = MakeSlide("Slide", 0, 1);
};

TEST_F(Binding, OneClipDrivesTransformsFieldsAndScriptsAndOutlivesThem) {
    Light& light = engine.Spawn<Light>("Lamp", &transform);
    Transform& lamp = *light.FindComponent<Transform>();
    MonoBehaviour& script = engine.AddScript("Puppet", light.GetGameObject());
    clip.m_ScaleCurves = {{"Lamp", MakeLine<AnimationCurveVec3>(Vector3f::kOne, Vector3f{5, 1, 1})}};
    clip.m_FloatCurves = {
        MakeRamp("Lamp", ClassID::kLight, "m_Intensity"),
        MakeRamp("Lamp", ClassID::kLight, "m_DrawHalo"),
        MakeRamp("Lamp", ClassID::kTransform, "m_LocalPosition.y"),
        MakeRamp("Lamp", ClassID::kMonoBehaviour, "glow", script.GetScript()),
        MakeRamp("Lamp", ClassID::kMonoBehaviour, "aim.z", script.GetScript()),
        MakeRamp("Lamp", ClassID::kMonoBehaviour, "isLit", script.GetScript()),
    };
    PlayOnly(clip);
    Step(0.25);
    EXPECT_EQ(light.GetSettings().intensity, 0.25f);
    // A bool takes any value but 0 as true, so 0.25 is enough to switch it on.
    EXPECT_TRUE(light.GetSettings().drawHalo);
    EXPECT_EQ(lamp.GetScaleKind(), kScaleNonUniform);
    // The scale in x is 1 + 4 * 0.25 = 2, and the parent has slid by 0.25, so x = 1 * 2 + 0.25.
    // The y comes from the curve on m_LocalPosition.y.
    EXPECT_EQ(lamp.GetLocalToWorldMatrixCopy().MultiplyPoint3({1, 0, 0}), (Vector3f{2.25f, 0.25f, 0}));
    EXPECT_EQ(CallScript(script, "Describe"), "0.25 0.25 True 0");

    // The curves must still reach the script's fields after the garbage collector has run between
    // two steps.
    CollectManagedGarbage();
    // This removes the light alone. Its game object stays, so the curves on the script beside it
    // go on.
    DestroyObjectWithChecks(&light);
    Step(0.25);
    EXPECT_EQ(CallScript(script, "Describe"), "0.5 0.5 True 0");

    // Now the whole path "Lamp" is gone, and only the slide of the root is left to play.
    DestroyObjectWithChecks(lamp.GetGameObject());
    Step(0.25);
    EXPECT_EQ(GetX(), 0.75f);
}

TEST_F(Binding, AModelThatAClipStretchesIsSeenStretched) {
    Mesh& mesh = CreateQuadMesh();
    MeshRenderer& jelly = *AddComponent<MeshRenderer>(*animation.GetGameObject());
    jelly.SetSharedMesh(&mesh);
    // Without a stretch the renderer draws the shared mesh itself. The uneven scale set by the
    // clip must make it switch to another mesh, although nobody but the animation touched the
    // transform.
    EXPECT_EQ(jelly.GetMeshUsedForRendering(), &mesh);

    clip.m_ScaleCurves = {{"", MakeLine<AnimationCurveVec3>(Vector3f::kOne, Vector3f{5, 1, 1})}};
    PlayOnly(clip);
    Step(0.25);
    EXPECT_NE(jelly.GetMeshUsedForRendering(), &mesh);
}

TEST_F(Binding, ManyScriptsOfOneClassAreDescribedOnce) {
    // Two scripts of one class and, below, one of another class each have a field "glow". What is
    // learnt about a field may be shared within a class, but must not be reused for another class
    // by name alone.
    for (const char* name : {"Left", "Right"}) {
        const MonoBehaviour& script = engine.AddScript("Marionette", &engine.CreateGameObject(name, &transform));
        clip.m_FloatCurves.push_back(MakeRamp(name, ClassID::kMonoBehaviour, "glow", script.GetScript()));
    }
    const MonoBehaviour& other = engine.AddScript("Puppet", &engine.CreateGameObject("Other", &transform));
    clip.m_FloatCurves.push_back(MakeRamp("Other", ClassID::kMonoBehaviour, "glow", other.GetScript()));
    PlayOnly(clip);
    Step(0.25);
    for (const char* name : {"Left", "Right"}) {
        auto& script = *transform.Find(name)->FindComponent<MonoBehaviour>();
        EXPECT_EQ(CallScript(script, "Describe"), "0.25 1") << name;
    }
    EXPECT_EQ(CallScript(*transform.Find("Other")->FindComponent<MonoBehaviour>(), "Describe"), "0.25 0 False 0")
        << "a field of that name lies elsewhere in another class";
}

TEST_F(Binding, CurvesThatFitNothingAreLeftOutInSilence) {
    MonoBehaviour& script = engine.AddScript("Puppet", animation.GetGameObject());
    // In turn: a child that does not exist, a component the object lacks, a whole vector instead
    // of one axis, an unknown field, a script attribute that does not bind, and a script class the
    // object does not have. The last one fits, but loses its only keys below.
    clip.m_FloatCurves = {
        MakeRamp("Nobody", ClassID::kTransform, "m_LocalPosition.y"),
        MakeRamp("", ClassID::kLight, "m_Intensity"),
        MakeRamp("", ClassID::kTransform, "m_LocalPosition"),
        MakeRamp("", ClassID::kTransform, "m_Nothing"),
        MakeRamp("", ClassID::kMonoBehaviour, "count", script.GetScript()),
        MakeRamp("", ClassID::kMonoBehaviour, "glow", &GetTestScript("AnimationTests")),
        MakeRamp("", ClassID::kMonoBehaviour, "aim.z", script.GetScript()),
    };
    clip.m_FloatCurves.back().curve.RemoveKeys(0, 1);
    PlayOnly(clip);
    Step(0.5);
    // The slide of the root still works, so one misfit does not stop the other curves of the clip.
    EXPECT_EQ(transform.GetLocalPosition(), (Vector3f{0.5f, 0, 0}));
    EXPECT_EQ(CallScript(script, "Describe"), "0 0 False 0");
    EXPECT_EQ(engine.log.Text(), "");
}

TEST_F(Binding, AClipLetsGoOfWhatIsTakenOffItsPathUntilItIsBack) {
    Transform& arm = engine.Spawn<Transform>("Arm", &transform);
    Transform& hand = engine.Spawn<Transform>("Hand", &arm);
    Transform& sword = engine.Spawn<Transform>("Sword", &hand);
    const auto lift = MakeLine<AnimationCurveVec3>(Vector3f{}, Vector3f::kYAxis);
    // The hand is on the way to the sword but has no curve itself. The slide of the root is
    // replaced, so the root stands still in this test.
    clip.m_PositionCurves = {{"Arm", lift}, {"Arm/Hand/Sword", lift}};
    AnimationState& state = PlayOnly(clip);
    Step(0.25);
    // The arm and the sword are each lifted by 0.25, and the lifts add up along the hierarchy.
    EXPECT_EQ(sword.GetLocalToWorldMatrixCopy().GetPosition(), (Vector3f{0, 0.5f, 0}));

    AddComponent<Probe>(*arm.GetGameObject());
    Transform& ground = engine.Spawn<Transform>("Ground");
    // Each of the three is hung in turn under the ground, the root and nothing. The arm already
    // hangs under the root, so that pair is skipped and eight moves remain.
    for (Transform* moved : {&sword, &hand, &arm}) {
        for (Transform* place : {&ground, &transform, static_cast<Transform*>(nullptr)}) {
            Transform* home = moved->GetParent();
            if (place == home) continue;
            moved->SetParent(place);
            // Read after the move, as this is where the next step must leave the sword.
            const Vector3f dropped = sword.GetPosition();
            Probe::TakeJournal();
            Step(0.25);
            // The journal stays empty only if the arm itself was taken away. If the hand or the
            // sword was moved, the arm is still on its path and keeps being driven.
            EXPECT_EQ(Probe::TakeJournal().empty(), moved == &arm) << "its rigid body is left in peace";
            EXPECT_EQ(sword.GetPosition(), dropped) << moved->GetName();
            // The matrix is checked beside the position, as the two could disagree if one of them
            // were stale.
            EXPECT_EQ(sword.GetLocalToWorldMatrixCopy().GetPosition(), dropped) << moved->GetName();

            moved->SetParent(home);
            // Starting again from 0 makes the expected height 0.25 after each return, however many
            // rounds came before.
            state.SetTime(0);
            Step(0.25);
            EXPECT_EQ(sword.GetLocalPosition(), (Vector3f{0, 0.25f, 0})) << moved->GetName();
        }
    }

    // The way to the sword may end while the sword itself goes on. The clip then finds what has come in its place.
    sword.SetParent(nullptr);
    DestroyObjectWithChecks(hand.GetGameObject());
    Transform& newSword = engine.Spawn<Transform>("Sword", &engine.Spawn<Transform>("Hand", &arm));
    // The loop left the state at 0.25, so this step brings it to 0.5 for both the arm and the new
    // sword.
    Step(0.25);
    EXPECT_EQ(arm.GetLocalPosition(), (Vector3f{0, 0.5f, 0}));
    EXPECT_EQ(newSword.GetLocalPosition(), (Vector3f{0, 0.5f, 0}));
}

TEST_F(Binding, AClipMovesWhatStandsBesideItsObject) {
    Transform& yard = engine.Spawn<Transform>("Yard");
    Transform& gate = engine.Spawn<Transform>("Gate", &yard);
    transform.SetParent(&yard);
    clip.m_PositionCurves = {{"../Gate", MakeLine<AnimationCurveVec3>(Vector3f{}, Vector3f::kYAxis)}};
    // Reading the matrix beforehand lets a stale copy show up below, should the move through ".."
    // fail to refresh it.
    gate.GetLocalToWorldMatrixCopy();
    PlayOnly(clip);
    Step(0.25);
    EXPECT_EQ(gate.GetLocalToWorldMatrixCopy().GetPosition(), (Vector3f{0, 0.25f, 0}));
}

TEST_F(Binding, AScriptThatACurveSwitchesOffMayDestroyEverything) {
    MonoBehaviour& script = engine.AddScript("Fragile", &engine.CreateGameObject("Part", &transform));
    // The curve on the root comes after the one that switches the script off, so a target of the
    // same clip vanishes while there is still work for it.
    clip.m_FloatCurves = {MakeRamp("Part", ClassID::kMonoBehaviour, "m_Enabled", script.GetScript()),
                          MakeRamp("", ClassID::kTransform, "m_LocalPosition.y")};
    // `animation` is a plain reference and must not be used once the object is gone. The PPtr can
    // still be asked, and answers null.
    const PPtr<Animation> reference = &animation;
    PlayOnly(clip);
    // At time 0 the ramp is 0, which switches the script off in this very step.
    Step(0);
    EXPECT_EQ(reference.GetIfLoaded(), nullptr);
}

TEST(MaterialBinding, ReadsSlotsAndSuffixes) {
    using enum MaterialBinding::Kind;
    using Placement = ShaderLang::TexturePlacement;
    // An attribute is an optional slot in brackets, a property name and a suffix. The slot is 0 if
    // left out. Letters of colours and of vectors share their numbers, so ".y" is component 1 just
    // as ".g" would be. A negative slot is read as it stands; whether it exists is for the
    // renderer to tell.
    const std::tuple<const char*, int, MaterialBinding::Kind, int> cases[] = {
        {"_P", 0, kFloat, 0},
        {"[12]._P.a", 12, kColorComponent, 3},
        {"_P.r", 0, kColorComponent, 0},
        {"_P.y", 0, kColorComponent, 1},
        {"_P.rotation", 0, kTexturePlacement, Placement::kRotation},
        {"_P.offset.y", 0, kTexturePlacement, Placement::kOffsetY},
        {"[-1]._P.scale.x", -1, kTexturePlacement, Placement::kScaleX},
        {"_P.scale.y", 0, kTexturePlacement, Placement::kScaleY},
    };
    for (const auto& [attribute, slot, kind, component] : cases) {
        const MaterialBinding binding = MaterialBinding::Parse(attribute).value();
        EXPECT_EQ(std::tuple(binding.slot, binding.kind, binding.component), std::tuple(slot, kind, component));
        EXPECT_EQ(binding.property, FastPropertyName("_P")) << attribute;
    }
    // In turn: no dot after the slot, an unknown letter, an empty suffix, and a property name that
    // is refused although its suffix is fine.
    for (const char* attribute : {"[1]_P", "_P.q", "_P.", "_World2Shadow.x"}) {
        EXPECT_FALSE(MaterialBinding::Parse(attribute)) << attribute;
    }
}

/// An animation above a red square in front of a camera.
struct AnimatedRenderer : RenderFixture {
    // The members below are made before this body runs. The square needs its name and its place
    // under the animation, as the curves look for it at the path "Square".
    AnimatedRenderer() : RenderFixture(64, 64, UseAnimationClasses) {
        StepAnimationsIn(engine);
        square.SetName("Square");
        square.FindComponent<Transform>()->SetParent(animation.FindComponent<Transform>());
        animation.SetClips({&clip});
    }

    Material& red = CreateMaterial("Color [_Color]", R"(_Color ("", Color) = (1, 0, 0, 1))");
    MeshRenderer& square = AddQuad(red, {0, 0, 5});
    Camera& camera = AddCamera(engine, Orthographic());
    Animation& animation = engine.Spawn<Animation>("Puppet");
    AnimationClip& clip = MakeSlide("Slide", 0, 0.1f);
};

TEST_F(AnimatedRenderer, ShowsAnAnimatedColourWithoutChangingTheSharedMaterial) {
    // Both slots hold the same material, so the animated values must be kept per slot and not in
    // the material.
    square.SetMaterialCount(2);
    square.SetMaterial(&red, 1);
    // With two materials, slots 2 and -1 do not exist, and their curves must do nothing.
    clip.m_FloatCurves = {MakeRamp("Square", ClassID::kMaterial, "_Color.g"),
                          MakeRamp("Square", ClassID::kMaterial, "[1]._Color.b"),
                          MakeRamp("Square", ClassID::kMaterial, "[2]._Color.b"),
                          MakeRamp("Square", ClassID::kMaterial, "[-1]._Color.b")};
    animation.Play("Slide");
    // The first frame stands at time 0 and each later one adds 0.02 s, so 26 frames end at 0.5.
    // The single frame further down gives 0.52.
    engine.RunFrames(26);
    EXPECT_THAT(CentrePixel(), IsColor(ColorRGBAf{1, 0, 0.5f, 1})) << "the second material, over the first";
    square.SetMaterialCount(1);
    engine.RunFrames();
    EXPECT_THAT(CentrePixel(), IsColor(ColorRGBAf{1, 0.52f, 0, 1}));
    EXPECT_EQ(red.GetColor(FastPropertyName("_Color")).g, 0);
}

TEST_F(AnimatedRenderer, RestsOutOfSightAndCatchesUpWhenSeen) {
    MeshRenderer& hat = AddQuad(red, {0, 0, 5});
    hat.FindComponent<Transform>()->SetParent(animation.FindComponent<Transform>());
    animation.SetAnimateOnlyIfVisible(true);
    animation.Play("Slide");
    const AnimationState& state = *animation.FindStateByName("Slide");
    engine.RunFrames(3);
    // Hiding one of two renderers must not stop the animation: five steps of 0.02 still give 0.1.
    hat.SetEnabled(false);
    engine.RunFrames(3);
    EXPECT_NEAR(state.GetTime(), 0.1, 1e-4) << "the other part is still in sight";

    camera.FindComponent<Transform>()->SetPosition({100, 0, 0});
    engine.RunFrames(19);
    // It may run on for a few frames until it is found to be out of sight, but not for all 19,
    // which would give 0.48.
    EXPECT_LT(state.GetTime(), 0.17);
    camera.FindComponent<Transform>()->SetPosition({});
    engine.RunFrames(1);
    // One visible frame brings the state to 25 * 0.02, as if it had never rested.
    EXPECT_NEAR(state.GetTime(), 0.5, 1e-4);
}

TEST_F(AnimatedRenderer, ServesOnlyOneCullingAnimation) {
    camera.SetEnabled(false);
    // The square now belongs to two animations, its own and the one above it, and both want to be
    // culled by its visibility.
    Animation& second = *AddComponent<Animation>(*square.GetGameObject());
    second.SetClips({&clip});
    for (Animation* each : {&animation, &second}) {
        each->SetAnimateOnlyIfVisible(true);
        each->Play("Slide");
    }
    engine.RunFrames(6);
    EXPECT_EQ(engine.log.Count("animation culling for animation component in Square will be turned off"), 1);
    // With the camera off nothing is seen, so the upper animation rests at 0. The one in the
    // square has lost its culling and plays on.
    EXPECT_EQ(animation.FindStateByName("Slide")->GetTime(), 0);
    EXPECT_NEAR(second.FindStateByName("Slide")->GetTime(), 0.1, 1e-4);
}

}  // namespace
}  // namespace vexil
