/*
 * Transfers the inherited fields before the asset list; stored data relies on that order.
 */
#include "engine/assets/loading/PreloadData.h"

#include "engine/object/DefineTransfer.h"

namespace vexil {

template <class Pass>
void PreloadData::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Assets, "m_Assets");
}

VEXIL_DEFINE_TRANSFER(PreloadData)

}  // namespace vexil
