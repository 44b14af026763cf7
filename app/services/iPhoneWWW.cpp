/*
 * Collects a download and, if its data starts with a package header, passes the bytes on to a web
 * stream while they arrive. The download and the stream can each fail or lag behind, so the state
 * shown outside is drawn from both.
 */
#include "app/services/iPhoneWWW.h"

#include "base/Log.h"
#include "engine/web/CachedDownload.h"

namespace vexil {

/// Only a request that has ended well reaches 1.
constexpr float kAlmostDone = 0.999f;

iPhoneWWW::iPhoneWWW(const std::string& url, VexilWebStream::Options options)
    : m_Options(std::move(options)), m_Connection(url, *this) {}

iPhoneWWW::~iPhoneWWW() {
    // Someone else may hold the stream, and would wait for the rest.
    if (m_Stream && !finished) m_Stream->Abort();
}

void iPhoneWWW::OnData() {
    // With 200 bytes expected, 50 give 0.25 and all 200 give 0.999, until `OnFinished` sets 1.
    if (estimatedSize > 0) m_Progress = std::min(static_cast<float>(data.size()) / estimatedSize, kAlmostDone);
    FeedWebStream(/*isFinal=*/false);
}

void iPhoneWWW::OnFinished() {
    if (error.empty()) {
        m_Progress = 1;
        FeedWebStream(/*isFinal=*/true);
    } else if (m_Stream) {
        m_Stream->Abort();
    }
}

void iPhoneWWW::FeedWebStream(bool isFinal) {
    if (!m_IsHeaderParsed) {
        // Parses from the first byte again at each call until the header is whole or ruled out.
        // Data that is no package never gets a stream, and later calls return early.
        const WebStreamHeader::ParseResult result = WebStreamHeader().Parse(data);
        m_IsHeaderParsed = result != WebStreamHeader::ParseResult::kIncomplete;
        // A package that ends within its header gets a stream too, which reports the damage.
        const bool isCutPackage = isFinal && !m_IsHeaderParsed && data.size() >= sizeof WebStreamHeader::kSignature;
        if (result == WebStreamHeader::ParseResult::kParsed || isCutPackage)
            m_Stream = VexilWebStream::Create(m_Options);
    }
    if (!m_Stream) return;
    // `data` keeps everything, so only the new part is passed on: with 100 bytes fed and 150
    // there, the last 50. The first time this includes the header.
    m_Stream->AppendData(std::span(data).subspan(m_BytesFed), isFinal);
    m_BytesFed = data.size();
}

bool iPhoneWWW::IsDone() const {
    // The stream may still be at work when the last byte has arrived.
    return !GetError().empty() || (finished && (!m_Stream || m_Stream->IsComplete()));
}

std::string iPhoneWWW::GetError() const {
    const char* streamError = m_Stream ? m_Stream->GetError() : nullptr;
    // The download's own error goes before the stream's.
    return error.empty() && streamError ? streamError : error;
}

MonoObject* iPhoneWWW::GetScriptObject() {
    if (!m_ForScripts) m_ForScripts.emplace([this] { return IsDone(); });
    return m_ForScripts->GetManagedObject();
}

AssetBundle* iPhoneWWW::LoadAssetBundle() const {
    if (finished && !m_Stream && error.empty()) LogError("The download is no package, and so has no asset bundle.");
    if (!m_Stream || !m_Stream->IsComplete()) return nullptr;
    // With a cache key the bundle is read from the cached package instead of the stream, which
    // must be complete in either case.
    if (!m_Options.cacheKey) return vexil::LoadAssetBundle(m_Stream);
    const std::shared_ptr package = CachedDownload::Open(*m_Options.cacheKey);
    if (!package) LogError("The package has left the download cache, which needed its room.");
    return vexil::LoadAssetBundle(package);
}

}  // namespace vexil
