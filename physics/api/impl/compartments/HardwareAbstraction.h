#pragma once

#include <chrono>

#include "physics/api/impl/compartments/SceneManager.h"
#include "physics/foundation/Profiler.h"

namespace ph {

class Shape;

/// All that simulates for a public scene besides its own core scene: the compartments, and the mirror manager that
/// shows them the main scene. It fits their work into the scene's step, and times that step.
class HardwareAbstraction : public PhAllocateable<> {
public:
    /// The scene must have its core scene.
    explicit HardwareAbstraction(ApiScene& owner);
    ~HardwareAbstraction();

    SceneManager& getSceneManager() { return sceneManager; }
    ApiCompartment* createCompartment(const CompartmentDescriptor& desc, const SceneDesc& mainDesc);

    /// Where the actors of a compartment, or of none, are simulated. Null, after a report, if it cannot have any.
    Scene* coreSceneForActor(const PhCompartment* compartment) const;

    /// Before the scene's objects are destroyed, which spares their copies from following them.
    void releaseMirroredObjects();

    // One step, in the order of the calls. The first and the last two are made on the user's thread.

    void onSimulate();
    /// Before the main scene's substeps. Returns whether compartments are stepping now.
    bool preStep(float elapsed, const StepClock::Substeps& mainSubsteps);
    /// After them: waits for the compartments.
    void runStep();
    void onFetchResults();
    void finishFetch();

    /// See `PhScene::getProfileZone`.
    const PhProfileReport* getProfileZone(uint32_t index) const;

    /// See `PhScene::setProfileZoneIds`.
    void setProfileZoneIds(std::span<const uint32_t> ids);
    std::span<const uint32_t> getProfileZoneIds() const { return profileZoneIds; }

private:
    using Clock = std::chrono::steady_clock;

    bool isSequential() const;

    ApiScene& scene;
    SceneManager sceneManager;
    std::unique_ptr<MirrorManager> mirrorManager;  ///< Made with the first compartment.

    Clock::time_point simulateTime;
    Clock::duration stepTime{};
    std::optional<Clock::duration> clientTime;
    std::array<PhProfileReport, 7> profileZones;
    PhArray<uint32_t> profileZoneIds;
};

}  // namespace ph
