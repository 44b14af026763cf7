#pragma once

#include "engine/assets/loading/AsyncOperation.h"

namespace vexil {

/// An operation of the preload manager: one step on the loading thread, then perhaps one on the main thread.
class PreloadManagerOperation : public AsyncOperation {
public:
    bool IsDone() const override { return m_IsDone; }
    float GetProgress() const override { return m_Progress; }
    int GetPriority() const override { return m_Priority; }
    void SetPriority(int priority) override { m_Priority = priority; }

    /// Runs on the loading thread.
    virtual void Perform() = 0;

    /// Runs on the main thread while the loading thread waits, so it may create and destroy objects freely.
    virtual void IntegrateMainThread() {}
    virtual bool HasIntegrateMainThread() const { return false; }

    /// Whether the next frame waits until this operation, and all others, are done.
    virtual bool MustCompleteNextFrame() const { return false; }

    /// Whether another level is still to take the place of this one.
    virtual bool WillReplaceScene() const { return false; }

protected:
    void SetProgress(float progress) { m_Progress = progress; }

    void SetDone() {
        m_Progress = 1;
        m_IsDone = true;
    }

private:
    std::atomic<int> m_Priority = 0;
    std::atomic<float> m_Progress = 0;
    std::atomic<bool> m_IsDone = false;
};

}  // namespace vexil
