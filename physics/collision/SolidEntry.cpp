#include "physics/collision/SolidEntry.h"

#include <algorithm>

#include "physics/collision/LowContactCache.h"
#include "physics/mesh/convex/ConvexMesh.h"

namespace ph {
namespace {

/// What lies in something else at rest is no deeper in it than this share of the rest depth.
constexpr float kSlack = 1.3f;

class ContactList final : public LowContactCallback {
public:
    explicit ContactList(LowArray<LowContact>& scratch) : contacts(scratch) {}
    void addContact(const LowContact& contact) override { contacts.push_back(contact); }

private:
    LowArray<LowContact>& contacts;
};

float reachOf(const LowGeometry& solid) {
    if (solid.type == LowGeometryType::kConvex) return solid.convexMesh->getBounds().extents().length();
    return solid.radius + solid.halfHeight + solid.halfExtents.length();
}

class SolidEntry {
public:
    SolidEntry(LowContactMethod contactMethod, const LowGeometry& geometry0, const LowGeometry& geometry1,
               const LowCachedTransform& transform0, const LowCachedTransform& transform1,
               const LowContactMethodContext& methodContext)
        : method(contactMethod),
          g0(geometry0),
          g1(geometry1),
          t0(transform0),
          t1(transform1),
          context(methodContext),
          motion(*methodContext.motion),
          contacts(methodContext.threadCache.entryContacts) {}

    void findContacts() {
        if (PhVec3& overshoot = context.pairCache.overshoot; !overshoot.isZero()) {
            const PhVec3 inward = overshoot.unit();
            const float depth = overshoot.length() + dot(motion, inward);
            overshoot = inward * depth;
            if (depth > 0 && touchesBefore(overshoot)) return;
            forgetEntry();
        }
        if (touchesBefore({}) && !couldHaveComeIn()) followBack();
    }

    bool giveContacts(LowContactCallback& callback) const {
        for (const LowContact& contact : contacts) callback.addContact(contact);
        return !contacts.empty();
    }

private:
    /// Finds the contacts that the solids would have if the first had not come the last stretch of its way, and deepens
    /// them by that.
    bool touchesBefore(const PhVec3& stretch) {
        contacts.clear();
        ContactList list(contacts);
        LowCachedTransform before = t0;
        before.t -= stretch;
        method(g0, g1, before, t1, list, context);
        // Held by a corner alone, it would be spun rather than stopped.
        if (!contacts.empty() && !stretch.isZero()) {
            LowContact middle = deepest();
            middle.point = reachOf(g0) < reachOf(g1) ? before.t : t1.t;
            contacts.push_back(middle);
        }
        for (LowContact& contact : contacts) {
            contact.point += stretch;
            contact.separation += dot(stretch, contact.normal);
        }
        return !contacts.empty();
    }

    const LowContact& deepest() const { return *std::ranges::min_element(contacts, {}, &LowContact::separation); }

    /// Whether the solids were apart along the normal before the last step, but for what they lie in each other.
    bool couldHaveComeIn() const {
        const LowContact& contact = deepest();
        return -contact.separation <= kSlack * context.restDepth - dot(motion, contact.normal);
    }

    void followBack() {
        constexpr int kMaxStretches = 16;
        const int count = std::clamp(static_cast<int>(motion.length() / context.restDepth) + 1, 2, kMaxStretches);
        for (int i = 0; i <= count; ++i) {
            const PhVec3 stretch = motion * (1 - static_cast<float>(i) / count);
            forgetEntry();
            if (!touchesBefore(stretch)) continue;
            const PhVec3 normal = deepest().normal;
            // They were deep in each other already, so there is no entry.
            if (i == 0 && dot(stretch, normal) - deepest().separation > kSlack * context.restDepth) break;
            context.pairCache.overshoot = normal * std::min(dot(stretch, normal), 0.0f);
            return;
        }
        forgetEntry();
        touchesBefore({});
    }

    void forgetEntry() { context.pairCache = {}; }

    const LowContactMethod method;
    const LowGeometry& g0;
    const LowGeometry& g1;
    const LowCachedTransform& t0;
    const LowCachedTransform& t1;
    const LowContactMethodContext& context;
    const PhVec3 motion;
    LowArray<LowContact>& contacts;
};

}  // namespace

bool LowCollideFastSolids(LowContactMethod method, const LowGeometry& g0, const LowGeometry& g1,
                          const LowCachedTransform& t0, const LowCachedTransform& t1, LowContactCallback& callback,
                          const LowContactMethodContext& context) {
    SolidEntry entry(method, g0, g1, t0, t1, context);
    entry.findContacts();
    return entry.giveContacts(callback);
}

}  // namespace ph
