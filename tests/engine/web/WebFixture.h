#pragma once

#include <gmock/gmock.h>

#include "engine/assets/PersistentManager.h"
#include "engine/web/VexilWebStream.h"
#include "tests/base/CapturedLog.h"
#include "tests/base/TemporaryFolder.h"
#include "tests/base/WaitUntil.h"
#include "tests/support/TestPackage.h"

namespace vexil {

/// A persistent manager, and a user folder for the download cache.
class WebFixture : public testing::Test {
protected:
    using Bytes = TestPackage::Bytes;

    WebFixture() { setenv("XDG_DATA_HOME", m_UserFolder.Path().c_str(), true); }
    ~WebFixture() override { GetCachingManager() = {}; }

    /// Feeds a whole package and waits for the outcome.
    static std::shared_ptr<VexilWebStream> Unpack(const Bytes& package, std::optional<DownloadKey> key = {}) {
        const std::shared_ptr stream = VexilWebStream::Create({.cacheKey = std::move(key), .opensFiles = false});
        stream->AppendData(package, true);
        EXPECT_TRUE(WaitUntil([&] { return stream->IsDone(); }));
        UpdateWebStreams();
        return stream;
    }

    TemporaryFolder m_UserFolder;
    CapturedLog m_Log;
    PersistentManager m_Persistent;
};

}  // namespace vexil
