#pragma once

#include <cstddef>

namespace vexil {

/// What the device did since the frame began.
struct FrameStats {
    struct Geometry {
        int calls = 0;
        int triangles = 0;
        int vertices = 0;
        double seconds = 0;

        void Add(int triangleCount, int vertexCount, double elapsed) {
            ++calls;
            triangles += triangleCount;
            vertices += vertexCount;
            seconds += elapsed;
        }
    };

    Geometry draws;
    Geometry batches;  ///< The draws that merged several objects; the time is that of the merging.
    int batchedObjects = 0;
    int textureBinds = 0;
    int redundantTextureBinds = 0;
    int renderTargetSwitches = 0;
    int vertexUploads = 0;
    size_t vertexUploadBytes = 0;
    double clearSeconds = 0;
};

}  // namespace vexil
