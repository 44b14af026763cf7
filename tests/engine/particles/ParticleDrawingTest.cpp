#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/ParticleClasses.h"
#include "engine/particles/ParticleRenderer.h"
#include "tests/base/MathMatchers.h"
#include "tests/support/RenderFixture.h"

namespace vexil {
namespace {

using enum ParticleRenderMode;

std::array<ParticleVertex, 4> BuildQuad(const Particle& particle, const ParticleLook& look) {
    const ParticleView view = {
        .toCamera = Matrix4x4f().SetScale({1, 1, -1}), .cameraVelocity = {0, 3, 0}, .widthAtEye = 100};
    std::array<ParticleVertex, 4> vertices;
    BuildParticleQuads({&particle, 1}, look, view, vertices.data());
    return vertices;
}

TEST(ParticleQuads, EachModeHasItsShape) {
    struct Case {
        ParticleLook look;
        float rotation;
        std::array<Vector3f, 4> corners;
    };
    const Case cases[] = {
        {{kBillboard}, 0, {{{-1, 1, -10}, {1, 1, -10}, {1, -1, -10}, {-1, -1, -10}}}},
        {{kBillboard}, kPi / 2, {{{1, 1, -10}, {1, -1, -10}, {-1, -1, -10}, {-1, 1, -10}}}},
        {{kHorizontal}, 0, {{{-1, 0, -11}, {1, 0, -11}, {1, 0, -9}, {-1, 0, -9}}}},
        {{kVertical}, 0, {{{-1, 1, -10}, {1, 1, -10}, {1, -1, -10}, {-1, -1, -10}}}},
        {{kVertical}, kPi / 2, {{{1, 1, -10}, {1, -1, -10}, {-1, -1, -10}, {-1, 1, -10}}}},
        {{kStretchForward, 2, 1, 1}, 1, {{{0, 1, -10}, {9, 1, -10}, {9, -1, -10}, {0, -1, -10}}}},
        {{kStretchBackward, 2, 0, 1}, 1, {{{0, -1, -10}, {-4, -1, -10}, {-4, 1, -10}, {0, 1, -10}}}},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        const auto quad = BuildQuad({{0, 0, 10}, {5, 3, 0}, 2, cases[i].rotation}, cases[i].look);
        for (int corner = 0; corner < 4; ++corner) {
            EXPECT_TRUE(IsNear(quad[corner].position, cases[i].corners[corner])) << "case " << i;
        }
    }
    for (const ParticleRenderMode mode : {kStretchForward, kStretchBackward}) {
        EXPECT_TRUE(IsFinite(BuildQuad({{0, 0, 10}, {}, 2}, {mode})[0].position));
        const auto quad = BuildQuad({{0, 40, 10}, {1, 0, 80}, 2}, {mode});
        EXPECT_NEAR(std::abs(quad[0].position.y - quad[3].position.y), 2, 1e-5f) << "a streak away from the camera";
    }
}

TEST(ParticleQuads, TilesArePlayedOverTheLifetime) {
    struct Case {
        float cycles, startEnergy, energy;
        int frame;
    };
    // A particle starts with a thousandth of a second to spare.
    const Case cases[] = {{2, 16, 16.001f, 0}, {2, 16, 10.5f, 5},    {2, 16, 7.5f, 0},
                          {2, 16, 0.01f, 7},   {1, 0.2f, 0.201f, 0}, {1, 0.2f, 1e-9f, 7},
                          {1.3f, 1, 1, 0},     {1.3f, 1, 0.01f, 2},  {0, 1, 1, 0}};
    for (const auto& [cycles, startEnergy, energy, frame] : cases) {
        const ParticleLook look = {.uvAnimation = {4, 2, cycles}};
        const auto quad =
            BuildQuad({.position = {}, .velocity = {}, .energy = energy, .startEnergy = startEnergy}, look);
        const Rectf tile = look.uvAnimation.GetFrameRect(frame);
        EXPECT_EQ(quad[3].uv, (Vector2f{tile.x, tile.y})) << energy << " of " << startEnergy;
        EXPECT_EQ(quad[1].uv, (Vector2f{tile.GetXMax(), tile.GetYMax()})) << energy << " of " << startEnergy;
    }
    EXPECT_EQ((UVAnimation{4, 2}.GetFrameRect(5)), (Rectf{0.25f, 0, 0.25f, 0.5f}));
}

class ParticleDrawing : public RenderFixture {
protected:
    ParticleDrawing() : RenderFixture(64, 64, UseParticleClasses) {
        engine.steps.afterUpdate = ParticleEmitter::UpdateAllEmitters;
        emitter.SetEmit(false);
        renderer.SetMaterial(&Material::CreateMaterial(LoadBuiltinShader("Particle Alpha Blend.shader")), 0);
    }

    static ScriptParticle MakeParticle(const Vector3f& position, float size, ColorRGBA32 color) {
        return {position, {}, size, 0, 0, 1, 1, ColorRGBAf::FromColorRGBA32(color)};
    }

    Camera& camera = AddCamera(engine, {.backgroundColor = ColorRGBAf::kBlack});
    ParticleEmitter& emitter = engine.Spawn<EllipsoidParticleEmitter>();
    ParticleRenderer& renderer = *AddComponent<ParticleRenderer>(*emitter.GetGameObject());
};

TEST_F(ParticleDrawing, NoParticleCoversMoreThanItsShareOfTheViewport) {
    emitter.WriteParticles(std::array{MakeParticle({0, 0, 3}, 50, kRed)});
    for (const Camera::Settings& settings : {camera.GetSettings(), Orthographic()}) {
        camera.SetSettings(settings);
        engine.RunFrames();
        EXPECT_EQ(std::ranges::count(ReadTarget(), kRed), 16 * 16);
    }
}

TEST_F(ParticleDrawing, AParticleThatIsPartlyOrWhollyBehindTheEyeGetsNoBroader) {
    struct Case {
        ParticleLook look;
        float distance, speed, size;
        int least, most;  // Pixels.
    };
    for (const Case& c : {Case{{kStretchBackward, 0, 0.1f}, 2, 80, 0.1f, 60, 400},  // A tracer from the viewer's gun.
                          Case{{kStretchForward, 0, 0.1f}, 2, -80, 0.1f, 60, 400},
                          Case{{.mode = kHorizontal}, 1, 0, 4, 300, 700},  // A ring on the water round the viewer.
                          Case{{.mode = kHorizontal, .maxParticleSize = 2}, -10, 0, 0.1f, 0, 0}}) {
        renderer.GetLook() = c.look;
        ScriptParticle particle = MakeParticle({0.2f, -0.1f, c.distance}, c.size, kRed);
        particle.velocity = {0, 0, c.speed};
        emitter.WriteParticles(std::array{particle});
        engine.RunFrames();
        EXPECT_THAT(std::ranges::count(ReadTarget(), kRed), testing::AllOf(testing::Ge(c.least), testing::Le(c.most)));
    }
}

TEST_F(ParticleDrawing, ParticlesAreInPlaceBeforeTheirEmittersFirstFrame) {
    emitter.FindComponent<Transform>()->SetPosition({3, 0, 0});
    emitter.WriteParticles(std::array{MakeParticle({0, 0, 5}, 1, kRed)});
    RenderFrame();
    EXPECT_EQ(CentrePixel(), kRed);
}

TEST_F(ParticleDrawing, SortingPutsTheNearestOnTop) {
    emitter.WriteParticles(std::array{MakeParticle({0, 0, 3}, 1, kRed), MakeParticle({0, 0, 6}, 1, kBlue)});
    EXPECT_THAT(RenderCentre(), IsColor(kBlue));
    renderer.GetLook().mode = kSortedBillboard;
    EXPECT_THAT(RenderCentre(), IsColor(kRed));
}

TEST_F(ParticleDrawing, AParticleShowsUntilAllOfItIsOutOfSight) {
    for (const auto& [x, color] : {std::pair{20, kBlack}, {0, kRed}}) {  // It drifts, and its emitter stays.
        emitter.WriteParticles(std::array{MakeParticle({static_cast<float>(x), 0, 3}, 1, kRed)});
        EXPECT_EQ(RenderCentre(), color) << x;
    }
    renderer.GetLook().maxParticleSize = 10;
    for (const float size : {8.0f, -8.0f}) {  // Larger than the emitter makes them, and mirrored.
        emitter.WriteParticles(std::array{MakeParticle({5, 0, 3}, size, kRed), MakeParticle({5, 0, 3}, 0.1f, kRed)});
        engine.RunFrames();
        EXPECT_EQ(Pixel(62, 32), kRed) << size;
    }
}

TEST_F(ParticleDrawing, AnUprightParticleFacesTheCameraHoweverItsEmitterIsTurned) {
    renderer.GetLook().mode = kVertical;
    emitter.GetSettings().useWorldSpace = false;
    emitter.WriteParticles(std::array{MakeParticle({}, 1, kRed)});
    for (const float angle : {0.0f, 90.0f, 200.0f}) {
        emitter.FindComponent<Transform>()->SetLocalTRS({0, 0, 5}, AngleAxis(Deg2Rad(angle), Vector3f::kYAxis),
                                                        Vector3f::kOne);
        engine.RunFrames();
        EXPECT_NEAR(std::ranges::count(ReadTarget(), kRed), 11 * 11, 25) << angle;
    }
}

TEST_F(ParticleDrawing, AMovingCameraSeesStreaksWhereItComesFromHoweverTheEmitterIsTurned) {
    renderer.GetLook() = {.mode = kStretchForward, .lengthScale = 0, .velocityScale = 0.2f, .cameraVelocityScale = 1};
    emitter.GetSettings().useWorldSpace = false;
    emitter.WriteParticles(std::array{MakeParticle({}, 1, kRed)});
    emitter.FindComponent<Transform>()->SetLocalTRS({1, 0, 5}, AngleAxis(kPi / 2, Vector3f::kZAxis), Vector3f::kOne);
    engine.RunFrames(1, 0.1);
    camera.FindComponent<Transform>()->SetPosition({1, 0, 0});
    engine.RunFrames(1, 0.1);
    EXPECT_EQ(Pixel(16, 32), kRed);
}

TEST_F(ParticleDrawing, AStreakWidensTheBounds) {
    ScriptParticle moving = MakeParticle({0, 0, 5}, 2, kRed);
    moving.velocity = {4, 0, 0};
    emitter.WriteParticles(std::array{moving, MakeParticle({0, 0, 5}, 2, kRed)});
    const AABB plain = renderer.GetWorldAABB();

    // The streak is 3 sizes and half a second long.
    for (const auto& [mode, tail] : {std::pair{kStretchBackward, 8.0f}, {kStretchForward, -8.0f}}) {
        renderer.GetLook() = {.mode = mode, .lengthScale = 3, .velocityScale = 0.5f};
        const AABB bounds = renderer.GetWorldAABB();
        EXPECT_TRUE(IsNear(bounds.m_Center, Vector3f{-tail / 2, 0, 5}));
        EXPECT_TRUE(IsNear(bounds.m_Extent, plain.m_Extent + Vector3f{4, 0, 0}));
    }
}

TEST_F(ParticleDrawing, LocalParticlesFollowTheEmitterAndAnEmptySystemLeavesTheScene) {
    Transform& transform = *emitter.FindComponent<Transform>();
    transform.SetPosition({0, 0, 5});
    emitter.WriteParticles(std::array{MakeParticle({-20, 0, 0}, 1, kGreen)});
    emitter.GetSettings().useWorldSpace = false;
    engine.RunFrames();
    EXPECT_FALSE(renderer.HasVisibleNode());

    transform.SetRotation(AngleAxis(kPi / 2, Vector3f::kYAxis));
    EXPECT_THAT(RenderCentre(), IsColor(kGreen));

    // The emitter's scale would bring them behind the camera.
    transform.SetPosition({0, 0, -10});
    transform.SetLocalScale(Vector3f::kOne * 0.25f);
    EXPECT_THAT(RenderCentre(), IsColor(kGreen));

    emitter.ClearParticles();
    EXPECT_THAT(RenderCentre(), IsColor(kBlack));
    EXPECT_FALSE(renderer.HasVisibleNode());
}

}  // namespace
}  // namespace vexil
