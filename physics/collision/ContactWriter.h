#pragma once

#include "physics/collision/LowContactMethod.h"

namespace ph {

/// Takes contacts that were worked out in the frame of one of the shapes, and reports them in the world.
class ContactWriter {
public:
    ContactWriter(LowContactCallback& target, const PhMat34& localToWorld) : callback(target), frame(localToWorld) {}

    /// `triangle` is the feature of the second shape.
    void add(const PhVec3& point, const PhVec3& normal, float separation, uint32_t triangle = 0) {
        callback.addContact({frame.transform(point), frame.rotate(normal), separation, 0, triangle});
        written = true;
    }

    bool wroteAny() const { return written; }

private:
    LowContactCallback& callback;
    const PhMat34 frame;
    bool written = false;
};

}  // namespace ph
