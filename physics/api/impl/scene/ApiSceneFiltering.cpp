// A scene's rules about what collides and what is reported.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

using Call = std::source_location;

/// Passes `condition` on, and reports the call as refused if it is false.
bool require(bool condition, const char* reason, Call call = Call::current()) {
    if (!condition) reportRefusal("Scene", reason, call);
    return condition;
}

bool requireBothIn(const Scene& scene, const Scene& ofA, const Scene& ofB, Call call) {
    return require(&ofA == &scene && &ofB == &scene, "Actors must not be in different compartments/scenes.", call);
}

bool requirePair(const Scene& scene, const RbActor& a, const RbActor& b, Call call = Call::current()) {
    return require(&a != &b, "The two actor references must not reference the same actor.", call) &&
           requireBothIn(scene, a.getScene(), b.getScene(), call);
}

bool requirePair(const Scene& scene, const Shape& a, const Shape& b, Call call = Call::current()) {
    return require(&a != &b, "The two shape references must not reference the same shape.", call) &&
           requireBothIn(scene, a.getScene(), b.getScene(), call);
}

constexpr const char* kGroupsOutOfRange = "invalid params! Groups must be <= 31!";

bool areGroups(uint16_t group0, uint16_t group1) {
    return group0 < kGroupCount && group1 < kGroupCount;
}

bool requireActorGroups(uint16_t group0, uint16_t group1, const char* reportedOperation) {
    const bool valid = group0 != kNoGroup && group1 != kNoGroup;
    if (!valid) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Scene::%s: invalid params! Group must be < 0xffff!",
                           reportedOperation);
    }
    return valid;
}

bool isAllowedDominance(const PhConstraintDominance& dominance) {
    constexpr std::array<PhConstraintDominance, 3> kAllowed{{{1, 1}, {1, 0}, {0, 1}}};
    return std::ranges::find(kAllowed, dominance) != kAllowed.end();
}

RbActor& coreOf(const PhActor& actor) {
    return ApiActor::coreOf(actor).getCoreActor();
}

Shape& coreOf(const PhShape& shape) {
    return ApiShape::of(shape).getCoreShape();
}

}  // namespace

void ApiScene::setActorPairFlags(PhActor& a, PhActor& b, PhContactPairFlags flags) {
    const WriteLockGuard guard(writeMutex);
    if (guard && requirePair(*core, coreOf(a), coreOf(b)) &&
        require(a.getNbShapes() != 0 && b.getNbShapes() != 0, "one of the actors has no shapes!")) {
        pairFilter().setPairFlags(coreOf(a), coreOf(b), flags);
    }
}

PhContactPairFlags ApiScene::getActorPairFlags(const PhActor& a, const PhActor& b) const {
    if (!requirePair(*core, coreOf(a), coreOf(b)) || a.getNbShapes() == 0 || b.getNbShapes() == 0) return {};
    return pairFilter().getPairFlags(coreOf(a), coreOf(b));
}

void ApiScene::setShapePairFlags(PhShape& a, PhShape& b, PhContactPairFlags flags) {
    const WriteLockGuard guard(writeMutex);
    if (!guard) return;
    if (flags.without(PhContactPairFlag::kIgnorePair).any()) {
        return reportRefusal("Scene",
                             "The only permitted flag here is PH_IGNORE_PAIR. Please activate PH_NOTIFY messages at "
                             "the actor pair level (setActorPairFlags()).");
    }
    Shape& coreA = coreOf(a);
    Shape& coreB = coreOf(b);
    if (requirePair(*core, coreA, coreB)) pairFilter().setPairFlags(coreA, coreB, flags);
}

PhContactPairFlags ApiScene::getShapePairFlags(const PhShape& a, const PhShape& b) const {
    const Shape& coreA = coreOf(a);
    const Shape& coreB = coreOf(b);
    return requirePair(*core, coreA, coreB) ? pairFilter().getPairFlags(coreA, coreB) : PhContactPairFlags();
}

uint32_t ApiScene::getNbPairs() const {
    return pairFilter().getNbPairs();
}

uint32_t ApiScene::getPairFlagArray(std::span<PhPairFlag> buffer) const {
    return pairFilter().getPairFlagArray(buffer);
}

void ApiScene::setGroupCollisionFlag(uint16_t group0, uint16_t group1, bool enable) {
    const WriteLockGuard guard(writeMutex);
    if (guard && require(areGroups(group0, group1), kGroupsOutOfRange))
        pairFilter().setGroupCollisionFlag(group0, group1, enable);
}

bool ApiScene::getGroupCollisionFlag(uint16_t group0, uint16_t group1) const {
    if (areGroups(group0, group1)) return pairFilter().getGroupCollisionFlag(group0, group1);
    PhFoundationReport(PhErrorCode::kInvalidParameter, "Scene::setGroupCollisionFlag: %s", kGroupsOutOfRange);
    return false;
}

void ApiScene::setDominanceGroupPair(uint16_t group0, uint16_t group1, const PhConstraintDominance& dominance) {
    const WriteLockGuard guard(writeMutex);
    if (guard && require(areGroups(group0, group1), kGroupsOutOfRange) &&
        require(group0 != group1, "invalid params! Groups must be unequal! Can't change matrix diagonal!") &&
        require(isAllowedDominance(dominance), "invalid params! dominance must be one of (1,1), (1,0), or (0,1)!")) {
        pairFilter().setDominanceGroupPair(group0, group1, dominance);
    }
}

PhConstraintDominance ApiScene::getDominanceGroupPair(uint16_t group0, uint16_t group1) const {
    if (!require(areGroups(group0, group1), kGroupsOutOfRange)) return {};
    return pairFilter().getDominanceGroupPair(group0, group1);
}

void ApiScene::setActorGroupPairFlags(uint16_t group0, uint16_t group1, PhContactPairFlags flags) {
    const WriteLockGuard guard(writeMutex);
    if (!guard || !requireActorGroups(group0, group1, "setGroupCollisionFlag")) return;
    if (flags.has(PhContactPairFlag::kIgnorePair)) reportRefusal("Scene", "trying to set unsupported flag; ignored");
    pairFilter().setActorGroupPairFlags(group0, group1, flags);
}

PhContactPairFlags ApiScene::getActorGroupPairFlags(uint16_t group0, uint16_t group1) const {
    if (!requireActorGroups(group0, group1, "getGroupCollisionFlag")) return {};
    return pairFilter().getActorGroupPairFlags(group0, group1);
}

uint32_t ApiScene::getNbActorGroupPairs() const {
    return pairFilter().getNbActorGroupPairs();
}

uint32_t ApiScene::getActorGroupPairArray(std::span<PhActorGroupPair> buffer, uint32_t& iterator) const {
    if (!require(!buffer.empty(), "invalid params! Must provide valid buffer!")) return 0;
    return pairFilter().getActorGroupPairArray(buffer, iterator);
}

void ApiScene::setFilterOps(PhFilterOp op0, PhFilterOp op1, PhFilterOp op2) {
    if (const WriteLockGuard guard{writeMutex}) pairFilter().setFilterOps(op0, op1, op2);
}

std::array<PhFilterOp, 3> ApiScene::getFilterOps() const {
    return pairFilter().getFilterOps();
}

void ApiScene::setFilterBool(bool value) {
    if (const WriteLockGuard guard{writeMutex}) pairFilter().setFilterBool(value);
}

bool ApiScene::getFilterBool() const {
    return pairFilter().getFilterBool();
}

void ApiScene::setFilterConstant0(const PhGroupsMask& mask) {
    if (const WriteLockGuard guard{writeMutex}) pairFilter().setFilterConstant0(mask);
}

PhGroupsMask ApiScene::getFilterConstant0() const {
    return pairFilter().getFilterConstant0();
}

void ApiScene::setFilterConstant1(const PhGroupsMask& mask) {
    if (const WriteLockGuard guard{writeMutex}) pairFilter().setFilterConstant1(mask);
}

PhGroupsMask ApiScene::getFilterConstant1() const {
    return pairFilter().getFilterConstant1();
}

}  // namespace ph
