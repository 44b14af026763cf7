#pragma once

#include "physics/api/impl/compartments/AsyncScene.h"

namespace ph {

class ApiScene;

/// Locks and checks the calls on a compartment, and keeps its timing and the state of its results.
class ApiCompartment final : public PhCompartment, public PhAllocateable<memoryTag::kApiCompartment> {
public:
    ApiCompartment(ApiScene& owner, MirrorManager& mirrorManager, const CompartmentDescriptor& desc);

    /// `mainDesc` is what the main core scene would be made from now. After a failure it can only be destroyed.
    bool start(SceneDesc mainDesc);

    ApiScene& getScene() const { return scene; }
    AsyncScene& getAsyncScene() { return asyncScene; }
    Scene& getCoreScene() const { return asyncScene.getCoreScene(); }

    /// In the user's `simulate` call.
    void expectResults() { results = Results::kPending; }
    /// On the thread that steps the scene, with the substeps that the scene makes of the elapsed time.
    void startStep(float elapsed, const StepClock::Substeps& mainSubsteps);

    PhCompartmentType getType() const override { return settings.type; }
    PhDeviceCode getDeviceCode() const override { return settings.deviceCode; }
    float getGridHashCellSize() const override { return settings.gridHashCellSize; }
    uint32_t getGridHashTablePower() const override { return settings.gridHashTablePower; }
    bool saveToDesc(CompartmentDescriptor& desc) const override;
    void setFlags(PhCompartmentFlags flags) override;
    PhCompartmentFlags getFlags() const override { return settings.flags; }
    void setTimeScale(float scale) override;
    float getTimeScale() const override { return settings.timeScale; }
    void setTiming(float maxTimestep, uint32_t maxIterations, PhTimeStepMethod method) override;
    PhSceneTiming getTiming() const override;
    bool checkResults(bool block) override;
    bool fetchResults(bool block) override;

private:
    enum class Results { kNone, kPending, kFetched };

    SceneMode getSceneMode() const;
    void applyFlags();

    ApiScene& scene;
    CompartmentDescriptor settings;  ///< Kept up to date by the setters.
    PhSceneTiming timing{
        .maxTimestep = 0.1f, .maxIterations = 10, .method = PhTimeStepMethod::kInherit, .lastSubstepCount = 0};
    StepClock clock;
    Results results = Results::kNone;
    AsyncScene asyncScene;
};

}  // namespace ph
