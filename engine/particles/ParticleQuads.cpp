/*
 * Turns particles into camera-space vertices, four for each, in the caller's array.
 * `BuildParticleQuads` picks a corner function by render mode, and `WriteQuads` runs it over the
 * particles and adds colour and tile coordinates. `QuadShaper` holds the camera values that the
 * modes share, among them a width limit that depends on distance. `SortParticlesByDepth` is a
 * separate step, which has to come before building if the quads are to be in order from back to
 * front.
 */
#include "engine/particles/ParticleQuads.h"

#include "base/memory/FrameVector.h"
#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

/// Below this squared length a vector has no direction.
constexpr float kTinySquared = 0.00001f;
/// Keeps a particle's death within the last frame.
constexpr float kFrameMargin = 0.999f;

using Quad = std::array<Vector3f, 4>;

/// The corners of a particle's quad in camera space, for each mode.
class QuadShaper {
public:
    // The width limit is a straight line over distance: `widthPerDistance` 2, `widthAtEye` 0 and
    // `maxParticleSize` 0.5 allow a width of 3 at distance 3.
    QuadShaper(const ParticleLook& look, const ParticleView& view)
        : m_Look(look),
          m_ToCamera(view.toCamera),
          m_CameraDrift(view.cameraVelocity * look.cameraVelocityScale),
          m_LimitAtEye(view.widthAtEye * look.maxParticleSize),
          m_LimitPerDistance(view.widthPerDistance * look.maxParticleSize) {}

    Quad Billboard(const Particle& particle) const {
        const Vector3f centre = m_ToCamera.MultiplyPoint3(particle.position);
        const float half = GetHalfSize(particle, centre.z);
        return Square(centre, {half, 0, 0}, {0, half, 0}, particle.rotation);
    }

    /// `right` and `up` are in camera space.
    Quad OnAxes(const Particle& particle, const Vector3f& right, const Vector3f& up) const {
        const Vector3f centre = m_ToCamera.MultiplyPoint3(particle.position);
        // Takes the limit at the farthest depth that a corner can reach, so a quad whose centre is
        // just behind the eye, but which extends in front of it, does not vanish.
        const float half = GetHalfSize(particle, centre.z - kHalfQuadDiagonal * particle.size);
        return Square(centre, right * half, up * half, particle.rotation);
    }

    Quad StreakForward(const Particle& particle) const {
        const Vector3f start = m_ToCamera.MultiplyPoint3(particle.position);
        const Vector3f end = m_ToCamera.MultiplyPoint3(particle.position + GetStreak(particle));
        Vector3f along = {end.x - start.x, end.y - start.y, 0};
        // A streak straight along the view has no direction on the screen. The x axis stands in,
        // so that `Normalize` does not divide by zero.
        if (SqrMagnitude(along) < kTinySquared) along = Vector3f::kXAxis;
        return Ribbon(particle, start, end, Normalize({-along.y, along.x, 0}));
    }

    Quad StreakBackward(const Particle& particle) const {
        const Vector3f head = m_ToCamera.MultiplyPoint3(particle.position);
        const Vector3f tail = m_ToCamera.MultiplyPoint3(particle.position - GetStreak(particle));
        // The ribbon has to face the viewer: with perspective the line of sight runs from the eye
        // to the head, without it straight down the z axis.
        const Vector3f sight = m_LimitPerDistance != 0 ? head : -Vector3f::kZAxis;
        const Vector3f across = Cross(sight, head - tail);
        return Ribbon(particle, head, tail, NormalizeSafe({across.x, across.y, 0}));
    }

private:
    /// Turned clockwise.
    static Quad Square(const Vector3f& centre, const Vector3f& right, const Vector3f& up, float rotation) {
        Vector3f toTopRight = right + up;
        Vector3f toBottomRight = right - up;
        if (rotation != 0) {
            const float cosine = std::cos(rotation);
            const float sine = std::sin(rotation);
            // Kept apart because the next line still needs the old `toTopRight`. A quarter turn
            // carries (1, 1) to (1, -1), where the bottom right corner was.
            const Vector3f turned = toTopRight * cosine + toBottomRight * sine;
            toBottomRight = toBottomRight * cosine - toTopRight * sine;
            toTopRight = turned;
        }
        // Top left, top right, bottom right, bottom left: the order that the tile coordinates in
        // `WriteQuads` rely on.
        return {centre - toBottomRight, centre + toTopRight, centre + toBottomRight, centre - toTopRight};
    }

    /// Each end has the width of its own distance, so a streak past the eye tapers.
    Quad Ribbon(const Particle& particle, const Vector3f& start, const Vector3f& end, const Vector3f& side) const {
        const Vector3f atStart = side * GetHalfSize(particle, start.z);
        const Vector3f atEnd = side * GetHalfSize(particle, end.z);
        return {start + atStart, end + atEnd, end - atEnd, start - atStart};
    }

    /// The camera looks down the negative z axis. A particle behind it has no width.
    float GetHalfSize(const Particle& particle, float z) const {
        return std::min(particle.size, std::max(0.0f, m_LimitAtEye - z * m_LimitPerDistance)) * 0.5f;
    }

    Vector3f GetStreak(const Particle& particle) const {
        return m_Look.GetStreak(particle.velocity - m_CameraDrift, particle.size);
    }

    ParticleLook m_Look;
    Matrix4x4f m_ToCamera;
    Vector3f m_CameraDrift;
    float m_LimitAtEye;
    // Zero in a view without perspective, where the limit does not depend on depth.
    float m_LimitPerDistance;
};

/// The tile that a particle shows at its age.
Rectf GetTile(const UVAnimation& animation, uint32_t frameCount, const Particle& particle) {
    // A particle starts with a little spare energy.
    const float lifeLeft = std::min(particle.energy / particle.startEnergy, 1.0f);
    const float framesInLife = static_cast<float>(frameCount) * animation.cycles * kFrameMargin;
    // With 8 frames and one cycle 7.992 frames pass: half a life shows frame 3 and its end frame
    // 7. Without the margin the end would reach 8 and wrap to frame 0.
    return animation.GetFrameRect(SaturatingCast<uint32_t>(framesInLife * (1 - lifeLeft)) % frameCount);
}

// `vertices` must have room for four per particle. The shape is a template argument, so the mode
// is not tested for each particle.
template <class Shape>
void WriteQuads(std::span<const Particle> particles, UVAnimation animation, ParticleVertex* vertices, Shape shape) {
    const uint32_t frameCount = animation.GetFrameCount();
    for (const Particle& particle : particles) {
        const Quad corners = shape(particle);
        const Rectf tile = frameCount > 1 ? GetTile(animation, frameCount, particle) : Rectf{0, 0, 1, 1};
        const ColorRGBA32 color = particle.color;
        *vertices++ = {corners[0], Vector3f::kZAxis, color, {tile.x, tile.GetYMax()}};
        *vertices++ = {corners[1], Vector3f::kZAxis, color, {tile.GetXMax(), tile.GetYMax()}};
        *vertices++ = {corners[2], Vector3f::kZAxis, color, {tile.GetXMax(), tile.y}};
        *vertices++ = {corners[3], Vector3f::kZAxis, color, {tile.x, tile.y}};
    }
}

}  // namespace

uint32_t UVAnimation::GetFrameCount() const {
    return static_cast<uint32_t>(std::max(xTile, 1)) * static_cast<uint32_t>(std::max(yTile, 1));
}

Rectf UVAnimation::GetFrameRect(uint32_t frame) const {
    const uint32_t columns = std::max(xTile, 1);
    const float width = 1 / static_cast<float>(columns);
    const float height = 1 / static_cast<float>(std::max(yTile, 1));
    // Rows count from the top while y grows upwards: of 4 by 2 tiles, frame 5 is column 1, row 1,
    // at x 0.25 and y 0.
    return {static_cast<float>(frame % columns) * width, 1 - height - static_cast<float>(frame / columns) * height,
            width, height};
}

template <class TransferFunction>
void UVAnimation::Transfer(TransferFunction& transfer) {
    transfer.Transfer(xTile, "x Tile", kMetaSimple);
    transfer.Transfer(yTile, "y Tile", kMetaSimple);
    transfer.Transfer(cycles, "cycles", kMetaSimple);
}
VEXIL_INSTANTIATE_TRANSFER(UVAnimation);

Vector3f ParticleLook::GetStreak(const Vector3f& velocity, float size) const {
    const float speedSquared = SqrMagnitude(velocity);
    if (speedSquared <= kTinySquared) return {};
    // Velocity 4, `velocityScale` 0.5, `lengthScale` 2 and size 1 give a streak of 4: 2 from the
    // speed, and 2 from the size whatever the speed.
    return velocity * (velocityScale + lengthScale * size / std::sqrt(speedSquared));
}

void BuildParticleQuads(std::span<const Particle> particles, const ParticleLook& look, const ParticleView& view,
                        ParticleVertex* vertices) {
    const QuadShaper shaper(look, view);
    const auto write = [&](auto shape) { WriteQuads(particles, look.uvAnimation, vertices, shape); };
    const auto writeOnAxes = [&](const Vector3f& right, const Vector3f& up) {
        const Vector3f cameraRight = view.toCamera.MultiplyVector3(right);
        const Vector3f cameraUp = view.toCamera.MultiplyVector3(up);
        write([&](const Particle& particle) { return shaper.OnAxes(particle, cameraRight, cameraUp); });
    };

    switch (look.mode) {
        case ParticleRenderMode::kStretchForward:
            return write([&](const Particle& particle) { return shaper.StreakForward(particle); });
        case ParticleRenderMode::kStretchBackward:
            return write([&](const Particle& particle) { return shaper.StreakBackward(particle); });
        case ParticleRenderMode::kHorizontal: return writeOnAxes(Vector3f::kXAxis, Vector3f::kZAxis);
        case ParticleRenderMode::kVertical:
            // Stays upright and turns about y with the camera. `NormalizeSafe` covers a view
            // straight up or down, where the cross product vanishes.
            return writeOnAxes(NormalizeSafe(Cross(Vector3f::kYAxis, view.cameraForward)), Vector3f::kYAxis);
        default: return write([&](const Particle& particle) { return shaper.Billboard(particle); });
    }
}

void SortParticlesByDepth(ParticleArray& particles, const Matrix4x4f& toCamera) {
    // The index breaks ties.
    FrameVector<std::pair<float, uint32_t>> order;
    order.reserve(particles.size());
    for (const Particle& particle : particles) {
        // The translation is left out because it shifts all depths alike. The smallest z is the
        // farthest away and comes first.
        const float depth = toCamera.MultiplyVector3(particle.position).z;
        // NaN would break the strict ordering that the sort requires.
        order.emplace_back(std::isnan(depth) ? 0 : depth, order.size());
    }
    std::ranges::sort(order);
    // Writing from the array into itself would overwrite particles that are still to be moved.
    const FrameVector<Particle> unsorted(particles.begin(), particles.end());
    for (size_t i = 0; i < particles.size(); ++i) particles[i] = unsorted[order[i].second];
}

}  // namespace vexil
