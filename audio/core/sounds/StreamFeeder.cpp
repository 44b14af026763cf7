#include "audio/core/sounds/StreamFeeder.h"

#include "audio/core/sounds/Stream.h"

namespace Chime {
namespace {

constexpr double kSecondsBetweenFills = 0.01;

}  // namespace

void StreamFeeder::add(Stream& stream) {
    const std::scoped_lock lock(m_Mutex);
    m_Streams.push_back(&stream);
}

void StreamFeeder::remove(Stream& stream) {
    std::unique_lock lock(m_Mutex);
    std::erase(m_Streams, &stream);
    m_Filled.wait(lock, [&] { return m_Filling != &stream || m_FillingThread == std::this_thread::get_id(); });
}

void StreamFeeder::startThread() {
    m_Thread.Run([this] {
        while (!m_Thread.IsQuitSignaled()) {
            fillAll();
            vexil::Thread::Sleep(kSecondsBetweenFills);
        }
    });
}

void StreamFeeder::stopThread() {
    m_Thread.WaitForExit();
}

void StreamFeeder::fillAll() {
    std::unique_lock lock(m_Mutex);
    // From the back, so that a removal meanwhile can give a stream a second turn but never cost one its turn.
    for (size_t left = m_Streams.size(); (left = std::min(left, m_Streams.size())) > 0;) {
        Stream* stream = m_Filling = m_Streams[--left];
        m_FillingThread = std::this_thread::get_id();
        lock.unlock();
        stream->fill();
        lock.lock();
        m_Filling = nullptr;
        m_Filled.notify_all();
    }
}

}  // namespace Chime
