/*
 * Turns an actor description into a core actor with shapes, and afterwards keeps its mass,
 * wakefulness and static pose. Loading makes the core actor first, then the shapes, and last the
 * mass, which is summed over those shapes. A null `body` marks a static actor, whose pose is kept
 * here, while that of a body is read from the core. `lockForChange` is the way in for callers that
 * alter the actor; the other methods take no lock themselves.
 */
#include "physics/api/impl/actors/Actor.h"

#include "physics/api/actors/PhActor.h"
#include "physics/api/impl/compartments/SceneManager.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/api/impl/shapes/ApiPrimitiveShapes.h"
#include "physics/foundation/Report.h"
#include "physics/foundation/containers/SwapRemove.h"
#include "physics/foundation/math/MassProperties.h"
#include "physics/scene/Parameters.h"

namespace ph {
namespace {

// Speeds are compared as squares, so a speed of 0.5 is stored as 0.25, while the defaults are
// squares already. Zero asks for the default speed, but is a threshold of its own for the energy,
// where only a negative value asks for the default.
SleepSettings describeSleep(const BodyDescriptor& desc) {
    const auto squareOrDefault = [](float speed, PhParameter defaultSquare) {
        return speed > 0 ? square(speed) : sdkParameters[defaultSquare];
    };
    const float energy = desc.sleepEnergyThreshold;
    return {squareOrDefault(desc.sleepLinearVelocity, PhParameter::kDefaultSleepLinearVelocitySquared),
            squareOrDefault(desc.sleepAngularVelocity, PhParameter::kDefaultSleepAngularVelocitySquared),
            energy >= 0 ? energy : sdkParameters[PhParameter::kDefaultSleepEnergy], desc.sleepDamping};
}

BodyDesc describeBody(const RbActorDesc& actor, const PhMat34& pose, const BodyDescriptor& desc) {
    BodyDesc body{actor};
    body.actorPose = toRigidPose(pose);
    body.linearVelocity = desc.linearVelocity;
    body.angularVelocity = desc.angularVelocity;
    body.wakeCounter = desc.wakeUpCounter;
    body.linearDamping = desc.linearDamping;
    body.angularDamping = desc.angularDamping;
    // Unlike the sleep defaults, this default is a plain speed and is squared along with the
    // user's.
    body.maxAngularVelocitySquared =
        square(desc.maxAngularVelocity > 0 ? desc.maxAngularVelocity : sdkParameters[PhParameter::kMaxAngularVelocity]);
    body.ccdMotionThreshold = desc.CCDMotionThreshold;
    body.contactReportThreshold = desc.contactReportThreshold;
    body.sleep = describeSleep(desc);
    body.bodyFlags = desc.flags;
    body.solverIterationCount = desc.solverIterationCount;
    // With zero inertia the mass properties are left alone here, and `loadFromDescInternal` works
    // them out once there are shapes.
    if (!desc.massSpaceInertia.isZero()) {
        body.massLocalPose = toRigidPose(desc.massLocalPose);
        // A mass of zero gives an inverse of zero, as an infinite mass would.
        body.inverseMass = desc.mass > 0 ? 1 / desc.mass : 0;
        body.inverseInertia = safeReciprocal(desc.massSpaceInertia);
    }
    return body;
}

/// The uniform box that has the body's mass and inertia.
PhVec3 inertiaBoxSides(const Body& body) {
    // A box with sides a, b, c has the moment m(b² + c²)/12 about its first axis, so the sum of
    // all three less twice that one is ma²/6. For mass 12 and moments (13, 10, 5) the sum is 28,
    // which gives the squares (1, 4, 9) and the sides (1, 2, 3). `absolute` keeps the roots real
    // for moments that no box can have.
    const PhVec3 moments = safeReciprocal(body.getInverseInertia());
    const PhVec3 squares =
        absolute((PhVec3(moments.x + moments.y + moments.z) - moments * 2) * 6 * body.getInverseMass());
    return {std::sqrt(squares.x), std::sqrt(squares.y), std::sqrt(squares.z)};
}

/// Red while it sleeps; otherwise a grey that darkens as it dozes off.
uint32_t wakefulnessColor(const Body& body) {
    constexpr uint32_t kOpaque = 0xFF000000;
    constexpr uint32_t kRed = 0xFF0000;
    constexpr uint32_t kGreyStep = 0x010101;
    if (body.isSleeping()) return kOpaque | kRed;
    // The multiplication copies one byte to all three channels: at half the interval 127 becomes
    // 0x7F7F7F.
    return kOpaque |
           static_cast<uint32_t>(std::clamp(body.getWakeCounter() / kWakeInterval, 0.0f, 1.0f) * 255) * kGreyStep;
}

}  // namespace

PhVec3 safeReciprocal(const PhVec3& moments) {
    const PhVec3 reciprocal(1 / moments.x, 1 / moments.y, 1 / moments.z);
    // One zero moment makes its reciprocal infinite and so clears all three: (2, 4, 0) gives (0,
    // 0, 0). An infinite moment is fine: (2, 4, INFINITY) gives (0.5, 0.25, 0).
    return reciprocal.isFinite() ? reciprocal : PhVec3();
}

Actor::Actor(PhActor& owner, ApiScene& scene, Scene& coreScene)
    : owner(owner), scene(scene), coreScene(coreScene), id(scene.getActorIds().acquire()) {}

Actor::~Actor() {
    scene.getActorIds().release(id);
    // Loading may have failed before there was a core actor; the id was taken in the constructor
    // and goes back in either case.
    if (!core) return;
    core->markBeingReleased();
    // Left to the member's own destructor, the shapes would go only after the core actor had been
    // released.
    shapes.clear();
    core->release();
}

bool Actor::loadFromDescInternal(const PhActorDesc& desc) {
    staticPose = desc.globalPose;
    density = desc.density;
    forceFieldMaterial = desc.forceFieldMaterial;

    const RbActorDesc common{&owner, desc.flags, desc.group, desc.dominanceGroup, desc.contactReportFlags};
    if (desc.body)
        core = body = coreScene.createBody(describeBody(common, desc.globalPose, *desc.body));
    else
        core = &coreScene.createStaticActor(common);
    // `createBody` can give null. Whatever was made before a failure stays owned and goes with the
    // destructor.
    if (!core || !createShapes(desc)) return false;

    // Zero inertia is how a description asks for the mass properties of the shapes.
    const bool needsMass = desc.body && desc.body->massSpaceInertia.isZero();
    return !needsMass || computeMassFromShapes("loadFromDescInternal", density, desc.body->mass,
                                               desc.flags.has(PhActorFlag::kKeepMassFrame));
}

bool Actor::createShapes(const PhActorDesc& desc) {
    if (!desc.hasShapeList()) return true;
    if (!body && desc.shapes.size() > 1 && desc.type == PhActorDescType::kShapeList)
        PhFoundationReport(PhErrorCode::kWarning, "Creating static compound shape - performance warning");
    // Stops at the first shape that fails; the ones before it stay in `shapes`.
    return std::ranges::all_of(desc.shapes,
                               [this](const PhShapeDesc* shape) { return createShape(*shape) != nullptr; });
}

WriteLockGuard Actor::lockForChange(Operation operation, MirrorChanges changes) const {
    WriteLockGuard guard(scene.getWriteMutex(), operation);
    if (!guard) return guard;
    // The order matters: the lock comes first, then the wait for a step of this core scene, and
    // only then is the actor touched. The change is recorded before the caller makes it, and the
    // returned guard keeps the lock until the caller drops it. Needs a loaded actor, as `core` is
    // used unchecked.
    scene.getSceneManager().waitForStepOf(coreScene);
    core->recordChangeBits(changes);
    return guard;
}

void Actor::moveStaticShapes(const PhMat34& newPose) {
    // Stored first, since `updateCorePose` is handed no pose.
    staticPose = newPose;
    for (const auto& shape : shapes) shape->updateCorePose();
}

ApiShape* Actor::createShape(const PhShapeDesc& desc) {
    std::unique_ptr<ApiShape> shape = makeApiShape(desc.getType(), *this);
    // A shape joins the list only once it has loaded; one that fails is destroyed on return.
    if (!shape || !shape->loadFromDesc(desc)) return nullptr;
    return shapes.emplace_back(std::move(shape)).get();
}

void Actor::releaseShape(const PhShape& shape) {
    // Compares addresses only, so a shape of another actor is refused without being looked into.
    const auto found = std::ranges::find_if(shapes, [&shape](const auto& own) { return own.get() == &shape; });
    if (found == shapes.end()) return reportRefusal("Actor", "releaseShape", "shape not found!");
    if (!body && shapes.size() == 1)
        return reportRefusal("Actor", "releaseShape",
                             "Can't release shape: A static actor can't be left with no shapes!");
    // The last shape moves into the gap, so the order may change. The mass is not worked out again
    // here.
    swapRemoveAt(shapes, static_cast<size_t>(found - shapes.begin()));
}

// Only for an actor with a body. The body is written to after the last check, so that a failure
// leaves its former mass properties whole.
bool Actor::computeMassFromShapes(Operation operation, float overallDensity, float totalMass, bool keepCenter) {
    const auto fail = [operation](const char* reason) {
        reportRefusal("Actor", operation, reason);
        return false;
    };
    constexpr const char* kNoTensor =
        "Compute mesh inertia tensor failed for one of the actor's mesh shapes! Please change mesh geometry or supply "
        "a tensor manually!";

    MassProperties sum;
    for (const auto& shape : shapes) {
        if (shape->getCoreShape().isTrigger()) continue;
        const std::optional<MassProperties> part = shape->computeMassProperties();
        if (!part) return fail(kNoTensor);
        sum += *part;
    }
    // Written as a negation so that a NaN fails as well.
    if (!(sum.mass > 0)) return fail("Can't compute mass from shapes: must have at least one non-trigger shape!");

    const PhVec3 center = keepCenter ? body->getMassLocalPose().p : sum.center;
    // If the shapes sum to a mass of 4, a density of 2 makes it 8; with no density and a total
    // mass of 10 the factor is 2.5. Inertia is scaled along with the mass.
    sum = sum.scaled(overallDensity > 0 ? overallDensity : totalMass / sum.mass);
    const std::optional<PrincipalAxes> axes = PhInertiaPrincipalAxes(sum.inertiaAbout(center));
    if (!axes) return fail(kNoTensor);

    body->setInverseMass(1 / (totalMass > 0 ? totalMass : sum.mass));
    body->setInverseInertia(safeReciprocal(axes->moments));
    // The body stores just three moments, so its mass frame has to be turned to the principal axes
    // they belong to.
    body->setMassLocalPose(toRigidPose({axes->rotation, center}));
    return true;
}

void Actor::wakeOnChange() {
    // A stamp equal to the current count means that sleep was asked for since the count last
    // changed, and is respected. An empty stamp equals no count. The counter is only ever raised,
    // never cut short.
    if (sleepStamp != scene.getSimulateCount() && body->getWakeCounter() < kWakeInterval)
        body->setWakeCounter(kWakeInterval);
}

void Actor::setSleepStamp(bool sleepRequested) {
    sleepStamp = sleepRequested ? std::optional(scene.getSimulateCount()) : std::nullopt;
}

void Actor::visualize(DebugGeometryBuffer& buffer) const {
    if (const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeActorAxes); size != 0)
        buffer.addAxes(getGlobalPose(), PhVec3(1), size, kDebugAxisColors);
    if (body) {
        // Without this flag a body hides its shapes too; a static actor has no such switch.
        if (!body->getBodyFlags().has(PhBodyFlag::kDrawDebug)) return;
        visualizeBody(buffer);
    }
    for (const auto& shape : shapes) {
        if (shape->getFlag(PhShapeFlag::kVisualization).any()) shape->visualize(buffer);
    }
}

void Actor::visualizeBody(DebugGeometryBuffer& buffer) const {
    constexpr std::array<uint32_t, 3> kAxisColors{0xFF0000, 0x00FF00, 0x0000FF};
    constexpr uint32_t kLinearVelocityColor = 0xFFFFFF;
    constexpr uint32_t kAngularVelocityColor = 0;

    // The mass frame in world space: the axes, velocities and box all start from the centre of
    // mass, not the actor's origin.
    const PhMat34 frame = (body->getGlobalPose() * body->getMassLocalPose()).toMatrix();
    if (const float length = sdkParameters.getDrawingSize(PhParameter::kVisualizeBodyAxes); length > 0) {
        for (int axis = 0; axis < 3; ++axis)
            buffer.addLine(frame.t, frame.t + frame.M.column(axis) * length, kAxisColors[axis]);
    }

    const auto drawVelocity = [&](const PhVec3& velocity, PhParameter size, uint32_t color) {
        buffer.addArrow(frame.t, velocity.unit(), velocity.length(), sdkParameters.getDrawingSize(size), color);
    };
    drawVelocity(body->getLinearVelocity(), PhParameter::kVisualizeBodyLinearVelocity, kLinearVelocityColor);
    drawVelocity(body->getAngularVelocity(), PhParameter::kVisualizeBodyAngularVelocity, kAngularVelocityColor);

    // At size 1 the extents are half the sides, which is the box in its true size.
    if (const float size = sdkParameters.getDrawingSize(PhParameter::kVisualizeBodyInertia); size != 0)
        buffer.addBox({frame.t, inertiaBoxSides(*body) * (size / 2), frame.M}, wakefulnessColor(*body));
}

}  // namespace ph
