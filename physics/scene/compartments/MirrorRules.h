#pragma once

// Which shapes of the main scene a client gets to see, and in what form.

#include "physics/scene/compartments/MirrorInterfaces.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

/// By the shape's non-interacting compartment types.
bool passesCompartmentFilter(const Shape& source, const Scene& clientScene);

/// By the main scene's rules for the client's group and mask.
bool passesGroupFilters(const Shape& source, const ICoreMirrorManagerClient& client);

bool isMeshOrHeightField(const Shape& shape);

/// What would make the same shape again. Nothing for a wheel.
std::optional<CoreGeometry> describeGeometry(const Shape& shape);

/// The form of a shape's copy in a scene of some mode. Nothing when that scene has no use for it as a shape.
std::optional<CoreGeometry> describeCopy(const Shape& source, SceneMode mode);

}  // namespace ph
