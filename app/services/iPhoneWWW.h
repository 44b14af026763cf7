#pragma once

#include "engine/audio/ClipDownload.h"
#include "engine/scripting/modules/ScriptDownload.h"
#include "engine/web/VexilWebStream.h"
#include "platform/services/web/WebConnection.h"

namespace vexil {

class AssetBundle;

/// A web request. If what it brings is a package, that is decompressed as it arrives. Any other bytes stay as they
/// are, for instance for `AudioClip::SetDownload`. Main thread only, apart from what a clip does.
class iPhoneWWW final : public ClipDownload, private ConnectionDelegate {
public:
    /// Starts a GET. The options say what becomes of a package.
    explicit iPhoneWWW(const std::string& url, VexilWebStream::Options options = {});
    ~iPhoneWWW() override;

    /// A response that is longer ends with an error. 256 MB at first.
    void SetMostBytes(uint64_t bytes) { mostBytes = bytes; }
    /// Ends the request with an error, before the next frame.
    void Abort() { aborted = true; }

    /// Whether all has arrived and a package's levels are published, or there is an error.
    bool IsDone() const;
    /// Of the connection or of the package; empty while all is well, also with an error page of the server's.
    std::string GetError() const;
    /// Such as 200, or 404 for an error page; 0 before the response, and for a file.
    long GetStatus() const { return m_Connection.GetStatus(); }

    /// Null until the header of a package has arrived. Its levels can be loaded for as long as it is held.
    const std::shared_ptr<VexilWebStream>& GetStream() const { return m_Stream; }
    /// The bundle of a package, once the request is done; else null. It may outlive the request.
    AssetBundle* LoadAssetBundle() const;

    /// The managed `WWW`, to be sent to a script that is to wait for the request.
    MonoObject* GetScriptObject();

    void lock() override { dataMutex.lock(); }
    void unlock() override { dataMutex.unlock(); }
    std::span<const uint8_t> GetData() const override { return data; }
    float GetProgress() const override { return m_Progress; }

private:
    void OnData() override;
    void OnFinished() override;
    void FeedWebStream(bool isFinal);

    VexilWebStream::Options m_Options;
    bool m_IsHeaderParsed = false;
    std::shared_ptr<VexilWebStream> m_Stream;
    size_t m_BytesFed = 0;
    std::atomic<float> m_Progress = 0;
    std::optional<ScriptDownload> m_ForScripts;
    WebConnection m_Connection;
};

}  // namespace vexil
