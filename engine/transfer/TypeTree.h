#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/transfer/TransferFlags.h"

namespace vexil {

/// One field of a serialized layout, with the fields inside it.
struct TypeTree {
    static constexpr int32_t kVariableSize = -1;
    static constexpr int32_t kNone = -1;

    std::string type;                  ///< Such as "float", "vector", "PPtr<Mesh>" or a class name.
    std::string name;                  ///< "Base" at the root; "Array", "size" and "data" inside containers.
    std::vector<TypeTree> children;    ///< In transfer order.
    int32_t byteSize = kVariableSize;  ///< Stored bytes, padding not counted.
    int32_t index = kNone;             ///< Running number in pre-order.
    bool isArray = false;              ///< The children are the count and one sample element.
    int32_t version = 1;
    MetaFlags metaFlags = kMetaNone;
    int32_t byteOffset = kNone;    ///< From the object's address, if the field lies inside the object.
    void* fieldAddress = nullptr;  ///< Valid while the described object stays where it is; null inside arrays.
};

/// Follows field names separated by "." below `node`; null if there is no such field.
const TypeTree* FindTypeTreeNodeByPath(const TypeTree& node, std::string_view path);

}  // namespace vexil
