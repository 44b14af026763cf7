#pragma once

#include "physics/scene/sweeps/SweepTypes.h"

namespace ph {

enum class PhQueryReportResult : uint32_t { kContinue = 0, kAbortQuery = 1, kAbortAllQueries = 2 };

/// Receives the results of a batch in the order of recording, each with the user data of its query. A query that
/// lists its results is not heard of when there are none, and may be heard of several times.
class PhQueryReport {
public:
    virtual ~PhQueryReport() = default;

    virtual PhQueryReportResult reportBoolean(void* userData, bool result) = 0;
    /// One hit at a time; none when there is no closest shape.
    virtual PhQueryReportResult reportRaycastHits(void* userData, std::span<const PhRaycastHit> hits) = 0;
    virtual PhQueryReportResult reportShapes(void* userData, std::span<PhShape* const> shapes) = 0;
    virtual PhQueryReportResult reportSweepHits(void* userData, std::span<const PhSweepQueryHit> hits) = 0;
};

enum class PhSceneQueryExecuteMode : uint32_t {
    kSynchronous = 0,
    kAsynchronous = 1,  ///< As a background task of the scene's scheduler, which then calls the report.
};

struct PhSceneQueryDesc {
    PhQueryReport* report = nullptr;
    PhSceneQueryExecuteMode executeMode = PhSceneQueryExecuteMode::kSynchronous;

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const {
        if (!report) return "PhSceneQueryDesc::report must not be null.";
        return executeMode <= PhSceneQueryExecuteMode::kAsynchronous ? nullptr
                                                                     : "PhSceneQueryDesc::executeMode is not known.";
    }
    bool isValid() const { return !findFault(); }
};

/// Records queries, which are those of `PhScene`, and runs them as one batch. Their arguments are copied. From an
/// asynchronous `execute` until `finish`, it drops what is recorded and ignores `execute`.
class PhSceneQuery {
public:
    virtual PhQueryReport& getQueryReport() const = 0;
    virtual PhSceneQueryExecuteMode getExecuteMode() const = 0;

    /// Runs the batch, or starts it, and begins an empty one.
    virtual void execute() = 0;
    /// Waits for a started batch, whatever `block` says. False only inside that batch's own report.
    virtual bool finish(bool block = true) = 0;

    /// A shape given as `cache` must live until the batch has run.
    virtual void raycastAnyShape(const PhRay& ray, float maxDistance = kMaxFloat, const PhQueryFilter& filter = {},
                                 PhShape* cache = nullptr, void* userData = nullptr) = 0;
    virtual void raycastClosestShape(const PhRay& ray, float maxDistance = kMaxFloat, const PhQueryFilter& filter = {},
                                     PhRaycastFlags hints = PhRaycastBit::kAll, PhShape* cache = nullptr,
                                     void* userData = nullptr) = 0;
    virtual void raycastAllShapes(const PhRay& ray, float maxDistance = kMaxFloat, const PhQueryFilter& filter = {},
                                  PhRaycastFlags hints = PhRaycastBit::kAll, void* userData = nullptr) = 0;

    virtual void checkOverlapSphere(const PhSphere& sphere, const PhQueryFilter& filter = {},
                                    void* userData = nullptr) = 0;
    virtual void checkOverlapAABB(const PhBounds3& bounds, const PhQueryFilter& filter = {},
                                  void* userData = nullptr) = 0;
    virtual void checkOverlapOBB(const PhBox& box, const PhQueryFilter& filter = {}, void* userData = nullptr) = 0;
    virtual void checkOverlapCapsule(const PhCapsule& capsule, const PhQueryFilter& filter = {},
                                     void* userData = nullptr) = 0;

    // Always accurate.
    virtual void overlapSphereShapes(const PhSphere& sphere, const PhQueryFilter& filter = {},
                                     void* userData = nullptr) = 0;
    virtual void overlapAABBShapes(const PhBounds3& bounds, const PhQueryFilter& filter = {},
                                   void* userData = nullptr) = 0;
    virtual void overlapOBBShapes(const PhBox& box, const PhQueryFilter& filter = {}, void* userData = nullptr) = 0;
    virtual void overlapCapsuleShapes(const PhCapsule& capsule, const PhQueryFilter& filter = {},
                                      void* userData = nullptr) = 0;

    virtual void cullShapes(std::span<const PhPlane> planes, const PhQueryFilter& filter = {},
                            void* userData = nullptr) = 0;

    virtual void linearOBBSweep(const PhBox& box, const PhVec3& motion, PhSweepFlags flags,
                                uint32_t groups = kAllGroups, const PhGroupsMask* groupsMask = nullptr,
                                void* userData = nullptr) = 0;
    virtual void linearCapsuleSweep(const PhCapsule& capsule, const PhVec3& motion, PhSweepFlags flags,
                                    uint32_t groups = kAllGroups, const PhGroupsMask* groupsMask = nullptr,
                                    void* userData = nullptr) = 0;

protected:
    ~PhSceneQuery() = default;
};

}  // namespace ph
