/*
 * Passes a bundle's directory through a transfer as version 2, base class fields first; the
 * download handle stays out of the data.
 */
#include "engine/assets/AssetBundle.h"

#include "engine/object/DefineTransfer.h"

namespace vexil {

template <class Pass>
void AssetBundle::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_PreloadTable, "m_PreloadTable");
    transfer.Transfer(m_Container, "m_Container");
    transfer.Transfer(m_MainAsset, "m_MainAsset");
}

VEXIL_DEFINE_TRANSFER(AssetBundle)

}  // namespace vexil
