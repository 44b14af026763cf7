#pragma once

#include "base/containers/List.h"
#include "engine/audio/AudioBehaviour.h"

namespace vexil {

/// The ears of the scene. Its filters shape every source that does not bypass effects.
class AudioListener final : public AudioBehaviour {
    VEXIL_CLASS(AudioListener, AudioBehaviour)

public:
    static void InitializeClass();

    void ApplyFilters();

private:
    void AddToManager() override;
    void RemoveFromManager() override { m_Node.RemoveFromList(); }
    void UpdateInSpace() override;

    ListNode<AudioListener> m_Node{this};
};

}  // namespace vexil
