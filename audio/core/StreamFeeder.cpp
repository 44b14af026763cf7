/*
 * Tops up the added streams about every 10 ms on a thread of its own, with one mutex over the list
 * and the filling.
 */
#include "audio/core/StreamFeeder.h"

#include "audio/core/Stream.h"

namespace Chime {
namespace {

constexpr double kSecondsBetweenFills = 0.01;

}  // namespace

void StreamFeeder::add(Stream& stream) {
    const std::scoped_lock lock(m_Mutex);
    m_Streams.push_back(&stream);
}

void StreamFeeder::remove(Stream& stream) {
    // Waits for a round of filling to end, so the feeder does not touch the stream after this
    // returns.
    const std::scoped_lock lock(m_Mutex);
    std::erase(m_Streams, &stream);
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
    const std::scoped_lock lock(m_Mutex);
    for (Stream* stream : m_Streams) stream->fill();
}

}  // namespace Chime
