#pragma once

#include "physics/scene/shapes/Shape.h"

namespace ph {

/// Stands for an actor of the main scene in a client's scene: a static actor for a static one, and a kinematic body
/// for any body. Reports name it by its source's public objects; queries and counts leave it out.
class ActorCopy {
public:
    ActorCopy(RbActor& sourceActor, Scene& clientScene) : source(sourceActor), scene(clientScene) {}
    ActorCopy(const ActorCopy&) = delete;
    ActorCopy& operator=(const ActorCopy&) = delete;
    ~ActorCopy();

    RbActor& getSource() const { return source; }
    Scene& getScene() const { return scene; }
    /// Null until it has had a shape.
    RbActor* getActor() const { return actor; }

    Shape* findCopyOf(const Shape& sourceShape) const;
    /// Null when the client's scene is full.
    Shape* addCopyOf(Shape& sourceShape, const CoreGeometry& geometry);

    // These take over what differs, and leave the rest alone, so that no pair is disturbed without a reason.

    void updateActor();
    /// False when the copy cannot take on the geometry, and must be made anew.
    static bool updateShape(Shape& copy, const CoreGeometry& geometry);
    static void updateSkeleton(Shape& copy);

    /// Sends the body after its source or, outside a scene of rigid bodies, `lookAhead` seconds ahead of it.
    /// `wasPlaced` tells that the source was put there, rather than having moved.
    void followSource(float lookAhead, bool wasPlaced);
    /// Moves a share of the velocity that the client gave the body over to its source.
    void handBackVelocity(float fraction);

private:
    RbActor* createActor();

    RbActor& source;
    Scene& scene;
    RbActor* actor = nullptr;
    PhPose targetPose;  ///< Where the body was last sent.
};

}  // namespace ph
