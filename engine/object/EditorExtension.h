#pragma once

#include "engine/object/Object.h"

namespace vexil {

/// The base of everything an author places in a scene or keeps as an asset.
class EditorExtension : public Object {
    VEXIL_CLASS(EditorExtension, Object)

public:
    /// Whether this is a template that only exists to be copied. Built data holds none.
    virtual bool IsPrefabParent() const { return false; }
};

}  // namespace vexil
