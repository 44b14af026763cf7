#pragma once

#include "physics/api/impl/ObjectList.h"
#include "physics/scene/PublicTypes.h"
#include "physics/scene/SceneStats.h"

namespace ph {

class ApiActor;
class ApiScene;
class DebugGeometryBuffer;
class Scene;
struct PhActorDesc;

/// The actors of a public scene. Its caller holds the write lock.
class SceneActors {
public:
    explicit SceneActors(ApiScene& owner);
    ~SceneActors();

    void reserve(uint32_t expected);

    /// Makes an actor that is simulated in `coreScene`. Null, after a report, if that fails.
    ApiActor* create(const PhActorDesc& desc, Scene& coreScene);
    /// Null for an actor that is not, or no longer, in the scene.
    ApiActor* find(const PhActor& actor) const;
    void release(ApiActor& actor);

    std::span<PhActor* const> all() const { return actors.allPublic(); }
    const PeakCounter& getCount() const { return count; }
    const PeakCounter& getDynamicCount() const { return dynamicCount; }

    void visualize(DebugGeometryBuffer& buffer) const;

private:
    ApiScene& scene;
    ObjectList<ApiActor, PhActor> actors;
    PeakCounter count;
    PeakCounter dynamicCount;
};

}  // namespace ph
