/*
 * Plays short runs of frames of chosen length and checks the particle array after them. The
 * fixture builds one emitter and hooks the emitters' update behind the late update, so what a test
 * does to the settings or the transform takes effect in the frame it runs next. Without an
 * animator particles do not die, which some tests rely on. Most expected counts are rate times
 * time, up to a limit of about rate times life.
 */
#include <gmock/gmock.h>

#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshClasses.h"
#include "engine/particles/EllipsoidParticleEmitter.h"
#include "engine/particles/MeshParticleEmitter.h"
#include "engine/particles/ParticleAnimator.h"
#include "engine/particles/ParticleRandom.h"
#include "engine/particles/WorldParticleCollider.h"
#include "engine/physics/PhysicsClasses.h"
#include "engine/physics/colliders/BoxCollider.h"
#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/messages/MessageHandler.h"
#include "engine/scene/messages/Messages.h"
#include "tests/base/MathMatchers.h"
#include "tests/support/TestEngine.h"

namespace vexil {
namespace {

/// Stands in for a script with "OnParticleCollision".
class CollisionListener final : public Component {
    VEXIL_CLASS_WITH_ID(CollisionListener, Component, ClassID{191}, false)

public:
    static void InitializeClass() {
        RegisterMessageMethod<CollisionListener, &CollisionListener::OnCollision>(messages::kOnParticleCollision);
    }
    // The message must carry an object. A test has to set onCollision before anything collides,
    // since calling an empty std::function throws.
    void OnCollision(const MessageData& data) { onCollision(*data.value.object); }

    std::function<void(Object&)> onCollision;
};

// The members are built in order before the constructor's body runs, each from the engine or the
// emitter above it. A test that destroys the emitter must not touch the references to it
// afterwards.
class ParticleSimulation : public testing::Test {
protected:
    ParticleSimulation() {
        // The first two frames have fixed lengths.
        engine.RunFrames(2);
        engine.steps.afterLateUpdate = ParticleEmitter::UpdateAllEmitters;
        // Otherwise the draws would go on from test to test, and the comparison with
        // XorshiftRandom(3) would depend on what ran before.
        ResetParticleRandomSeeds();
    }

    static void UseClasses() {
        UseMeshClasses();
        UsePhysicsClasses();
        UseClass<EllipsoidParticleEmitter, MeshParticleEmitter, ParticleAnimator, WorldParticleCollider>();
        UseClass<CollisionListener>();
    }

    ParticleAnimator& AddAnimator() { return *AddComponent<ParticleAnimator>(*emitter.GetGameObject()); }

    /// Stops the emitter and leaves it only this particle.
    void SetOnlyParticle(const ScriptParticle& particle) {
        emitter.SetEmit(false);
        emitter.WriteParticles({&particle, 1});
    }

    // Vertex 3 at (9, 9, 9) lies far from the triangle 0, 1, 2 in the plane z = 0, so a particle
    // wrongly born there shows at once.
    MeshParticleEmitter& AddMeshEmitter(const std::vector<uint32_t>& indices, bool isStrip) {
        Mesh& mesh = CreateObject<Mesh>();
        mesh.SetVertices(std::array<Vector3f, 4>{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {9, 9, 9}}});
        mesh.SetNormals(std::vector(4, Vector3f::kZAxis));
        mesh.SetTriangles(indices, 0, isStrip);
        auto& filter = engine.Spawn<MeshFilter>();
        filter.SetSharedMesh(&mesh);
        return *AddComponent<MeshParticleEmitter>(*filter.GetGameObject());
    }

    /// A box whose top is the plane y = 0.
    GameObject& AddGround() {
        auto& box = engine.Spawn<BoxCollider>("Ground");
        box.SetSize({100, 2, 100});
        box.SetCenter({0, -1, 0});
        return *box.GetGameObject();
    }

    TestEngine engine{UseClasses};
    EllipsoidParticleEmitter& emitter = engine.Spawn<EllipsoidParticleEmitter>("Sparks");
    EmissionSettings& settings = emitter.GetSettings();
    ParticleArray& particles = emitter.GetParticles();
    Transform& transform = *emitter.FindComponent<Transform>();
};

// At 8 a second, 10 frames of 0.0625 s bring 5 particles. As none dies here, the stream has to
// stop by itself after about one lifetime's worth, 8 times 1. A script's burst may exceed that, up
// to 16250 in all.
TEST_F(ParticleSimulation, EmitsAtItsRateUpToOneLifetimesWorth) {
    settings.minEmission = settings.maxEmission = 8;
    settings.minEnergy = settings.maxEnergy = 1;
    engine.RunFrames(10, 0.0625);
    EXPECT_EQ(particles.size(), 5u);
    engine.RunFrames(100, 0.0625);
    EXPECT_EQ(particles.size(), 9u);

    emitter.Emit(20000);
    engine.RunFrames();
    EXPECT_EQ(particles.size(), 16250u);

    emitter.ClearParticles();
    settings.minEmission = 100;
    settings.maxEmission = 300;
    engine.RunFrames(100, 0.01);
    EXPECT_NEAR(particles.size(), 200, 20) << "on average";
}

// The limit of one lifetime's worth must not thin out a stream of short lives. With rate 60 and
// life 0.05 that is only 3 particles, and yet each frame of 1/30 s has to bring 2 new ones.
TEST_F(ParticleSimulation, AStreamIsEvenHoweverShortItsParticlesLive) {
    AddAnimator();
    for (const auto& [rate, life] : {std::pair{300.0f, 0.2f}, {60, 0.05f}, {50, 3}}) {
        settings = {.minEnergy = life, .maxEnergy = life, .minEmission = rate, .maxEmission = rate};
        for (int frame = 0; frame < 200; ++frame) {
            engine.RunFrames(1, 1 / 30.0);
            // Energy above startEnergy marks the particles born in this very frame.
            const auto born = std::ranges::count_if(
                particles, [](const Particle& particle) { return particle.energy > particle.startEnergy; });
            ASSERT_NEAR(born, rate / 30, 1) << "with a life of " << life << " in frame " << frame;
        }
    }
}

// Minimum and maximum may come in either order; a limit worked out from the 30 alone would cut the
// burst short.
TEST_F(ParticleSimulation, ThereIsRoomForAllAlsoIfTheLeastNumberIsTheLarger) {
    AddAnimator();
    settings = {.minEmission = 100, .maxEmission = 30, .oneShot = true};
    engine.RunFrames();
    EXPECT_GT(particles.size(), 30u);

    settings = {.minEnergy = 4, .maxEnergy = 1, .minEmission = 300, .maxEmission = 100};
    // Ten seconds outlast the longest life of 4 s, so the count has settled at mean rate 200 times
    // mean life 2.5.
    engine.RunFrames(300, 1 / 30.0);
    EXPECT_NEAR(particles.size(), 200 * 2.5, 50) << "smoke came in lumps";
}

// Each frame of 0.2 s brings 20 particles, which must be spread over the emitter's way of 10 in x
// and over their own flight of 50 times 0.2 = 10 in y. Births all at the frame's end would lie in
// one clump.
TEST_F(ParticleSimulation, AJetOfAnEmitterInMotionHasNoGapsAlsoWhileAClipChangesIt) {
    AddAnimator();
    settings.minEmission = settings.maxEmission = 100;
    settings.worldVelocity = {0, 50, 0};
    emitter.SetEllipsoid({}, 0);
    engine.RunFrames();
    for (int frame = 0; frame < 3; ++frame) {
        emitter.ClearParticles();
        transform.SetPosition({10.0f * (frame + 1), 0, 0});
        // This follows when a clip writes to the emitter, and it must not forget its place in the
        // last frame.
        emitter.AwakeAfterLoad(AwakeMode::kDefault);
        engine.RunFrames(1, 0.2);
        const auto [first, last] = std::ranges::minmax(particles, {}, [](const Particle& p) { return p.position.x; });
        EXPECT_NEAR(first.position.x, 10 * frame, 3);
        EXPECT_NEAR(last.position.x, 10 * (frame + 1), 3);
        const auto [low, high] = std::ranges::minmax(particles, {}, [](const Particle& p) { return p.position.y; });
        EXPECT_NEAR(low.position.y, 0, 3);
        EXPECT_NEAR(high.position.y, 10, 3);
    }
}

// A burst of 20.4 gives 20 particles. With a life of 0.25 and frames of 0.1 they are there at ages
// 0, 0.1 and 0.2 and gone at 0.3, so the fourth count is 0 and the next burst comes a frame later.
TEST_F(ParticleSimulation, AOneShotBurstsAgainUnlessItDestroysItself) {
    settings = {.minEnergy = 0.25f, .maxEnergy = 0.25f, .minEmission = 20.4f, .maxEmission = 20.4f, .oneShot = true};
    ParticleAnimator& animator = AddAnimator();
    const PPtr<GameObject> gameObject = emitter.GetGameObject();
    animator.SetAutodestruct(true);
    emitter.SetEmit(false);
    engine.RunFrames(2, 0.1);
    ASSERT_NE(gameObject.GetIfLoaded(), nullptr) << "it waits until a script lights it";
    emitter.SetEmit(true);
    animator.SetAutodestruct(false);
    std::vector<size_t> counts;
    for (int frame = 0; frame < 5; ++frame) {
        emitter.AwakeAfterLoad(AwakeMode::kDefault);
        engine.RunFrames(1, 0.1);
        counts.push_back(particles.size());
    }
    EXPECT_THAT(counts, testing::ElementsAre(20, 20, 20, 0, 20));

    gameObject->DeactivateComponents();
    gameObject->Activate();
    engine.RunFrames(1, 0.1);
    EXPECT_GT(particles.at(0).energy, 0.2f) << "an explosion that comes back from a pool begins anew";

    animator.SetAutodestruct(true);
    // The particles run out in the third of these frames, and the object goes only after that.
    engine.RunFrames(3, 0.1);
    EXPECT_NE(gameObject.GetIfLoaded(), nullptr);
    engine.RunFrames(2, 0.1);
    EXPECT_EQ(gameObject.GetIfLoaded(), nullptr);
}

TEST_F(ParticleSimulation, AnEmitterThatIsSwitchedOffOrChangesLevelsGoesOnWithItsParticles) {
    AddAnimator().SetAutodestruct(true);
    GameObject& owner = *emitter.GetGameObject();
    const PPtr<GameObject> reference = &owner;
    emitter.Emit(10);
    emitter.SetEmit(false);
    engine.RunFrames();
    for (const DeactivateOperation operation : {DeactivateOperation::kNormal, DeactivateOperation::kLevelLoad}) {
        owner.DeactivateComponents(operation);
        engine.RunFrames(1, 5);
        owner.Activate();
        engine.RunFrames();
        ASSERT_NE(reference.GetIfLoaded(), nullptr);
        EXPECT_EQ(particles.size(), 10u);
    }

    emitter.SetEllipsoid({1, 1, 1}, 0);
    settings.minEmission = settings.maxEmission = 1000;
    emitter.SetEmit(true);
    // Switching on has to drop the remembered place, or the next births would be spread over the
    // way from x = 0 to 50.
    owner.DeactivateComponents();
    owner.Activate();
    transform.SetPosition({50, 0, 0});
    engine.RunFrames();
    ASSERT_GT(particles.size(), 10u);
    for (const Particle& particle : std::span(particles).subspan(10)) {
        EXPECT_NEAR(particle.position.x, 50, 1.1f) << "not on the way there";
    }
}

// One lifetime's worth is 40, so a stream that counted the burst of 200 would pause until it dies.
// After 27 frames, or 0.9 s, the burst has 0.1 s left, so whatever has more than 0.5 s comes from
// the stream: 40 times 0.5 = 20.
TEST_F(ParticleSimulation, AFireBurnsOnThroughABurst) {
    AddAnimator();
    settings = {.minEnergy = 1, .maxEnergy = 1, .minEmission = 40, .maxEmission = 40};
    for (const int secondsBefore : {0, 2}) {
        emitter.ClearParticles();
        engine.RunFrames(secondsBefore * 30, 1.0 / 30);
        emitter.Emit(200);
        engine.RunFrames(27, 1.0 / 30);
        const auto young = std::ranges::count_if(particles, [](const Particle& one) { return one.energy > 0.5f; });
        EXPECT_NEAR(young, 20, 2) << secondsBefore;
    }
}

// Without an animator the stream reaches its limit and stops. The 5 times 10 from the script must
// come on top and must not set it going again.
TEST_F(ParticleSimulation, ACloudOfLastingParticlesGrowsOnlyByWhatScriptsAdd) {
    settings = {.minEnergy = 1, .maxEnergy = 1, .minEmission = 40, .maxEmission = 40};
    engine.RunFrames(90, 1.0 / 30);
    const size_t cloud = particles.size();
    for (int i = 0; i < 5; ++i) {
        emitter.Emit(10);
        engine.RunFrames(90, 1.0 / 30);
    }
    EXPECT_EQ(particles.size(), cloud + 50);
}

// The draws must keep this order, since each one shifts all that follow: energy, place, velocity,
// rotation, angular velocity, size, then the next particle from the same generator. Two values in
// between are drawn and dropped. The 1 given to SetEllipsoid puts particles on the surface, hence
// OnUnitSphere times the radius 2.
TEST_F(ParticleSimulation, ARunFollowsFromTheSeeds) {
    settings = {
        .minSize = 1, .maxSize = 2, .minEnergy = 3, .maxEnergy = 4, .rndVelocity = {1, 2, 3}, .rndRotation = true};
    settings.rndAngularVelocity = 90;
    emitter.SetEllipsoid({2, 2, 2}, 1);
    emitter.Emit(2);
    ASSERT_EQ(particles.size(), 2u);

    XorshiftRandom random(3);
    for (const Particle& particle : particles) {
        EXPECT_EQ(particle.startEnergy, random.RangeFloat(3, 4));
        random.Next();
        EXPECT_TRUE(IsNear(particle.position, random.OnUnitSphere() * 2));
        random.Next();
        EXPECT_TRUE(IsNear(particle.velocity, Scale(random.InsideUnitSphere(), {1, 2, 3})));
        EXPECT_EQ(particle.rotation, random.RangeFloat(0, 2 * kPi));
        EXPECT_EQ(particle.angularVelocity, Deg2Rad(random.RangeFloat(-90, 90)));
        EXPECT_EQ(particle.size, random.RangeFloat(1, 2));
    }
}

// The quarter turn about y carries the local z onto the world's x. In world space the local
// velocity becomes (1, 0, 0), the world velocity adds 5 in z, and a rise of 2 in 0.1 s, scaled by
// 0.5, adds 10 in y. In the emitter's space the world velocity turns into (-5, 0, 0), the local
// one stays, and the motion does not count.
TEST_F(ParticleSimulation, OnlyWorldSpaceParticlesInheritTheEmittersPoseAndMotion) {
    settings = {.worldVelocity = {0, 0, 5}, .localVelocity = {0, 0, 1}, .emitterVelocityScale = 0.5f};
    emitter.SetEllipsoid({});
    transform.SetRotation(AngleAxis(kPi / 2, Vector3f::kYAxis));
    for (const auto& [world, velocity] : {std::pair{true, Vector3f{1, 10, 5}}, {false, {-5, 0, 1}}}) {
        settings.useWorldSpace = world;
        engine.RunFrames(1, 0.1);
        transform.SetPosition(transform.GetPosition() + Vector3f{0, 2, 0});
        engine.RunFrames(1, 0.1);
        EXPECT_TRUE(IsNear(particles.back().velocity, velocity, 1e-3f)) << world;
    }

    settings.useWorldSpace = true;
    emitter.SetEmit(false);
    transform.SetPosition({0, 500, 0});
    emitter.SetEmit(true);
    engine.RunFrames(1, 0.1);
    EXPECT_TRUE(IsNear(particles.back().velocity, {1, 0, 5}, 1e-3f)) << "the way it moved while it was off";

    emitter.SetEnabled(false);
    engine.RunFrames();
    transform.SetPosition({0, 1000, 0});
    emitter.SetEnabled(true);
    emitter.AwakeAfterLoad(AwakeMode::kDefault);
    engine.RunFrames(1, 0.1);
    EXPECT_TRUE(IsNear(particles.back().velocity, {1, 0, 5}, 1e-3f)) << "also if a clip switched it";
}

// Turned about z, the radii (2, 4, 1) lie along the world's y, x and z, so scaling by (0.25, 0.5,
// 1) makes the cloud a unit ball.
TEST_F(ParticleSimulation, ParticlesFillTheWholeEllipsoidEvenly) {
    emitter.SetEllipsoid({2, 4, 1});
    transform.SetRotation(AngleAxis(kPi / 2, Vector3f::kZAxis));
    emitter.Emit(8000);
    const auto countWithin = [&](float size) {
        return std::ranges::count_if(particles, [size](const Particle& particle) {
            return SqrMagnitude(Scale(particle.position, {0.25f, 0.5f, 1})) < Sqr(size);
        });
    };
    EXPECT_EQ(countWithin(1.001f), 8000) << "it turns with its object";
    EXPECT_NEAR(countWithin(0.5f), 1000, 100) << "half the size is an eighth of the volume";
}

TEST_F(ParticleSimulation, TangentVelocityRunsAroundTheEmitterOverItAndAwayFromIt) {
    settings = {.tangentVelocity = {2, 4, 3}};
    emitter.SetEllipsoid({1, 0, 1}, 1);
    emitter.Emit(10);
    ASSERT_EQ(particles.size(), 10u);
    for (const Particle& particle : particles) {
        const Vector3f outwards = Normalize(particle.position);
        const Vector3f around = Cross(Vector3f::kYAxis, outwards);
        EXPECT_TRUE(IsNear(particle.velocity, around * 2 + Vector3f::kYAxis * 4 + outwards * 3));
    }

    ScriptParticle copies[2];
    emitter.ReadParticles(copies, 9);
    EXPECT_TRUE(engine.log.Contains("Reading out of bounds particles"));
}

// A force of up to 10 for 0.1 s changes the velocity by up to 1 either way, and among 100
// particles the extremes come close to that.
TEST_F(ParticleSimulation, ARandomForcePushesBothWaysAlongItsAxesOnly) {
    AddAnimator().GetSettings() = {.rndForce = {10, 0, 0}};
    emitter.SetEmit(false);
    emitter.WriteParticles(std::vector(100, ScriptParticle{.position = {}, .velocity = {}, .energy = 9, .color = {}}));
    engine.RunFrames(1, 0.1);
    MinMaxBox velocities;
    for (const Particle& particle : particles) velocities.Encapsulate(particle.velocity);
    EXPECT_TRUE(IsNear(velocities.m_Min, {-0.95f, 0, 0}, 0.05f));
    EXPECT_TRUE(IsNear(velocities.m_Max, {0.95f, 0, 0}, 0.05f));
}

// Both rates play one second, in which damping leaves half the speed and growth doubles the size.
// Factors applied per frame regardless of its length would fail.
TEST_F(ParticleSimulation, DampingGrowthAndTurnsDoNotDependOnTheFrameRate) {
    ParticleAnimation& animation = AddAnimator().GetSettings();
    animation.damping = 0.5f;
    animation.sizeGrow = 1;
    for (const int rate : {10, 60}) {
        SetOnlyParticle(
            {.position = {}, .velocity = {8, 0, 0}, .size = 3, .angularVelocity = 90, .energy = 9, .color = {}});
        engine.RunFrames(rate, 1.0 / rate);
        EXPECT_NEAR(particles[0].velocity.x, 4, 1e-3f) << rate;
        EXPECT_NEAR(particles[0].size, 6, 1e-3f) << rate;
        EXPECT_NEAR(particles[0].rotation, kPi / 2, 1e-3f) << rate;
    }

    // The emitter's x axis points up, so the two turns add up.
    emitter.FindComponent<Transform>()->SetLocalEulerAngles({0, 0, 90});
    // In one second, 1.5 pi about the world's y and pi about the emitter's x make 2.5 pi, in
    // effect a quarter turn, which takes (1, 0, 0) to (0, 0, -1). The force lies along the axis,
    // so the turn leaves it alone.
    animation = {.worldRotationAxis = {0, 1.5f * kPi, 0}, .localRotationAxis = {kPi, 0, 0}, .force = {0, -2, 0}};
    for (const int rate : {10, 60}) {
        SetOnlyParticle({.position = {}, .velocity = {1, 0, 0}, .energy = 9, .color = {}});
        engine.RunFrames(rate, 1.0 / rate);
        EXPECT_TRUE(IsNear(particles[0].velocity, {0, -2, -1}, 1e-3f)) << rate;
    }

    // In the emitter's own space, both turns are about its x axis.
    emitter.GetSettings().useWorldSpace = false;
    // Unlike the world axis, the force is not converted into the emitter's space.
    animation.force = {-2, 0, 0};
    SetOnlyParticle({.position = {}, .velocity = {0, 1, 0}, .energy = 9, .color = {}});
    engine.RunFrames(10, 0.1);
    EXPECT_TRUE(IsNear(particles[0].velocity, {-2, 0, 1}, 1e-3f));
}

// The keys 0 to 240 are spread evenly over the life of 1 s, so red grows by 240 times 0.125 = 30 a
// frame.
TEST_F(ParticleSimulation, ColourRunsThroughTheKeysUntilDeath) {
    ParticleAnimation& animation = AddAnimator().GetSettings();
    for (uint8_t key = 0; key < 5; ++key) animation.colors[key] = {static_cast<uint8_t>(60 * key), 0, 0, 0};
    SetOnlyParticle({.position = {}, .velocity = {}, .energy = 1, .color = {}});
    for (int frame = 1; frame < 8; ++frame) {
        engine.RunFrames(1, 0.125);
        EXPECT_NEAR(particles.at(0).color.r, 30 * frame, 1);
    }
    // After seven frames 0.125 s are left. Three more frames would end the particle if the stop
    // did not hold its age; then 0.13 s is enough.
    animation.stopSimulation = true;
    engine.RunFrames(3, 0.125);
    EXPECT_EQ(particles.size(), 1u);
    animation.stopSimulation = false;
    engine.RunFrames(1, 0.13);
    EXPECT_EQ(particles.size(), 0u);
}

// In x, the scaled vertices are 0, 2, 0 and 18. The second call goes on at vertex 3 and wraps
// around, so the walk's place has to outlast a call.
TEST_F(ParticleSimulation, AMeshEmitterWalksItsScaledVertices) {
    MeshParticleEmitter& meshEmitter = AddMeshEmitter({0, 1, 2}, false);
    meshEmitter.GetMeshSettings() = {.systematic = true};
    meshEmitter.FindComponent<Transform>()->SetLocalScale({2, 1, 1});
    meshEmitter.Emit(3);
    meshEmitter.Emit(3);
    std::vector<float> xs;
    for (const Particle& particle : meshEmitter.GetParticles()) xs.push_back(particle.position.x);
    EXPECT_THAT(xs, testing::ElementsAre(0, 2, 0, 18, 0, 2));
}

// In the long strip only the triangle 0, 1, 2 has an area; the others repeat an index. Points must
// lie in it, so x + y is at most 1. The strip 0, 0, 1, 1 has no such triangle, and the search for
// one must still come to an end.
TEST_F(ParticleSimulation, AMeshEmitterAvoidsDegenerateTrianglesAndGivesUpWithoutOthers) {
    const MeshEmissionSettings onTriangles = {
        .interpolateTriangles = true, .minNormalVelocity = 2, .maxNormalVelocity = 2};
    for (MeshParticleEmitter* good :
         {&AddMeshEmitter({3, 3, 0, 0, 1, 2, 2, 3, 3}, true), &AddMeshEmitter({0, 1, 2}, false)}) {
        good->GetMeshSettings() = onTriangles;
        good->Emit(100);
        ASSERT_EQ(good->GetParticles().size(), 100u);
        for (const Particle& particle : good->GetParticles()) {
            EXPECT_EQ(particle.position.z, 0);
            EXPECT_LE(particle.position.x + particle.position.y, 1.0001f);
            EXPECT_TRUE(IsNear(particle.velocity, {0, 0, 2}));
        }
    }

    MeshParticleEmitter& bad = AddMeshEmitter({0, 0, 1, 1}, true);
    bad.GetMeshSettings() = onTriangles;
    bad.Emit(3);
    EXPECT_TRUE(bad.GetParticles().empty());
}

// The frame's path of (0.4, -1) meets y = 0 halfway, at x = 0.2. There the particle is put half
// its size, 0.1, plus 0.002 above the ground and flies no further in this frame. The default
// settings halve the velocity along the ground and reverse and halve it across: (4, -10) becomes
// (2, 5).
TEST_F(ParticleSimulation, ParticlesBounceOffCollidersInEitherSpace) {
    AddGround();
    AddAnimator();
    ParticleCollisionSettings& collision = AddComponent<WorldParticleCollider>(*emitter.GetGameObject())->GetSettings();
    transform.SetPositionAndRotation({0, 3, 0}, AngleAxis(1, Vector3f::kZAxis));
    for (const bool world : {true, false}) {
        settings.useWorldSpace = world;
        const Matrix4x4f in = world ? Matrix4x4f() : transform.GetInverseWorldTRMatrix();
        SetOnlyParticle({in.MultiplyPoint3({0, 0.5f, 0}), in.MultiplyVector3({4, -10, 0}), 0.2f, 0, 0, 5, 5, {}});
        engine.RunFrames(1, 0.1);
        EXPECT_TRUE(IsNear(particles.at(0).velocity, in.MultiplyVector3({2, 5, 0}))) << world;
        EXPECT_TRUE(IsNear(particles.at(0).position, in.MultiplyPoint3({0.2f, 0.102f, 0}))) << world;
    }

    settings.useWorldSpace = true;
    // The first rule takes all 5 of the energy. The second kills what leaves slower than 6, and
    // the bounce leaves 5. The third spares the particle because its mask leaves out the ground.
    const std::pair<ParticleCollisionSettings, size_t> survivors[] = {
        {{.collisionEnergyLoss = 5}, 0}, {{.minKillVelocity = 6}, 0}, {{.minKillVelocity = 6, .collidesWith = {2}}, 1}};
    for (const auto& [rule, count] : survivors) {
        collision = rule;
        SetOnlyParticle({{0, 0.5f, 0}, {0, -10, 0}, 0.2f, 0, 0, 5, 5, {}});
        engine.RunFrames(1, 0.1);
        EXPECT_EQ(particles.size(), count);
    }
}

// At speed 100, a newborn traced back over the whole frame would come from 10 below its source and
// hit the ground from beneath.
TEST_F(ParticleSimulation, AFountainOnTheGroundIsNotCaughtBelowIt) {
    AddGround();
    AddAnimator();
    AddComponent<WorldParticleCollider>(*emitter.GetGameObject());
    settings = {.minEmission = 1000, .maxEmission = 1000, .worldVelocity = {0, 100, 0}};
    emitter.SetEllipsoid({});
    transform.SetPosition({0, 0.1f, 0});
    engine.RunFrames(1, 0.1);
    EXPECT_GT(std::ranges::min(particles, {}, [](const Particle& p) { return p.position.y; }).position.y, 0);
}

// The ground's listener destroys the emitter whose collision is being reported and another one
// too, so the update must not go on with either. Five particles fall, yet each side hears just
// once, the emitter's own object first.
TEST_F(ParticleSimulation, ACollisionMessageMayDestroyEmitters) {
    AddAnimator();
    AddComponent<WorldParticleCollider>(*emitter.GetGameObject())->GetSettings().sendCollisionMessage = true;
    settings = {.minEmission = 5, .maxEmission = 5, .worldVelocity = {0, -100, 0}, .oneShot = true};
    transform.SetPosition({0, 11.5f, 0});
    GameObject* next = engine.Spawn<EllipsoidParticleEmitter>().GetGameObject();

    std::vector<std::string> heard;
    AddComponent<CollisionListener>(*emitter.GetGameObject())->onCollision = [&](Object& other) {
        heard.push_back(other.GetName());
    };
    AddComponent<CollisionListener>(AddGround())->onCollision = [&](Object& other) {
        heard.push_back(other.GetName());
        DestroyObjectWithChecks(&other);
        DestroyObjectWithChecks(next);
    };
    engine.RunFrames(3, 0.1);
    EXPECT_THAT(heard, testing::ElementsAre("Ground", "Sparks"));
}

}  // namespace
}  // namespace vexil
