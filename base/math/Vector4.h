/*
 * Holds four floats, reached by name, by unchecked index, or through a pointer to the first of
 * them.
 */
#pragma once

namespace vexil {

struct Vector4f {
    float x = 0, y = 0, z = 0, w = 0;

    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    const float* GetPtr() const { return &x; }
    bool operator==(const Vector4f&) const = default;
};

}  // namespace vexil
