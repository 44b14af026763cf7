#pragma once

#include "engine/object/ClassID.h"

namespace vexil {

class Object;

/// Where objects that live in files come from. The persistent manager implements it.
class ObjectLoader {
public:
    /// Reads and awakens an object on the main thread. Null if no file holds it.
    virtual Object* LoadObjectAndAwake(InstanceID id) = 0;
    /// Reads an object on the loading thread; the main thread awakens it later.
    virtual Object* LoadObjectOnLoadingThread(InstanceID id) = 0;
    virtual bool IsObjectAvailable(InstanceID id) = 0;
    /// A persistent object is being deleted for good and must not be loaded again.
    virtual void ForgetDeletedObject(InstanceID id) = 0;

protected:
    ~ObjectLoader() = default;
};

/// Without a loader, only objects in memory exist.
void SetObjectLoader(ObjectLoader* loader);

}  // namespace vexil
