#pragma once

// Everything that the source file of a class with `VEXIL_DECLARE_TRANSFER` needs.

#include "engine/object/Object.h"
#include "engine/transfer/Transfer.h"

namespace vexil {

/// Records the fields of an object under a root that carries the name of its actual class.
template <class T>
void TransferObjectTypeTree(T& object, TypeTreeTransfer& transfer) {
    transfer.BeginField("Base", object.GetClassName().c_str(), &object, kMetaNone);
    object.Transfer(transfer);
    transfer.EndField();
}

}  // namespace vexil

/// Follows the definition of `Class::Transfer` and makes it serve the four passes and the subclasses.
#define VEXIL_DEFINE_TRANSFER(Class)                                           \
    VEXIL_INSTANTIATE_TRANSFER(Class);                                         \
    void Class::VirtualTransferTypeTree(::vexil::TypeTreeTransfer& transfer) { \
        ::vexil::TransferObjectTypeTree(*this, transfer);                      \
    }                                                                          \
    void Class::VirtualTransferWrite(::vexil::BinaryWriteTransfer& transfer) { \
        Transfer(transfer);                                                    \
    }                                                                          \
    void Class::VirtualTransferRead(::vexil::BinaryReadTransfer& transfer) {   \
        Transfer(transfer);                                                    \
    }                                                                          \
    void Class::VirtualTransferRemap(::vexil::PPtrRemapTransfer& transfer) {   \
        Transfer(transfer);                                                    \
    }
