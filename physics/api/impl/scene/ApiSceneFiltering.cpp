// A scene's rules about what collides and what is reported.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/compartments/SceneManager.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

/// Passes `condition` on, and reports the call as refused if it is false.
bool require(Operation operation, bool condition, const char* reason) {
    // Reports at most once per call, so in a chain joined by `&&` only the first failing condition
    // is reported and the later ones are not evaluated.
    if (!condition) reportRefusal("Scene", operation, reason);
    return condition;
}

/// The filter of the core scene that holds both actors. Null, after a report, unless they share one within `scene`.
PairFilter* findSharedFilter(Operation operation, const ApiScene& scene, const PhActor& a, const PhActor& b) {
    Scene& coreScene = ApiActor::coreOf(a).getCoreScene();
    // Only the first actor is compared with `scene`. The second needs no such test, because
    // sharing a core scene with the first puts it in the same scene.
    const bool shared = &a.getScene() == &scene && &ApiActor::coreOf(b).getCoreScene() == &coreScene;
    if (!require(operation, shared, "Actors must not be in different compartments/scenes.")) return nullptr;
    return &coreScene.getPairFilter();
}

// The identity check comes first, since an actor paired with itself would pass the shared scene
// check.
PairFilter* findPairFilter(Operation operation, const ApiScene& scene, const PhActor& a, const PhActor& b) {
    if (!require(operation, &a != &b, "The two actor references must not reference the same actor.")) return nullptr;
    return findSharedFilter(operation, scene, a, b);
}

// Shapes are located through their actors, so two different shapes of one actor are accepted here.
PairFilter* findPairFilter(Operation operation, const ApiScene& scene, const PhShape& a, const PhShape& b) {
    if (!require(operation, &a != &b, "The two shape references must not reference the same shape.")) return nullptr;
    return findSharedFilter(operation, scene, a.getActor(), b.getActor());
}

constexpr const char* kGroupsOutOfRange = "invalid params! Groups must be <= 31!";

// Both must be below `kGroupCount`. Actor groups have a wider range and use `requireActorGroups`
// instead.
bool areGroups(uint16_t group0, uint16_t group1) {
    return group0 < kGroupCount && group1 < kGroupCount;
}

// Any value except `kNoGroup` is valid, so 500 is accepted here although it is far too large for a
// collision group.
bool requireActorGroups(uint16_t group0, uint16_t group1, const char* reportedOperation) {
    const bool valid = group0 != kNoGroup && group1 != kNoGroup;
    if (!valid) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Scene::%s: invalid params! Group must be < 0xffff!",
                           reportedOperation);
    }
    return valid;
}

// At least one side must be 1 and neither may be anything but 0 or 1: (1,0) passes, while (0,0)
// and (2,1) do not.
bool isAllowedDominance(const PhConstraintDominance& dominance) {
    constexpr std::array<PhConstraintDominance, 3> kAllowed{{{1, 1}, {1, 0}, {0, 1}}};
    return std::ranges::find(kAllowed, dominance) != kAllowed.end();
}

// Goes through the API object to the core actor, which is what the pair filter takes. The overload
// for shapes does the same.
RbActor& coreOf(const PhActor& actor) {
    return ApiActor::coreOf(actor).getCoreActor();
}

Shape& coreOf(const PhShape& shape) {
    return ApiShape::of(shape).getCoreShape();
}

}  // namespace

void ApiScene::changePairFilters(FunctionRef<void(PairFilter&)> change) {
    for (Scene* coreScene : getCoreScenes()) {
        // Each core scene is locked only for its own change, so for a moment some already have the
        // new rule while others have the old one. Callers hold the write lock, which keeps two
        // such changes from mixing.
        const std::lock_guard lock(*coreScene);
        change(coreScene->getPairFilter());
    }
}

void ApiScene::setActorPairFlags(PhActor& a, PhActor& b, PhContactPairFlags flags) {
    const WriteLockGuard guard(writeMutex, "setActorPairFlags");
    // The search reports its own refusals, and a null filter then skips the shape check, so a call
    // is reported once at most.
    PairFilter* filter = guard ? findPairFilter("setActorPairFlags", *this, a, b) : nullptr;
    if (!filter ||
        !require("setActorPairFlags", a.getNbShapes() != 0 && b.getNbShapes() != 0, "one of the actors has no shapes!"))
        return;
    // The filter must not change while a step of that core scene is using it. Waiting for the
    // scene of `a` is enough, since `b` was found to share it.
    getSceneManager().waitForStepOf(coreOf(a).getScene());
    filter->setPairFlags(coreOf(a), coreOf(b), flags);
}

PhContactPairFlags ApiScene::getActorPairFlags(const PhActor& a, const PhActor& b) const {
    const PairFilter* filter = findPairFilter("getActorPairFlags", *this, a, b);
    // Actors without shapes cannot have had flags set, so they get the empty set without a report,
    // unlike in the setter.
    if (!filter || a.getNbShapes() == 0 || b.getNbShapes() == 0) return {};
    return filter->getPairFlags(coreOf(a), coreOf(b));
}

void ApiScene::setShapePairFlags(PhShape& a, PhShape& b, PhContactPairFlags flags) {
    const WriteLockGuard guard(writeMutex, "setShapePairFlags");
    if (!guard) return;
    // Tests what is left once `kIgnorePair` is taken away. Nothing is left of an empty set either,
    // so that passes and clears the pair's flag.
    if (flags.without(PhContactPairFlag::kIgnorePair).any()) {
        return reportRefusal("Scene", "setShapePairFlags",
                             "The only permitted flag here is PH_IGNORE_PAIR. Please activate PH_NOTIFY messages at "
                             "the actor pair level (setActorPairFlags()).");
    }
    PairFilter* filter = findPairFilter("setShapePairFlags", *this, a, b);
    if (!filter) return;
    // Done after all the checks, so a refused call does not wait for a step.
    getSceneManager().waitForStepOf(coreOf(a).getScene());
    filter->setPairFlags(coreOf(a), coreOf(b), flags);
}

PhContactPairFlags ApiScene::getShapePairFlags(const PhShape& a, const PhShape& b) const {
    const PairFilter* filter = findPairFilter("getShapePairFlags", *this, a, b);
    // An empty set can mean either that no flags are set or that the pair was refused; only the
    // report tells them apart.
    return filter ? filter->getPairFlags(coreOf(a), coreOf(b)) : PhContactPairFlags();
}

uint32_t ApiScene::getNbPairs() const {
    return sumOverCoreScenes([](Scene& coreScene) { return coreScene.getPairFilter().getNbPairs(); });
}

uint32_t ApiScene::getPairFlagArray(std::span<PhPairFlag> buffer) const {
    // Also the offset of the next free entry. If the first core scene fills 4 of 10 entries, the
    // second gets the remaining 6 from entry 4 on. `subspan` needs it to stay within the buffer,
    // so no filter may return more than its span holds.
    uint32_t written = 0;
    for (const Scene* coreScene : getCoreScenes())
        written += coreScene->getPairFilter().getPairFlagArray(buffer.subspan(written));
    return written;
}

void ApiScene::setGroupCollisionFlag(uint16_t group0, uint16_t group1, bool enable) {
    const WriteLockGuard guard(writeMutex, "setGroupCollisionFlag");
    if (guard && require("setGroupCollisionFlag", areGroups(group0, group1), kGroupsOutOfRange))
        changePairFilters([&](PairFilter& filter) { filter.setGroupCollisionFlag(group0, group1, enable); });
}

bool ApiScene::getGroupCollisionFlag(uint16_t group0, uint16_t group1) const {
    // Checked before the lookup, so a group out of range never reaches the filter.
    if (areGroups(group0, group1)) return pairFilter().getGroupCollisionFlag(group0, group1);
    PhFoundationReport(PhErrorCode::kInvalidParameter, "Scene::setGroupCollisionFlag: %s", kGroupsOutOfRange);
    return false;
}

void ApiScene::setDominanceGroupPair(uint16_t group0, uint16_t group1, const PhConstraintDominance& dominance) {
    const WriteLockGuard guard(writeMutex, "setDominanceGroupPair");
    // The checks run from left to right and stop at the first failure, and no core scene is
    // changed unless all of them pass.
    if (guard && require("setDominanceGroupPair", areGroups(group0, group1), kGroupsOutOfRange) &&
        require("setDominanceGroupPair", group0 != group1,
                "invalid params! Groups must be unequal! Can't change matrix diagonal!") &&
        require("setDominanceGroupPair", isAllowedDominance(dominance),
                "invalid params! dominance must be one of (1,1), (1,0), or (0,1)!")) {
        changePairFilters([&](PairFilter& filter) { filter.setDominanceGroupPair(group0, group1, dominance); });
    }
}

PhConstraintDominance ApiScene::getDominanceGroupPair(uint16_t group0, uint16_t group1) const {
    // The caller gets a value-initialized dominance after the report.
    if (!require("getDominanceGroupPair", areGroups(group0, group1), kGroupsOutOfRange)) return {};
    return pairFilter().getDominanceGroupPair(group0, group1);
}

void ApiScene::setActorGroupPairFlags(uint16_t group0, uint16_t group1, PhContactPairFlags flags) {
    const WriteLockGuard guard(writeMutex, "setActorGroupPairFlags");
    // The lock comes first, so a call that cannot get it is not checked further.
    if (!guard || !requireActorGroups(group0, group1, "setGroupCollisionFlag")) return;
    if (flags.has(PhContactPairFlag::kIgnorePair))
        reportRefusal("Scene", "setActorGroupPairFlags", "trying to set unsupported flag; ignored");
    changePairFilters([&](PairFilter& filter) { filter.setActorGroupPairFlags(group0, group1, flags); });
}

PhContactPairFlags ApiScene::getActorGroupPairFlags(uint16_t group0, uint16_t group1) const {
    if (!requireActorGroups(group0, group1, "getGroupCollisionFlag")) return {};
    return pairFilter().getActorGroupPairFlags(group0, group1);
}

uint32_t ApiScene::getNbActorGroupPairs() const {
    // The count goes with `getActorGroupPairArray`, which reads the same filter, so it can be used
    // to size that buffer.
    return pairFilter().getNbActorGroupPairs();
}

uint32_t ApiScene::getActorGroupPairArray(std::span<PhActorGroupPair> buffer, uint32_t& iterator) const {
    // Returns before `iterator` is passed on, so an empty buffer leaves the caller's place
    // unchanged.
    if (!require("getActorGroupPairArray", !buffer.empty(), "invalid params! Must provide valid buffer!")) return 0;
    return pairFilter().getActorGroupPairArray(buffer, iterator);
}

void ApiScene::setFilterOps(PhFilterOp op0, PhFilterOp op1, PhFilterOp op2) {
    // The lambda captures the operations by reference, which is fine because `changePairFilters`
    // calls it before returning. All three are set in one call, under one lock for each core
    // scene.
    if (const WriteLockGuard guard{writeMutex, "setFilterOps"})
        changePairFilters([&](PairFilter& filter) { filter.setFilterOps(op0, op1, op2); });
}

std::array<PhFilterOp, 3> ApiScene::getFilterOps() const {
    // Read from the main core scene without a lock, like the other filter getters below.
    return pairFilter().getFilterOps();
}

void ApiScene::setFilterBool(bool value) {
    if (const WriteLockGuard guard{writeMutex, "setFilterBool"})
        changePairFilters([&](PairFilter& filter) { filter.setFilterBool(value); });
}

bool ApiScene::getFilterBool() const {
    return pairFilter().getFilterBool();
}

void ApiScene::setFilterConstant0(const PhGroupsMask& mask) {
    if (const WriteLockGuard guard{writeMutex, "setFilterConstant0"})
        changePairFilters([&](PairFilter& filter) { filter.setFilterConstant0(mask); });
}

PhGroupsMask ApiScene::getFilterConstant0() const {
    return pairFilter().getFilterConstant0();
}

void ApiScene::setFilterConstant1(const PhGroupsMask& mask) {
    if (const WriteLockGuard guard{writeMutex, "setFilterConstant1"})
        changePairFilters([&](PairFilter& filter) { filter.setFilterConstant1(mask); });
}

PhGroupsMask ApiScene::getFilterConstant1() const {
    return pairFilter().getFilterConstant1();
}

}  // namespace ph
