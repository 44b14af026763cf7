#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <optional>

#include "engine/assets/PersistentManager.h"
#include "engine/object/GameManager.h"
#include "engine/object/NamedObject.h"
#include "engine/object/PPtr.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"
#include "tools/writer/DataFolderWriter.h"

namespace vexil {

/// An asset with one reference of each kind, which notes when it awakens.
class Node : public NamedObject {
    VEXIL_CLASS_WITH_ID(Node, NamedObject, ClassID{190}, false)
    VEXIL_DECLARE_TRANSFER()

public:
    void CheckConsistency() override { isChecked = true; }
    void AwakeAfterLoad(AwakeMode mode) override;

    int32_t value = 0;
    PPtr<Node> link;
    PPtr<Node> owned;    ///< `kMetaStrongReference`
    PPtr<Node> kept;     ///< `kMetaKeepOnRemap`
    PPtr<Node> cleared;  ///< `kMetaClearOnClone`
    PPtr<Node> parent;   ///< `kMetaClearIfUnmapped`

    bool isChecked = false;
    std::optional<AwakeMode> awakeMode;

    static inline std::vector<std::string> awakeOrder;
    static inline std::function<void(Node&)> onAwake;
};

/// Stands in for a class of a higher module, of which only the ID matters here.
template <ClassID id, class Base = Node>
class StandIn final : public Base {
    VEXIL_CLASS_WITH_ID(StandIn, Base, id, false)
};

/// Follows its link while it is being read, as a script component does.
class EagerNode final : public Node {
    VEXIL_CLASS_WITH_ID(EagerNode, Node, ClassID{191}, false)

public:
    void VirtualTransferRead(BinaryReadTransfer& transfer) override {
        Node::VirtualTransferRead(transfer);
        linkWhileReading = Object::ResolveInstanceID(link.GetInstanceID());
    }

    Object* linkWhileReading = nullptr;
};

/// The class registry and a persistent manager over an empty data folder.
class AssetFixture : public testing::Test {
protected:
    AssetFixture();
    ~AssetFixture() override;

    /// Makes a node that `Save` stores in `file`.
    Node& AddNode(const std::string& file, const std::string& name, ClassID classID = Node::kClassID);

    /// Writes the added objects and deletes them, so that only the files remain.
    void Save();

    InstanceID IDOf(const std::string& file, int32_t pathID) {
        return persistent.GetInstanceIDFromPathAndFileID(file, pathID);
    }

    Node* Load(const std::string& file, int32_t pathID) { return PPtr<Node>(IDOf(file, pathID)).Dereference(); }

    static void UnloadAllObjects();

    TemporaryFolder folder;
    CapturedLog log;
    PersistentManager persistent;
    DataFolderWriter writer;
};

}  // namespace vexil
