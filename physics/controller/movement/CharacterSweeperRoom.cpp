// How a character makes way for obstacles that move into it, and finds room to grow.

#include <span>
#include <vector>

#include "physics/controller/movement/CharacterSweeper.h"

namespace ph {
namespace {

/// The upward part of a normal from which on a surface lifts a character, rather than pushes it aside.
constexpr float kLeastLift = 0.5f;

constexpr float kCoreShare = 0.5f;

/// To get clear of several walls that stand at an angle.
constexpr int kWayOutRounds = 8;

/// The cosine between the normals of two walls from which on no way leads out between them but along both.
constexpr float kParallelWalls = 0.99f;

/// How far overlapping characters part in a move, in radii.
constexpr float kPartingStep = 1.0f / 16;

constexpr int kRoomTries = 3;
/// How far a character steps aside for room, in diagonals of its growth. From a very acute corner it would leap.
constexpr float kFarthestAside = 2;
constexpr int kHeadings = 8;
/// So much farther must be felt to find a wall halfway between two headings.
constexpr float kHeadingSlack = 1.1f;

/// A way that goes as far along each of the pushes as that is long. In an acute corner it is longer than both.
PhVec3 findWayOut(std::span<const PhVec3> pushes) {
    PhVec3 way;
    for (int round = 0; round < kWayOutRounds; ++round) {
        for (const PhVec3& push : pushes) {
            const PhVec3 direction = push.unit();
            way += direction * std::max(push.length() - dot(way, direction), 0.0f);
        }
    }
    return way;
}

}  // namespace

bool CharacterSweeper::isGround(const PhVec3& normal) const {
    return normal[volume.upAxis] >= std::max(rules.slopeLimit, kLeastLift);
}

/// The gap that is left between a character and a surface that it makes way for.
float CharacterSweeper::getGap(const PhVec3& normal) const {
    return isGround(normal) ? rules.skinWidth * normal[volume.upAxis] : 0;
}

PhVec3 CharacterSweeper::getOutOf(const PhVec3& normal, float depth) const {
    return isGround(normal) ? upBy(depth / normal[volume.upAxis]) : normal * depth;
}

/// A wall that leans back pushes along the ground. Along its normal it would lift a character before it higher and
/// higher, and in the end over it. Only between walls that lean apart the way out is up.
PhVec3 CharacterSweeper::findWayAside(std::span<const PhVec3> pushes) const {
    std::vector<PhVec3> asides(pushes.begin(), pushes.end());
    for (PhVec3& push : asides) {
        const PhVec3 aside = level(push);
        const float share = dot(aside, aside) / dot(push, push);
        if (share > kLeastLift) push = aside / share;
    }
    const PhVec3 way = findWayOut(asides);
    const float tolerance = geometry.getInset(volume);
    const bool isOut = std::ranges::all_of(
        asides, [&](const PhVec3& push) { return dot(way, push.unit()) > push.length() - tolerance; });
    return isOut ? way : findWayOut(pushes);
}

PhVec3 CharacterSweeper::findPush(const SweptContact& contact, float approach) const {
    const bool isLifted = isGround(contact.normal);
    if (!isLifted && contact.shape && isLooseBody(*contact.shape)) return {};
    // Without some room to it, rounding would soon have a turning wall overlap the character, and let it through.
    const float way = isLifted ? std::min(getGap(contact.normal) - contact.distance, approach)
                               : getLeastSkin(volume) - contact.distance;
    // An obstacle that would have to throw it farther than its own length has jumped over it. Two characters that push
    // each other farther than they are wide would leapfrog for ever.
    const float farthest = contact.controller ? 2 * volume.reachAlong(contact.normal) : volume.getLength();
    return way > 0 && way < farthest ? getOutOf(contact.normal, way) : PhVec3();
}

ControllerCollisionFlags CharacterSweeper::makeWay(PhVec3& displacement) {
    const PhVec3d start = volume.position;
    const auto findRest = [&](const SweptContact& contact, float approach) {
        return findPush(contact, approach - dot(volume.position - start, contact.normal));
    };
    bool isBlocked = false;
    // Where the way out leads along another obstacle, or is blocked, there may be more to do.
    for (int round = 0; round < kWayOutRounds; ++round) {
        PhVec3 wayOut;
        std::vector<PhVec3> pushes;
        std::vector<const PhShape*> passed;  // Thin and fast, they are beyond it already, and not to stop it there.
        geometry.visitPushes(volume, rules.skinWidth, [&](const auto&, const SweptContact& contact, float approach) {
            const PhVec3 push = findRest(contact, approach);
            if (!push.isZero()) {
                pushes.push_back(push);
                if (-contact.distance > 2 * volume.reachAlong(contact.normal)) passed.push_back(contact.shape);
                wayOut = round == 0 ? findWayAside(pushes) : findWayOut(pushes);
            }
            return wayOut;
        });
        // Between two walls that close on it there is no way out: it would leave one through the other.
        if (std::ranges::any_of(
                pushes, [&](const PhVec3& push) { return dot(wayOut.unit(), push.unit()) < -kParallelWalls; })) {
            isBlocked = true;
            break;
        }
        // Other characters make way in turn, in their next moves.
        isBlocked = !pushes.empty() && sweepPass({.motion = wayOut,
                                                  .slot = Slot::kUp,
                                                  .maxIterations = 3,
                                                  .obstacles = Obstacles::kShapes,
                                                  .passed = passed,
                                                  .squeezes = std::abs(wayOut.unit()[volume.upAxis]) < kLeastLift},
                                                 0)
                                           .collided;
        if (pushes.size() <= 1 && !isBlocked) break;
    }
    if (volume.position == start && !isBlocked) return {};
    // Round an edge, the way out is shorter than the push along the normal. So it comes back to the obstacle.
    if (!isBlocked) {
        const PhVec3 back = start - volume.position;
        sweepPass({.motion = back, .slot = Slot::kUp, .squeezes = std::abs(back.unit()[volume.upAxis]) < kLeastLift});
    }

    // A character that goes along with a lift is not carried twice. One that also falls is to feel the ground.
    const PhVec3 carried = volume.position - start;
    const PhVec3 along = carried.unit();
    const float wished = std::max(dot(displacement, along), 0.0f);
    const bool isLifted = along[volume.upAxis] > kLeastLift && wished > 0;
    displacement -= along * (isLifted ? carried.length() : std::min(wished, carried.length()));

    ControllerCollisionFlags pressed;
    if (!isBlocked) return pressed;
    geometry.visitPushes(volume, rules.skinWidth, [&](const auto& former, const auto& contact, float approach) {
        const PhVec3 push = findRest(contact, approach);
        const PhVec3 direction = push.unit();
        if (!direction.isZero() && contact.distance <= 0) geometry.holdPlace(former);
        const float against = -dot(displacement, direction);
        if (against > 0) {
            displacement += direction * against;
            const float upward = direction[volume.upAxis];
            pressed |= upward > kLeastLift    ? ControllerCollisionFlag::kBelow
                       : upward < -kLeastLift ? ControllerCollisionFlag::kAbove
                                              : ControllerCollisionFlag::kSides;
        }
        return push;
    });
    return pressed;
}

bool CharacterSweeper::resizeTo(const SweptVolume& wanted, bool mustFit) {
    const PhVec3d start = volume.position;
    const PhVec3 growth = maximum(wanted.halfSize() - volume.halfSize(), {});
    const float farthest = kFarthestAside * level(growth).length();
    const float highest = kFarthestAside * growth.length() + rules.skinWidth;  // Or it would leap onto a crowd.
    for (int tries = 0; !volume.hasSizeOf(wanted); ++tries) {
        const float tolerance = geometry.getInset(volume) / 2;
        const Room room = findRoom(wanted, mustFit);
        if (room.shift.length() <= tolerance && (!mustFit || room.lacking <= tolerance)) break;
        if (tries < kRoomTries) sweepPass({.motion = room.shift, .slot = Slot::kUp}, 0);
        const PhVec3 way = volume.position - start;
        const bool isThrown = level(way).length() > farthest || way[volume.upAxis] > highest;
        if (tries == kRoomTries || isThrown) {
            volume.position = start;
            return false;
        }
    }
    volume.setSize(wanted);
    return true;
}

/// Finds the way out by growing again from its core. It passes through a shape that has got that deep. Where the place
/// is too narrow, it ends in the middle: it is there already, and must not fall through the floor.
void CharacterSweeper::stepOut() {
    const SweptVolume placed = volume;
    volume.extents *= kCoreShare;
    volume.radius *= kCoreShare;
    volume.height *= kCoreShare;
    if (!resizeTo(placed, false)) volume = placed;
}

/// Sweeps pass through obstacles that they begin in, so characters pressed into each other would stay so.
void CharacterSweeper::partFromOthers(PhVec3& displacement) {
    // A character that stands keeps its place, and one that goes farther than its length at once is put elsewhere.
    const float stride = level(displacement).length();
    if (volume.isBox() || stride < geometry.getInset(volume) || stride > volume.getLength()) return;
    const PhVec3 way = geometry.findWayOutOfOthers(volume).unit();
    if (way.isZero()) return;
    displacement += way * std::max(-dot(displacement, way), 0.0f);
    sweepPass({.motion = way * (kPartingStep * volume.radius), .slot = Slot::kSide});
}

/// Lifts its feet for a terrain that was raised, or a block that has appeared. Returns by how much.
float CharacterSweeper::riseWithGround() {
    const PhVec3d start = volume.position;
    sweepPass({.motion = upBy(rules.stepOffset), .slot = Slot::kUp, .obstacles = Obstacles::kStatic});
    const PhVec3d lifted = volume.position;
    Pass down{.motion = start - lifted, .slot = Slot::kDown, .obstacles = Obstacles::kStatic};
    const PassResult landing = sweepPass(down);
    if (landing.shapeNormal && !isGround(*landing.shapeNormal)) {
        // A wall that pushes is nearer than a skin. That is no reason to climb one that leans back.
        volume.position = lifted;
        down.squeezes = true;
        sweepPass(down);
    }
    const float rise = (volume.position - start)[volume.upAxis];
    if (rise >= minDistance) return rise;
    volume.position = start;
    return 0;
}

CharacterSweeper::Room CharacterSweeper::findRoom(const SweptVolume& wanted, bool mustFit) {
    const PhVec3 growth = maximum(wanted.halfSize() - volume.halfSize(), {});
    const PhVec3 margin = (growth + PhVec3(rules.skinWidth)) * 2;
    prefetch(PhBounds3{-margin, margin});

    const bool widens = !level(growth).isZero();
    Room room;
    PhVec3& shift = room.shift;
    struct Wall {
        PhVec3 normal;
        float depth;  ///< How far the grown volume would be in it.
    };
    std::vector<Wall> walls;
    const auto feel = [&](const PhVec3& direction) {
        const auto growthAlong = [&](const PhVec3& d) { return wanted.reachAlong(d) - volume.reachAlong(d); };
        if (growthAlong(direction) <= 0) return;
        const SweepPath path{direction, (growthAlong(direction) + rules.skinWidth) * kHeadingSlack};
        if (const auto contact = geometry.sweepAll(volume, path, Slot::kUp)) {
            const PhVec3& normal = contact->normal;
            const float distance = -contact->distance * dot(direction, normal);
            room.lacking = std::max(room.lacking, growthAlong(normal) - distance);
            walls.push_back({normal, growthAlong(normal) + getGap(normal) - distance});
            // The way out of one wall may lead into another, as in an acute corner.
            for (int round = 0; round < kWayOutRounds; ++round) {
                for (const auto& [facing, depth] : walls) {
                    const float lacking = std::max(depth - dot(shift, facing), 0.0f);
                    // A character that only stands up does not step aside.
                    shift += widens ? getOutOf(facing, lacking) : upBy(lacking / facing[volume.upAxis]);
                }
            }
            // Between a slope and a roof that come together there is no way out, but a longer one with every round.
            shift *= std::min(wanted.getLength() / shift.length(), 1.0f);
        }
    };
    const PhVec3 ahead = PhVec3::unitAxis((volume.upAxis + 1) % 3);
    const PhVec3 aside = PhVec3::unitAxis((volume.upAxis + 2) % 3);
    for (int i = 0; widens && i < kHeadings; ++i) {
        const float angle = 2 * kPi * static_cast<float>(i) / kHeadings;
        const PhVec3 heading = ahead * std::cos(angle) + aside * std::sin(angle);
        feel(heading);
        if (!mustFit) continue;
        // An edge may lie where neither the level headings nor the upright ones lead.
        feel((heading + upBy(1)).unit());
        feel((heading - upBy(1)).unit());
    }
    feel(upBy(1));
    feel(upBy(-1));
    return room;
}

}  // namespace ph
