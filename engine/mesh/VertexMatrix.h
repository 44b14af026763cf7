/*
 * Transforms points, directions and tangents that lie as raw floats in vertex data. The
 * constructors fill four columns from one matrix or from a weighted blend of bones, and every
 * transform then goes through Rotate. Floats are copied in and out with memcpy, so vertex data
 * needs no alignment.
 */
#pragma once

#include <cstdint>
#include <cstring>

#include "base/math/Matrix4x4.h"

namespace vexil {

/// An affine matrix held in four vector registers, for the loops that transform interleaved vertices.
class VertexMatrix {
public:
    explicit VertexMatrix(const Matrix4x4f& matrix) {
        for (int i = 0; i < 4; ++i) m_Columns[i] = GetColumn(matrix, i);
    }

    /// The sum of `palette[boneIndex[k]] * weight[k]`.
    template <class Influence>
    VertexMatrix(const Matrix4x4f* palette, const Influence& influence) {
        for (int i = 0; i < 4; ++i) {
            // The first influence starts the sum, so there must be at least one. Weights are used
            // as given: if they do not add up to 1, the result is scaled.
            Lanes sum = GetColumn(palette[influence.boneIndex[0]], i) * influence.weight[0];
            for (size_t k = 1; k < influence.weight.size(); ++k) {
                sum += GetColumn(palette[influence.boneIndex[k]], i) * influence.weight[k];
            }
            m_Columns[i] = sum;
        }
    }

    VertexMatrix(const Matrix4x4f* palette, int32_t boneIndex) : VertexMatrix(palette[boneIndex]) {}

    /// Each reads three floats and writes three; a tangent's fourth is copied.
    void TransformPoint(const uint8_t* in, uint8_t* out) const { Store(Rotate(in) + m_Columns[3], out); }
    void TransformDirection(const uint8_t* in, uint8_t* out) const { Store(Rotate(in), out); }
    void TransformTangent(const uint8_t* in, uint8_t* out) const {
        TransformDirection(in, out);
        std::memcpy(out + sizeof(Vector3f), in + sizeof(Vector3f), sizeof(float));
    }

private:
    using Lanes = float __attribute__((vector_size(16)));

    static Lanes GetColumn(const Matrix4x4f& matrix, int column) {
        Lanes lanes;
        // Columns lie one after the other, so column 3, the translation, starts at float 12.
        std::memcpy(&lanes, matrix.m + 4 * column, sizeof lanes);
        return lanes;
    }

    static float Load(const uint8_t* in, int component) {
        float value;
        std::memcpy(&value, in + component * sizeof value, sizeof value);
        return value;
    }

    static void Store(Lanes lanes, uint8_t* out) {
        // The fourth lane is dropped, as storing it would overwrite the four bytes behind the
        // vector.
        const float components[] = {lanes[0], lanes[1], lanes[2]};
        std::memcpy(out, components, sizeof components);
    }

    Lanes Rotate(const uint8_t* in) const {
        // With an identity rotation and a translation of (5, 0, 0), the point (1, 2, 3) becomes
        // (6, 2, 3), while a direction stays (1, 2, 3).
        return m_Columns[0] * Load(in, 0) + m_Columns[1] * Load(in, 1) + m_Columns[2] * Load(in, 2);
    }

    Lanes m_Columns[4];
};

}  // namespace vexil
