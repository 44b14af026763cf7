#pragma once

#include <span>
#include <utility>

#include "physics/foundation/containers/PairHashMap.h"
#include "physics/scene/PublicTypes.h"
#include "physics/scene/pairs/PairFlagTable.h"

namespace ph {

class FwScene;
class RbActor;
class Shape;

/// The scene's rules about which shapes collide, which pairs are reported and which side is pushed. All tables are
/// symmetric. A change reaches the pairs that already exist at the next substep. Groups are not checked here.
class PairFilter {
public:
    using GroupMatrix = std::array<uint32_t, kGroupCount>;
    using DominanceTable = std::array<std::array<uint32_t, 2>, kGroupCount>;

    /// At first everything collides, and a lower dominance group is not pushed by a higher one.
    PairFilter(const FwScene& scene, bool collisionsEnabled);

    /// The one decision about two shapes whose bounds overlap.
    bool shouldCollide(const Shape& a, const Shape& b) const;

    void setGroupCollisionFlag(uint16_t group0, uint16_t group1, bool enable);
    /// Always true with `kNoGroup`.
    bool getGroupCollisionFlag(uint16_t group0, uint16_t group1) const;
    /// One bit for each group that collides with this one.
    uint32_t getGroupCollisionRow(uint16_t group) const { return group == kNoGroup ? kAllGroups : groupMatrix[group]; }
    const GroupMatrix& getGroupCollisionMatrix() const { return groupMatrix; }
    void setGroupCollisionMatrix(const GroupMatrix& matrix) { change(groupMatrix, matrix); }

    void setDominanceGroupPair(uint16_t group0, uint16_t group1, const PhConstraintDominance& dominance);
    PhConstraintDominance getDominanceGroupPair(uint16_t group0, uint16_t group1) const;
    const DominanceTable& getDominanceTable() const { return dominanceTable; }
    void setDominanceTable(const DominanceTable& table) { change(dominanceTable, table); }

    /// No flags removes the entry. The getters answer with `kIgnorePair` alone when it is among the flags.
    void setPairFlags(Shape& a, Shape& b, PhContactPairFlags flags);
    void setPairFlags(RbActor& a, RbActor& b, PhContactPairFlags flags);
    PhContactPairFlags getPairFlags(const Shape& a, const Shape& b) const;
    PhContactPairFlags getPairFlags(const RbActor& a, const RbActor& b) const;
    void removePairFlags(const Shape& shape);
    void removePairFlags(const RbActor& actor);

    uint32_t getNbPairs() const { return static_cast<uint32_t>(shapePairFlags.size() + actorPairFlags.size()); }
    /// Copies as many entries as fit, those of shapes first, and returns their number.
    uint32_t getPairFlagArray(std::span<PhPairFlag> buffer) const;

    void setActorGroupPairFlags(uint16_t group0, uint16_t group1, PhContactPairFlags flags);
    PhContactPairFlags getActorGroupPairFlags(uint16_t group0, uint16_t group1) const;
    uint32_t getNbActorGroupPairs() const { return static_cast<uint32_t>(actorGroupPairFlags.size()); }
    /// Copies entries from position `iterator` on, advances it and returns how many were copied.
    uint32_t getActorGroupPairArray(std::span<PhActorGroupPair> buffer, uint32_t& iterator) const;

    /// Passes when `op2(op0(a, constant0), op1(b, constant1)) != 0` equals the filter's boolean.
    bool filterGroupsMasks(const PhGroupsMask& a, const PhGroupsMask& b) const;
    void setFilterOps(PhFilterOp op0, PhFilterOp op1, PhFilterOp op2) { change(filterOps, {op0, op1, op2}); }
    const std::array<PhFilterOp, 3>& getFilterOps() const { return filterOps; }
    void setFilterBool(bool value) { change(filterBool, value); }
    bool getFilterBool() const { return filterBool; }
    void setFilterConstant0(const PhGroupsMask& mask) { change(filterConstant0, mask); }
    const PhGroupsMask& getFilterConstant0() const { return filterConstant0; }
    void setFilterConstant1(const PhGroupsMask& mask) { change(filterConstant1, mask); }
    const PhGroupsMask& getFilterConstant1() const { return filterConstant1; }

    /// Takes over the rules for all pairs, but not the flags of single ones.
    void copyRulesFrom(const PairFilter& source);

    /// For anything else that the pairs have taken over from the scene.
    void refreshPairs() { rulesChanged = true; }
    /// Whether a rule for all pairs changed since the last call.
    bool takeRulesChanged() { return std::exchange(rulesChanged, false); }

private:
    template <typename T>
    void change(T& setting, const T& value) {
        if (std::exchange(setting, value) != value) rulesChanged = true;
    }

    const FwScene& fwScene;
    bool enabled;
    bool rulesChanged = false;
    GroupMatrix groupMatrix;
    DominanceTable dominanceTable;  ///< Per group, one bit per other group for each side of the pair.
    PairFlagTable shapePairFlags;
    PairFlagTable actorPairFlags;
    PhPairHashMap actorGroupPairFlags;
    std::array<PhFilterOp, 3> filterOps{};
    bool filterBool = false;
    PhGroupsMask filterConstant0{};
    PhGroupsMask filterConstant1{};
};

}  // namespace ph
