#pragma once

// Everything that the definition of a transfer body needs.
//
// A class describes its stored form once, in a template that visits its fields in order. Four passes run that one
// body: to describe the fields, to write them, to read them and to visit the references among them. Headers only
// declare the body and need nothing but TransferFlags.h.

#include "engine/transfer/BinaryReadTransfer.h"
#include "engine/transfer/BinaryWriteTransfer.h"
#include "engine/transfer/MathTraits.h"
#include "engine/transfer/PPtrRemapTransfer.h"
#include "engine/transfer/TypeTreeTransfer.h"

/// Compiles `Type::Transfer`, defined in this source file, for the four passes, so that other files can call it.
#define VEXIL_INSTANTIATE_TRANSFER(Type)                         \
    template void Type::Transfer(::vexil::TypeTreeTransfer&);    \
    template void Type::Transfer(::vexil::BinaryWriteTransfer&); \
    template void Type::Transfer(::vexil::BinaryReadTransfer&);  \
    template void Type::Transfer(::vexil::PPtrRemapTransfer&)
