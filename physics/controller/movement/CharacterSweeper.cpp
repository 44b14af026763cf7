#include "physics/controller/movement/CharacterSweeper.h"

#include <utility>

namespace ph {
namespace {

constexpr uint32_t kSlideIterations = 10;

/// The upward part of a normal below which a surface is a wall, not a slope. It only absorbs rounding.
constexpr float kWallTolerance = CharacterSweeper::kNormalRounding;

/// The radius of the ball that feels for the tread of a stair, as a share of the capsule's.
constexpr float kFeelerShare = 0.02f;

/// How steeply a slide leads away from an obstacle that has come too near.
constexpr float kLeaving = 0.01f;

/// A stride that takes no stair for a slope, in radii of the capsule.
constexpr float kShortStride = 0.25f;
constexpr float kMostStrides = 16;

/// The direction in which a blocked motion goes on, shortened to its share along the surface.
PhVec3 slideResponse(const PhVec3& direction, const PhVec3& normal) {
    return direction - normal * dot(direction, normal);
}

}  // namespace

ControllerCollisionFlags CharacterSweeper::move(const PhVec3& displacement, bool wasPlaced) {
    const bool wasPutElsewhere = wasPlaced && !geometry.isAround(volume.position);
    geometry.beginMove(volume);
    const PhVec3 side = level(displacement);
    prefetch(PhSegment{displacement - side, side + upBy(side.isZero() ? 0 : rules.stepOffset)}.bounds());
    if (wasPlaced) stepOut();
    PhVec3 wish = displacement;
    const PhVec3d unmoved = volume.position;
    // Obstacles that moved before the character was put here did so around another place.
    const ControllerCollisionFlags pressed = wasPutElsewhere ? ControllerCollisionFlags() : makeWay(wish);
    const bool jumps = displacement[volume.upAxis] > 0;
    if (!wasPutElsewhere && !jumps && volume.position == unmoved)
        sweepPass({.motion = upBy(-geometry.findSinking(volume, rules.skinWidth)), .slot = Slot::kDown}, 0);
    yielded = volume.position - unmoved;
    const PhVec3d settled = volume.position;
    const float rise = geometry.hasStaticNews() ? riseWithGround() : 0;
    if (rise > rules.skinWidth) {
        yielded += upBy(rise);
    } else if (rise > 0) {
        // The character only regains the skin below its feet. For that, it does not rise into others.
        volume.position = settled;
        sweepPass({.motion = upBy(rise), .slot = Slot::kUp});
    }

    // A character that it has just been pushed into makes way in its own next move.
    if (yielded.isZero()) partFromOthers(wish);
    const PhVec3d start = volume.position;
    if (const auto flags = runPasses(wish)) return *flags | pressed;
    volume.position = start;
    notifiesHits = false;
    ControllerCollisionFlags flags = goInShortStrides(wish);
    if (!wish.isZero()) {
        secondTry = true;
        flags = *runPasses(wish);
    }
    // A character that presses on a steep slope stands on the ground all the same.
    if (ground && world.reportHit(ground->contact, ground->path)) geometry.noteWorldMayHaveChanged();
    return flags | pressed;
}

/// A long stride up a flight of stairs may end above the edge of a stair that is too high for it, which feels like a
/// steep slope. A short one comes down on the tread before that.
ControllerCollisionFlags CharacterSweeper::goInShortStrides(PhVec3& displacement) {
    ControllerCollisionFlags flags;
    const float strides = volume.isBox() ? 0 : level(displacement).length() / (kShortStride * volume.radius);
    if (strides <= 1) return flags;
    const int count = static_cast<int>(std::ceil(std::min(strides, kMostStrides)));
    const PhVec3 stride = displacement / static_cast<float>(count);
    for (int i = 0; i < count; ++i) {
        const PhVec3d start = volume.position;
        const auto more = runPasses(stride);
        if (!more) {
            volume.position = start;
            displacement = stride * static_cast<float>(count - i);
            return flags;
        }
        flags = *more;
    }
    displacement = {};
    return flags;
}

std::optional<ControllerCollisionFlags> CharacterSweeper::runPasses(const PhVec3& displacement) {
    const float rise = std::max(displacement[volume.upAxis], 0.0f);
    const PhVec3 side = level(displacement);
    const float step = rise > 0 || secondTry || side.isZero() ? 0 : rules.stepOffset;
    Stride stride{.start = volume.position,
                  .side = side,
                  .fall = std::max(-displacement[volume.upAxis], 0.0f),
                  .climbsSteepSlopes = rules.slopeLimit == 0 || rise > 0,
                  .climbsStairs = step > 0 && !volume.isBox(),
                  .step = step};
    prefetch(PhSegment{upBy(-stride.fall), upBy(rise + step) + side}.bounds());

    ControllerCollisionFlags flags;
    flags.set(ControllerCollisionFlag::kAbove, goUp(stride, rise));
    flags.set(ControllerCollisionFlag::kSides, goSideways(stride));
    Descent descent = goDown(stride);
    if (descent.isOnShoulder) {
        volume.position = stride.start;
        stride.step = 0;
        sweepSideways(stride, false);
        descent = goDown(stride);
    }
    flags.set(ControllerCollisionFlag::kBelow, descent.collided);

    if (!descent.isSteep || (descent.rim == Rim::kOfRail && comesDownBesideRail(stride, descent))) return flags;
    if (!secondTry) return std::nullopt;
    volume.position = descent.start;
    slideDown(stride.fall);
    return flags;
}

bool CharacterSweeper::goUp(Stride& stride, float rise) {
    // A character that only walks does not report the ceiling that shortens the lift.
    const bool jumps = rise > 0;
    const Pass pass{.motion = upBy(rise + stride.step), .slot = Slot::kUp, .notifyHits = jumps && notifiesHits};
    if (!sweepPass(pass).collided) return false;
    stride.step = std::min(stride.step, (volume.position - stride.start)[volume.upAxis]);
    return jumps;
}

CharacterSweeper::PassResult CharacterSweeper::sweepSideways(const Stride& stride, bool notifyHits) {
    return sweepPass({.motion = stride.side,
                      .slot = Slot::kSide,
                      .maxIterations = kSlideIterations,
                      .notifyHits = notifyHits && notifiesHits,
                      .lift = stride.step,
                      .climbsSteepSlopes = stride.climbsSteepSlopes});
}

bool CharacterSweeper::goSideways(Stride& stride) {
    PhVec3d start = volume.position;
    const float step = stride.step;
    PassResult result = sweepSideways(stride, step == 0);
    // A door stops the lifted volume, but leaves room below. So both ways are tried before a hit is reported.
    if (result.collided && step > 0) {
        const float advance = dot(volume.position - start, stride.side) + minDistance * stride.side.length();
        volume.position = stride.start;
        stride.step = 0;
        const bool isFree = !sweepSideways(stride, false).collided;
        if (isFree || dot(volume.position - stride.start, stride.side) > advance) {
            start = stride.start;
        } else {
            stride.step = step;
        }
        volume.position = start;
        result = sweepSideways(stride, true);
    }

    // A box that heads straight for a seam may meet the hidden end of the next piece first, and take the wall for a
    // corner. Only a true corner also stops it when it keeps to the wall.
    if (volume.isBox() && result.shapeNormal && volume.position == start)
        sweepPass({.motion = slideResponse(stride.side, level(*result.shapeNormal).unit()), .slot = Slot::kSide});
    return result.collided;
}

CharacterSweeper::Descent CharacterSweeper::goDown(const Stride& stride) {
    Descent descent{.start = volume.position};
    const PassResult landing = sweepPass({.motion = upBy(-stride.fall - stride.step),
                                          .slot = Slot::kDown,
                                          .notifyHits = notifiesHits,
                                          .slidesOffControllers = true});
    descent.collided = landing.collided;
    const float upward = landing.shapeNormal ? (*landing.shapeNormal)[volume.upAxis] : 0;
    descent.isOnShoulder = stride.step > 0 && landing.othersHeight > stride.step && upward <= kWallTolerance;
    if (stride.climbsSteepSlopes || upward <= kWallTolerance || upward >= rules.slopeLimit) return descent;

    descent.isSteep = true;
    descent.normal = *landing.shapeNormal;
    // A slope that it does not walk against is no stair, but a wall that leans back and comes after it.
    const float against = -dot(descent.normal, stride.side + level(yielded));
    if (!stride.climbsStairs || against < kWallTolerance * stride.side.length()) return descent;
    // A capsule on the edge of a stair feels a steep slope too, so what counts for it is the tread, or else the ground
    // ahead. On a flight of stairs that is the next edge.
    const PhVec3d landed = std::exchange(volume.position, descent.start);
    descent.rim = findRimBelow(stride.fall + stride.step);
    descent.isSteep =
        descent.rim != Rim::kOfTread && !findsFootingAhead(stride.side.unit() * volume.radius, stride.step);
    volume.position = landed;
    return descent;
}

bool CharacterSweeper::comesDownBesideRail(const Stride& stride, const Descent& onRail) {
    volume.position = onRail.start;
    const PhVec3 aside = level(onRail.normal).unit();
    const float overlap = volume.radius * (1 - dot(aside, onRail.normal));
    sweepPass({.motion = aside * (overlap + getLeastSkin(volume)), .slot = Slot::kSide});
    if (goDown(stride).isSteep) return false;
    // The character goes back to below the rim if it stood there, or each stride would push it off the wall.
    const auto retreat = [&] { return dot(volume.position - stride.start, aside); };
    if (retreat() <= 0) return true;
    sweepPass({.motion = aside * -retreat(), .slot = Slot::kSide, .squeezes = true});
    return retreat() <= getLeastSkin(volume);  // Higher stairs keep it off.
}

CharacterSweeper::Rim CharacterSweeper::findRimBelow(float fall) {
    const int up = volume.upAxis;
    const PhVec3 down = upBy(-1);
    const auto rim = geometry.sweepAll(volume, {down, fall + rules.skinWidth}, Slot::kDown);
    if (!rim) return Rim::kNone;

    // The feeler starts clear of a tread that rises by 45 degrees, and gets down to one that falls by as much.
    const float size = volume.radius * kFeelerShare;
    const PhVec3 inward = slideResponse(-rim->normal, down).unit();
    const SweptVolume feeler{
        .kind = volume.kind, .upAxis = up, .position = rim->point + (inward * 2 - down * 5) * size, .radius = size};
    const auto top = geometry.sweepAll(feeler, {down, 6 * size}, Slot::kDown);
    if (!top || top->normal[up] < rules.slopeLimit) return Rim::kNone;
    return (rim->point - volume.position)[up] > -volume.halfSize()[up] ? Rim::kOfRail : Rim::kOfTread;
}

bool CharacterSweeper::findsFootingAhead(const PhVec3& stepAhead, float step) {
    const PassResult ahead = sweepPass({.motion = stepAhead, .slot = Slot::kSide});
    if (!ahead.swept || ahead.collided) return false;
    const PassResult below = sweepPass({.motion = upBy(-step), .slot = Slot::kSide});
    return below.swept && (!below.shapeNormal || (*below.shapeNormal)[volume.upAxis] >= rules.slopeLimit);
}

void CharacterSweeper::slideDown(float fall) {
    sweepPass({.motion = upBy(-fall), .slot = Slot::kDown, .maxIterations = kSlideIterations, .fullSlide = true},
              fall < minDistance ? fall / kSlideIterations : minDistance);
}

void CharacterSweeper::prefetch(const PhBounds3& offsets) {
    geometry.refreshCache(world, volume, volume.computeTemporalBox(offsets, rules.skinWidth));
}

CharacterSweeper::PassResult CharacterSweeper::sweepPass(const Pass& pass, float shortestMotion) {
    PassResult result;
    PhVec3 motion = pass.motion;
    PhVec3 lastNormal;
    const float skin = pass.squeezes ? getLeastSkin(volume) : rules.skinWidth;
    uint32_t maxIterations = pass.maxIterations;
    for (uint32_t iteration = 0; iteration < maxIterations; ++iteration) {
        // A slide that turns against the wish would make the character tremble in a corner.
        const SweepPath path = SweepPath::fromMotion(motion);
        if (path.length < shortestMotion || !(dot(path.direction, pass.motion) > 0) || world.hasMoveEnded()) break;

        result.swept = true;
        prefetch(PhSegment{{}, motion}.bounds());
        const SweepPath reach{path.direction, path.length + skin};
        const auto contact = pass.lift > 0 ? geometry.sweepLifted(volume, reach, pass.lift)
                                           : geometry.sweepAll(volume, reach, pass.slot, pass.obstacles, pass.passed);
        if (!contact) {
            volume.position = volume.position + motion;
            break;
        }

        if (contact->shape) result.shapeNormal = contact->normal;
        if (contact->controller) result.othersHeight = contact->height;
        if (contact->controller && pass.slidesOffControllers && !result.collided) maxIterations = kSlideIterations;
        result.collided = true;
        if (pass.notifyHits && world.reportHit(*contact, path)) geometry.noteWorldMayHaveChanged();

        const float advance = std::max(contact->distance - skin, 0.0f);
        volume.position = volume.position + path.direction * advance;

        const float upward = contact->normal[volume.upAxis];
        if (!notifiesHits && pass.slot == Slot::kDown && upward >= rules.slopeLimit) ground = {*contact, path};
        // There it stands. Off another's head it slides on.
        if (pass.fullSlide && contact->shape && upward >= rules.slopeLimit) break;
        const bool isWall = !pass.fullSlide && upward < rules.slopeLimit &&
                            (secondTry || (!pass.climbsSteepSlopes && upward > kWallTolerance));
        const PhVec3 normal = isWall ? level(contact->normal).unit() : contact->normal;
        PhVec3 slide = slideResponse(path.direction, normal);
        if (pass.fullSlide) slide = slide.unit();
        // Between a low ceiling and the ground, say, only the crease is free.
        if (dot(slide, lastNormal) < -kNormalRounding) {
            const PhVec3 crease = cross(normal, lastNormal).unit();
            slide = crease * dot(path.direction, crease);
        }
        lastNormal = normal;
        // A slide that was lifted brings the feet nearer to the lower edge of a wall that leans back.
        if (contact->distance == 0) slide += normal * (kLeaving * slide.length());
        motion = slide * (path.length - advance);
    }
    return result;
}

}  // namespace ph
