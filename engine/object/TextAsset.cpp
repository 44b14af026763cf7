#include "engine/object/TextAsset.h"

#include "base/text/Unicode.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

constexpr unsigned char kLastPlainByte = 126;

bool IsValidUTF8(std::string_view text) {
    // The converter forgives a sequence that the end of the text cuts short; plain bytes behind it expose one.
    std::u16string units;
    return ConvertUTF8toUTF16(std::string(text) + "     ", units);
}

}  // namespace

template <class TransferFunction>
void TextAsset::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Script, "m_Script", kMetaHidden);
    transfer.Transfer(m_PathName, "m_PathName", kMetaHidden);
}
VEXIL_DEFINE_TRANSFER(TextAsset)

bool TextAsset::SetScriptText(std::string_view text, bool keepAsIs) {
    m_Script = text;
    if (!keepAsIs && !IsValidUTF8(m_Script)) {
        std::erase_if(m_Script, [](unsigned char byte) { return byte > kLastPlainByte; });
    }
    return true;
}

}  // namespace vexil
