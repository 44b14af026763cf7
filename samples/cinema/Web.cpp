// Gets texts from the web.

#include "app/services/iPhoneWWW.h"
#include "base/text/Unicode.h"
#include "engine/scripting/bindings/GameCalls.h"

namespace vexil {

// Owns a download from FetchText until TakeText. Scripts hold just its script object, which serves
// as the key to find it again.
static std::vector<std::unique_ptr<iPhoneWWW>> gDownloads;

/// A coroutine waits for the text if it yields what this returns.
MonoObject* FetchText(const std::string& address) {
    return gDownloads.emplace_back(std::make_unique<iPhoneWWW>(address))->GetScriptObject();
}

std::string TakeText(MonoObject* download) {
    const auto isIt = [&](const auto& other) { return other->GetScriptObject() == download; };
    const auto found = std::ranges::find_if(gDownloads, isIt);
    if (found == gDownloads.end()) throw std::runtime_error("This text has been taken before");
    // Out of the list before the checks, so that a download that failed is gone as well and cannot
    // be taken twice.
    const std::unique_ptr<iPhoneWWW> text = std::move(*found);
    gDownloads.erase(found);
    if (!text->GetError().empty()) throw std::runtime_error(text->GetError());
    // An answer such as 404 may bring a page of its own, which must not pass for the text.
    if (text->GetStatus() >= 400) throw std::runtime_error("The server does not have this text");
    std::string letters(text->GetData().begin(), text->GetData().end());
    std::u16string units;
    ConvertUTF8toUTF16(letters, units);
    // Bytes that change on the way to UTF-16 and back are refused.
    if (ConvertUTF16toUTF8(units) != letters) throw std::runtime_error("This text is not UTF-8");
    return letters;
}

const GameCalls kWebCalls("Web", [](InternalCalls& calls) {
    calls.Add<&FetchText>("Fetch");
    calls.Add<&TakeText>("Take");
});

}  // namespace vexil
