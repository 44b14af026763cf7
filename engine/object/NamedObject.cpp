/*
 * Transfers the name after the base class's fields, an order that reading and writing share.
 */
#include "engine/object/NamedObject.h"

#include "engine/object/DefineTransfer.h"

namespace vexil {

template <class TransferFunction>
void NamedObject::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Name, "m_Name", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(NamedObject)

}  // namespace vexil
