#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <type_traits>
#include <utility>

#include "engine/transfer/TransferFlags.h"

namespace vexil {

static_assert(std::endian::native == std::endian::little, "stored values are copied as they lie in memory");

/// Tells the passes how to visit a `T`. By default `T` describes itself:
///
///     struct Key {
///         static const char* GetTypeString() { return "Key"; }
///         static constexpr bool kIsPlainData = true;  // optional: the stored bytes are the bytes in memory
///         template <class Pass>
///         void Transfer(Pass& transfer) { transfer.Transfer(time, "time"); }
///         float time;
///     };
///
/// A type that cannot carry those members specialises the traits instead.
template <class T>
struct SerializeTraits {
    /// Arrays of plain data are copied as one block.
    static constexpr bool kIsPlainData = requires { requires T::kIsPlainData; };
    /// The remap pass does not enter a type that holds no reference.
    static constexpr bool kMayHoldReferences = !kIsPlainData;

    static const char* GetTypeString() { return T::GetTypeString(); }

    template <class Pass>
    static void Transfer(T& data, Pass& transfer) {
        data.Transfer(transfer);
    }
};

/// Base for the traits of a type whose stored bytes are its bytes in memory.
struct PlainDataTraits {
    static constexpr bool kIsPlainData = true;
    static constexpr bool kMayHoldReferences = false;
};

/// Numbers and booleans.
template <class T>
    requires std::is_arithmetic_v<T>
struct SerializeTraits<T> {
    // A stored boolean may be any byte, so each is read by itself.
    static constexpr bool kIsPlainData = !std::is_same_v<T, bool>;
    static constexpr bool kMayHoldReferences = false;

    static const char* GetTypeString() {
        if constexpr (std::is_same_v<T, bool>) {
            return "bool";
        } else if constexpr (std::is_same_v<T, char>) {
            return "char";
        } else if constexpr (std::is_floating_point_v<T>) {
            return sizeof(T) == sizeof(float) ? "float" : "double";
        } else {
            static_assert(sizeof(T) <= sizeof(int32_t), "stored integers have at most 32 bits");
            constexpr const char* kNames[2][3] = {{"UInt8", "UInt16", "UInt32"}, {"SInt8", "SInt16", "int"}};
            return kNames[std::is_signed_v<T>][sizeof(T) / 2];
        }
    }

    template <class Pass>
    static void Transfer(T& data, Pass& transfer) {
        transfer.TransferBasicData(data);
    }
};

/// An enumeration is stored as its underlying integer. Reading does not check the value.
template <class T>
    requires std::is_enum_v<T>
struct SerializeTraits<T> : PlainDataTraits {
    static const char* GetTypeString() { return SerializeTraits<std::underlying_type_t<T>>::GetTypeString(); }

    template <class Pass>
    static void Transfer(T& data, Pass& transfer) {
        transfer.TransferBasicData(data);
    }
};

template <class First, class Second>
struct SerializeTraits<std::pair<First, Second>> {
    static constexpr bool kIsPlainData = false;
    static constexpr bool kMayHoldReferences =
        SerializeTraits<First>::kMayHoldReferences || SerializeTraits<Second>::kMayHoldReferences;

    static const char* GetTypeString() { return "pair"; }

    template <class Pass>
    static void Transfer(std::pair<First, Second>& data, Pass& transfer) {
        transfer.Transfer(data.first, "first");
        transfer.Transfer(data.second, "second");
    }
};

/// A contiguous container that can be resized, such as `std::vector` and `std::string`.
template <class T>
concept SequenceContainer = requires(T container) {
    container.resize(0);
    container.data();
};

template <SequenceContainer T>
struct SerializeTraits<T> {
    using Element = typename T::value_type;
    static constexpr bool kIsString = requires { typename T::traits_type; };
    static constexpr bool kIsPlainData = false;
    static constexpr bool kMayHoldReferences = SerializeTraits<Element>::kMayHoldReferences;

    static const char* GetTypeString() { return kIsString ? "string" : "vector"; }

    template <class Pass>
    static void Transfer(T& data, Pass& transfer) {
        transfer.TransferArray(data, kIsString ? kMetaHidden : kMetaNone);
        if constexpr (sizeof(Element) == 1) {
            transfer.Align();
        }
    }
};

/// A map or a set, with or without repeated keys.
template <class T>
concept KeyedContainer = requires { typename T::key_type; };

/// The element of a keyed container, with a key that can be read into.
template <class T>
struct MutableElement {
    using Type = T;
};

template <class Key, class Value>
struct MutableElement<std::pair<const Key, Value>> {
    using Type = std::pair<Key, Value>;
};

template <KeyedContainer T>
struct SerializeTraits<T> {
    using Element = typename MutableElement<typename T::value_type>::Type;
    static constexpr bool kIsMap = requires { typename T::mapped_type; };
    static constexpr bool kIsPlainData = false;
    static constexpr bool kMayHoldReferences = SerializeTraits<Element>::kMayHoldReferences;

    static const char* GetTypeString() { return kIsMap ? "map" : "set"; }

    /// Keys cannot change in place, so the passes see copies, and those that change data rebuild the container.
    template <class Pass>
    static void Transfer(T& data, Pass& transfer) {
        const size_t count = transfer.BeginArray(data.size());
        T rebuilt;
        auto source = data.begin();
        for (size_t i = 0; i < count; ++i) {
            if constexpr (Pass::kIsReading) {
                if (transfer.IsOutOfBounds()) break;
            }
            Element element{};
            if constexpr (Pass::kIsWriting || Pass::kIsRemapping) {
                element = *source++;
            }
            transfer.Transfer(element, "data");
            if (transfer.ChangesData()) rebuilt.insert(rebuilt.end(), std::move(element));
        }
        if (transfer.ChangesData()) data = std::move(rebuilt);
        transfer.EndArray();
    }
};

}  // namespace vexil
