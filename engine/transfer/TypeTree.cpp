/*
 * Walks a dotted path one name per call, taking the first child that matches: "a.b" finds a, then
 * b below it.
 */
#include "engine/transfer/TypeTree.h"

namespace vexil {

const TypeTree* FindTypeTreeNodeByPath(const TypeTree& node, std::string_view path) {
    const size_t dot = path.find('.');
    for (const TypeTree& child : node.children) {
        if (child.name == path.substr(0, dot)) {
            return dot == std::string_view::npos ? &child : FindTypeTreeNodeByPath(child, path.substr(dot + 1));
        }
    }
    return nullptr;
}

}  // namespace vexil
