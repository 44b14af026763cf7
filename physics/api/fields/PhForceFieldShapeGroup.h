#pragma once

#include <vector>

#include "physics/api/fields/PhForceFieldShape.h"

namespace ph {

class PhScene;

enum class PhForceFieldShapeGroupFlag : uint32_t {
    kExcludeGroup = 0x1,  ///< The group shelters from its fields, where otherwise it would extend them.
};
using PhForceFieldShapeGroupFlags = PhFlags<PhForceFieldShapeGroupFlag>;

struct PhForceFieldShapeGroupDesc {
    PhForceFieldShapeGroupFlags flags{};
    std::vector<const PhForceFieldShapeDesc*> shapes{};
    const char* name = nullptr;  ///< Not copied.
    void* userData = nullptr;

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const {
        for (const PhForceFieldShapeDesc* shape : shapes) {
            if (const char* fault = shape ? shape->findFault() : "The list of shapes has a null.") return fault;
        }
        return nullptr;
    }
    bool isValid() const { return !findFault(); }
};

/// The union of some shapes. Every field has a group of its own, which moves with it. Those that the scene makes stand
/// still in the world, and can be added to any number of its fields.
class PhForceFieldShapeGroup {
public:
    virtual PhScene& getScene() const = 0;
    /// Null unless this is a field's own group.
    virtual PhForceField* getForceField() const = 0;
    virtual PhForceFieldShapeGroupFlags getFlags() const = 0;
    /// Leaves the list of shapes as it is.
    virtual void saveToDesc(PhForceFieldShapeGroupDesc& desc) const = 0;
    /// Null keeps the name.
    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    virtual PhForceFieldShape* createShape(const PhForceFieldShapeDesc& desc) = 0;
    /// Ignores a shape that is not in this group.
    virtual void releaseShape(const PhForceFieldShape& shape) = 0;
    virtual uint32_t getNbShapes() const = 0;
    /// These two return null past the end.
    virtual PhForceFieldShape* getShapeByIndex(uint32_t index) = 0;
    virtual PhForceFieldShape* getNextShape() = 0;
    virtual void resetShapesIterator() = 0;

    void* userData = nullptr;

protected:
    ~PhForceFieldShapeGroup() = default;
};

}  // namespace ph
