#include "physics/scene/pairs/PairFilter.h"

#include "physics/scene/Parameters.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/graph/FwScene.h"
#include "physics/scene/joints/JointSet.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {
namespace {

constexpr bool testBit(uint32_t word, uint16_t bit) {
    return bit < kGroupCount && (word >> bit & 1) != 0;
}

constexpr uint32_t withBit(uint32_t word, uint16_t bit, bool on) {
    return on ? word | 1u << bit : word & ~(1u << bit);
}

uint32_t applyToWord(PhFilterOp op, const PhGroupsMask& a, const PhGroupsMask& b, size_t word) {
    switch (op) {
        case PhFilterOp::kAnd: return a[word] & b[word];
        case PhFilterOp::kOr: return a[word] | b[word];
        case PhFilterOp::kXor: return a[word] ^ b[word];
        case PhFilterOp::kNand: return ~(a[word] & b[word]);
        case PhFilterOp::kNor: return ~(a[word] | b[word]);
        case PhFilterOp::kNxor: return ~(a[word] ^ b[word]);
        case PhFilterOp::kSwapAnd: return a[word] & b[(word + 2) % 4];
    }
    return 0;
}

PhGroupsMask applyOp(PhFilterOp op, const PhGroupsMask& a, const PhGroupsMask& b) {
    PhGroupsMask result;
    for (size_t word = 0; word < result.size(); ++word) result[word] = applyToWord(op, a, b, word);
    return result;
}

/// Nothing else matters about a pair that is ignored.
PhContactPairFlags effective(PhContactPairFlags flags) {
    return flags.has(PhContactPairFlag::kIgnorePair) ? PhContactPairFlag::kIgnorePair : flags;
}

template <typename T>
void setAt(PhArray<T*>& table, uint32_t id, T* object) {
    if (id >= table.size()) table.resize(id + 1);
    table[id] = object;
}

bool isDisabled(const Shape& shape) {
    return shape.getFlags().has(PhShapeFlag::kDisableCollision) ||
           shape.getActor().getActorFlags().has(PhActorFlag::kDisableCollision);
}

/// Only a shape that can be pushed, or one that reports overlaps, makes a pair worth having.
bool reactsToOthers(const Shape& shape) {
    return shape.isTrigger() || (shape.getBody() != nullptr && !shape.getBody()->isKinematic());
}

bool areJointedApart(const Shape& a, const Shape& b) {
    return a.getBody() != nullptr && b.getBody() != nullptr && sdkParameters.isOn(PhParameter::kFilterJointedPairs) &&
           jointDisablesCollision(*a.getBody(), *b.getBody());
}

}  // namespace

PairFilter::PairFilter(const FwScene& scene, bool collisionsEnabled) : fwScene(scene), enabled(collisionsEnabled) {
    groupMatrix.fill(kAllGroups);
    for (uint32_t group = 0; group < kGroupCount; ++group) {
        dominanceTable[group] = {kAllGroups >> (kGroupCount - 1 - group), kAllGroups << group};
    }
}

bool PairFilter::shouldCollide(const Shape& a, const Shape& b) const {
    if (!enabled || isDisabled(a) || isDisabled(b)) return false;
    if (!getGroupCollisionFlag(a.getGroup(), b.getGroup())) return false;
    if (!reactsToOthers(a) && !reactsToOthers(b)) return false;
    if (!filterGroupsMasks(a.getGroupsMask(), b.getGroupsMask())) return false;
    if (areJointedApart(a, b)) return false;
    return !(getPairFlags(a, b) | getPairFlags(a.getActor(), b.getActor())).has(PhContactPairFlag::kIgnorePair);
}

bool PairFilter::filterGroupsMasks(const PhGroupsMask& a, const PhGroupsMask& b) const {
    const PhGroupsMask result =
        applyOp(filterOps[2], applyOp(filterOps[0], a, filterConstant0), applyOp(filterOps[1], b, filterConstant1));
    return (result != PhGroupsMask{}) == filterBool;
}

void PairFilter::copyRulesFrom(const PairFilter& source) {
    setGroupCollisionMatrix(source.groupMatrix);
    setDominanceTable(source.dominanceTable);
    for (const auto& [a, b, bits] : source.actorGroupPairFlags.getEntries()) {
        setActorGroupPairFlags(static_cast<uint16_t>(a), static_cast<uint16_t>(b), PhContactPairFlags::fromBits(bits));
    }
    change(filterOps, source.filterOps);
    setFilterBool(source.filterBool);
    setFilterConstant0(source.filterConstant0);
    setFilterConstant1(source.filterConstant1);
}

void PairFilter::setGroupCollisionFlag(uint16_t group0, uint16_t group1, bool enable) {
    change(groupMatrix[group0], withBit(groupMatrix[group0], group1, enable));
    change(groupMatrix[group1], withBit(groupMatrix[group1], group0, enable));
}

bool PairFilter::getGroupCollisionFlag(uint16_t group0, uint16_t group1) const {
    return group0 == kNoGroup || group1 == kNoGroup || testBit(groupMatrix[group0], group1);
}

void PairFilter::setDominanceGroupPair(uint16_t group0, uint16_t group1, const PhConstraintDominance& dominance) {
    const auto setRow = [this](uint16_t row, uint16_t bit, float own, float other) {
        auto& masks = dominanceTable[row];
        change(masks, {withBit(masks[0], bit, own != 0), withBit(masks[1], bit, other != 0)});
    };
    setRow(group0, group1, dominance.dominance0, dominance.dominance1);
    setRow(group1, group0, dominance.dominance1, dominance.dominance0);
}

PhConstraintDominance PairFilter::getDominanceGroupPair(uint16_t group0, uint16_t group1) const {
    // The API lets no actor into a group beyond the table. One that is there all the same has no rank.
    if (group0 >= kGroupCount || group1 >= kGroupCount) return {};
    const auto& masks = dominanceTable[group0];
    return {testBit(masks[0], group1) ? 1.0f : 0.0f, testBit(masks[1], group1) ? 1.0f : 0.0f};
}

void PairFilter::setPairFlags(Shape& a, Shape& b, PhContactPairFlags flags) {
    shapePairFlags.set(a.getShapeId(), b.getShapeId(), flags);
    a.markInteractions(&b);
}

void PairFilter::setPairFlags(RbActor& a, RbActor& b, PhContactPairFlags flags) {
    actorPairFlags.set(a.getActorId(), b.getActorId(), flags);
    a.markInteractions(DirtyBit::kSettings, &b);
}

PhContactPairFlags PairFilter::getPairFlags(const Shape& a, const Shape& b) const {
    return effective(shapePairFlags.get(a.getShapeId(), b.getShapeId()));
}

PhContactPairFlags PairFilter::getPairFlags(const RbActor& a, const RbActor& b) const {
    return effective(actorPairFlags.get(a.getActorId(), b.getActorId()));
}

void PairFilter::removePairFlags(const Shape& shape) {
    shapePairFlags.removeAllOf(shape.getShapeId());
}

void PairFilter::removePairFlags(const RbActor& actor) {
    actorPairFlags.removeAllOf(actor.getActorId());
}

uint32_t PairFilter::getPairFlagArray(std::span<PhPairFlag> buffer) const {
    PhArray<PhShape*> shapesById;
    PhArray<PhActor*> actorsById;
    for (const FwActor* listed : fwScene.getActors()) {
        const auto& actor = static_cast<const RbActor&>(*listed);
        setAt(actorsById, actor.getActorId(), actor.getOwner());
        for (const auto& shape : actor.getShapes()) setAt(shapesById, shape->getShapeId(), shape->getPublicShape());
    }

    uint32_t written = 0;
    const auto write = [&](const PhPairFlag& record) {
        if (written < buffer.size()) buffer[written++] = record;
    };
    for (const auto& [a, b, bits] : shapePairFlags.getEntries()) {
        write({.shapes = {shapesById[a], shapesById[b]}, .flags = PhContactPairFlags::fromBits(bits)});
    }
    for (const auto& [a, b, bits] : actorPairFlags.getEntries()) {
        write({.actors = {actorsById[a], actorsById[b]},
               .flags = PhContactPairFlags::fromBits(bits) | PhContactPairFlag::kActorPair});
    }
    return written;
}

void PairFilter::setActorGroupPairFlags(uint16_t group0, uint16_t group1, PhContactPairFlags flags) {
    actorGroupPairFlags.insert(group0, group1, flags.bits());
    rulesChanged = true;
}

PhContactPairFlags PairFilter::getActorGroupPairFlags(uint16_t group0, uint16_t group1) const {
    const PhPairHashMap::Entry* entry = actorGroupPairFlags.find(group0, group1);
    return PhContactPairFlags::fromBits(entry != nullptr ? entry->value : 0);
}

uint32_t PairFilter::getActorGroupPairArray(std::span<PhActorGroupPair> buffer, uint32_t& iterator) const {
    uint32_t written = 0;
    for (; iterator < actorGroupPairFlags.size() && written < buffer.size(); ++iterator) {
        const auto& [a, b, bits] = actorGroupPairFlags.getEntries()[iterator];
        buffer[written++] = {static_cast<uint16_t>(a), static_cast<uint16_t>(b), PhContactPairFlags::fromBits(bits)};
    }
    return written;
}

}  // namespace ph
