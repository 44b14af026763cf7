/*
 * Lists, for each maths type, its stored type name and the fields that a transfer visits. One
 * Transfer function serves every kind of pass, since the transfer object decides what happens to a
 * field. The order of the calls is the order in which the fields are visited, and the names go
 * along with them, so changing either changes the stored form.
 */
#pragma once

#include "engine/transfer/SerializeTraits.h"

// The stored forms of the value types of base/math. Only those who use a type need to include its header.

namespace vexil {

// Forward declarations are enough because Transfer takes its data as a deduced type: members such
// as data.x are looked up only when a caller instantiates it, and by then the type must be
// complete.
struct AABB;
struct ColorRGBA32;
struct ColorRGBAf;
struct Matrix4x4f;
struct Quaternionf;
struct Rectf;
struct Vector2f;
struct Vector3f;
struct Vector4f;

template <>
struct SerializeTraits<Vector2f> : PlainDataTraits {
    static const char* GetTypeString() { return "Vector2f"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.Transfer(data.x, "x");
        transfer.Transfer(data.y, "y");
    }
};

template <>
struct SerializeTraits<Vector3f> : PlainDataTraits {
    static const char* GetTypeString() { return "Vector3f"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.Transfer(data.x, "x");
        transfer.Transfer(data.y, "y");
        transfer.Transfer(data.z, "z");
    }
};

template <>
struct SerializeTraits<Vector4f> : PlainDataTraits {
    static const char* GetTypeString() { return "Vector4f"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.Transfer(data.x, "x");
        transfer.Transfer(data.y, "y");
        transfer.Transfer(data.z, "z");
        transfer.Transfer(data.w, "w");
    }
};

// The fields match those of Vector4f; the type string tells the two apart.
template <>
struct SerializeTraits<Quaternionf> : PlainDataTraits {
    static const char* GetTypeString() { return "Quaternionf"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.Transfer(data.x, "x");
        transfer.Transfer(data.y, "y");
        transfer.Transfer(data.z, "z");
        transfer.Transfer(data.w, "w");
    }
};

template <>
struct SerializeTraits<Rectf> : PlainDataTraits {
    static const char* GetTypeString() { return "Rectf"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.SetVersion(2);
        transfer.Transfer(data.x, "x");
        transfer.Transfer(data.y, "y");
        transfer.Transfer(data.width, "width");
        transfer.Transfer(data.height, "height");
    }
};

template <>
struct SerializeTraits<AABB> : PlainDataTraits {
    static const char* GetTypeString() { return "AABB"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.Transfer(data.m_Center, "m_Center");
        transfer.Transfer(data.m_Extent, "m_Extent");
    }
};

template <>
struct SerializeTraits<ColorRGBAf> : PlainDataTraits {
    // ColorRGBA32 answers the same string. The two forms differ in their fields, four channels
    // here against one word there, and in the version that the packed form sets.
    static const char* GetTypeString() { return "ColorRGBA"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.Transfer(data.r, "r");
        transfer.Transfer(data.g, "g");
        transfer.Transfer(data.b, "b");
        transfer.Transfer(data.a, "a");
    }
};

/// One word, red in its lowest byte.
template <>
struct SerializeTraits<ColorRGBA32> : PlainDataTraits {
    static const char* GetTypeString() { return "ColorRGBA"; }

    static void Transfer(auto& data, auto& transfer) {
        transfer.SetVersion(2);
        // The whole colour passes as a single basic value under one hidden child field, so no
        // channel is visited by itself.
        transfer.TransferField("rgba", "UInt32", &data, kMetaHidden, [&] { transfer.TransferBasicData(data); });
    }
};

/// Stored by rows, although it lies in memory by columns.
template <>
struct SerializeTraits<Matrix4x4f> {
    // Memory order and stored order differ, so a plain copy of the bytes would store the matrix
    // transposed. The elements have to go one by one.
    static constexpr bool kIsPlainData = false;
    static constexpr bool kMayHoldReferences = false;

    static const char* GetTypeString() { return "Matrix4x4f"; }

    static void Transfer(auto& data, auto& transfer) {
        for (int row = 0; row < 4; ++row) {
            for (int column = 0; column < 4; ++column) {
                // Row 1, column 2 gives "e12". The array lives for one pass of the loop only, so a
                // transfer that keeps the name has to copy the text.
                const char name[] = {'e', static_cast<char>('0' + row), static_cast<char>('0' + column), '\0'};
                transfer.Transfer(data.Get(row, column), name);
            }
        }
    }
};

}  // namespace vexil
