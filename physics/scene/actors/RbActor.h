#pragma once

#include <memory>

#include "physics/foundation/Observable.h"
#include "physics/foundation/math/Primitives.h"
#include "physics/scene/PublicTypes.h"
#include "physics/scene/graph/CoreInteraction.h"
#include "physics/scene/graph/FwActor.h"

namespace ph {

class Body;
class Shape;
struct ActorMirror;

/// What may have changed about an actor since its copies in other scenes were last compared with it.
enum class MirrorChange : uint8_t { kActor = 0x1, kShapes = 0x2, kPairFiltering = 0x4, kPlace = 0x8 };
using MirrorChanges = PhFlags<MirrorChange>;

/// What static actors and bodies are both made from.
struct RbActorDesc {
    PhActor* publicActor = nullptr;  ///< What reports and queries call the actor.
    PhActorFlags actorFlags{};
    uint16_t group = 0;  ///< Selects the report flags of the scene's actor-group pairs.
    uint16_t dominanceGroup = 0;
    PhContactPairFlags contactReportFlags{};
    bool isMirrorCopy = false;  ///< It stands for an actor of another scene, which `publicActor` belongs to.
};

/// A rigid thing made of shapes, which it owns. Its settings reach its pairs at the next substep.
class RbActor : public FwActor {
public:
    /// Takes the actor and its remaining shapes out of the scene, without end-of-touch reports. The memory stays valid
    /// until `Scene::releaseDeferred`; until then a second call does nothing.
    void release();

    /// Announces `release` before the shapes are released one by one, so that they make no reports either.
    void markBeingReleased() { beingReleased = true; }
    bool isBeingReleased() const { return beingReleased; }

    Scene& getScene() const { return scene; }
    PhActor* getOwner() const { return settings.publicActor; }

    /// Its observers are told of `release`, and must leave then.
    Observable& getObservable() { return observable; }

    /// Null for a static actor.
    Body* getBody();
    const Body* getBody() const;

    /// Small, and unique among the scene's living actors.
    uint32_t getActorId() const { return actorId; }

    PhActorFlags getActorFlags() const { return settings.actorFlags; }
    void setActorFlags(PhActorFlags flags);
    uint16_t getGroup() const { return settings.group; }
    void setGroup(uint16_t group);
    uint16_t getDominanceGroup() const { return settings.dominanceGroup; }
    void setDominanceGroup(uint16_t group);
    PhContactPairFlags getContactReportFlags() const { return settings.contactReportFlags; }
    void setContactReportFlags(PhContactPairFlags flags);

    /// Puts all the actor's pairs to the user's actor-pair filter again.
    void resetUserActorPairFiltering() { markInteractions(DirtyBit::kUserFilter); }

    /// In order of creation, except that the last shape takes the place of a released one.
    std::span<const std::unique_ptr<Shape>> getShapes() const { return shapes; }
    std::span<PhShape* const> getPublicShapes() const { return publicShapes; }
    uint32_t getNbShapes() const { return static_cast<uint32_t>(shapes.size()); }

    /// Empty without shapes.
    PhBounds3 getWorldBounds() const;
    /// The unit sphere without shapes.
    PhSphere getWorldSphere() const;

    /// Marks the actor's interactions dirty; with `other`, only those between the two.
    void markInteractions(DirtyFlags flags = DirtyBit::kSettings, const RbActor* other = nullptr);

    bool isMirrorCopy() const { return settings.isMirrorCopy; }
    /// The `MirrorManager`'s record of its copies; null while it has none.
    ActorMirror* getMirror() const { return mirror; }
    void setMirror(ActorMirror* record) { mirror = record; }
    /// To be called whenever the actor or its shapes change.
    void recordChangeBits(MirrorChanges changes) { changeBits |= changes; }
    MirrorChanges takeChangeBits() { return std::exchange(changeBits, {}); }

protected:
    RbActor(Scene& owningScene, bool isStatic, const RbActorDesc& desc);
    ~RbActor();

private:
    friend class Scene;

    Shape& addShape(std::unique_ptr<Shape> shape);
    std::unique_ptr<Shape> removeShape(Shape& shape);

    Scene& scene;
    RbActorDesc settings;
    uint32_t actorId;
    bool beingReleased = false;
    MirrorChanges changeBits;
    ActorMirror* mirror = nullptr;
    PhArray<std::unique_ptr<Shape>> shapes;
    PhArray<PhShape*> publicShapes;  ///< Parallel to `shapes`.
    Observable observable;
};

/// An actor that never moves by itself. It has no pose: its shapes are placed in the world.
class StaticActor final : public RbActor {
public:
    StaticActor(Scene& owningScene, const RbActorDesc& desc) : RbActor(owningScene, true, desc) {}
};

}  // namespace ph
