#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "base/threads/Thread.h"

namespace Chime {

class Stream;

/// Keeps all streams decoded ahead, so that the mixer never waits on a file.
class StreamFeeder {
public:
    ~StreamFeeder() { stopThread(); }

    /// Any thread may add and remove. Removing waits only while another thread is filling that very stream.
    void add(Stream& stream);
    void remove(Stream& stream);

    /// Without the thread, whoever drives the mixer calls `fillAll` before each block.
    void startThread();
    void stopThread();
    void fillAll();

private:
    std::mutex m_Mutex;
    std::vector<Stream*> m_Streams;
    Stream* m_Filling = nullptr;
    std::thread::id m_FillingThread;
    std::condition_variable m_Filled;
    vexil::Thread m_Thread;
};

}  // namespace Chime
