#pragma once

#include <memory>
#include <string>
#include <vector>

#include "audio/core/mixing/Voice.h"

namespace Chime {

class DSP;
class Mixer;

/// A node of the mixer's tree. It sums its channels and child groups, passes the sum through its effects, and hands
/// it to its parent at its own volume. Until it is given a parent it goes straight to the output.
class ChannelGroup {
public:
    ChannelGroup(std::shared_ptr<Mixer> mixer, std::string name);
    /// Its channels and child groups go on in its parent. Without one, the channels stop.
    ~ChannelGroup();
    ChannelGroup(const ChannelGroup&) = delete;
    ChannelGroup& operator=(const ChannelGroup&) = delete;

    const std::string& getName() const { return m_Name; }
    bool belongsTo(const Mixer& mixer) const { return m_Mixer.get() == &mixer; }

    /// From 0 to 1.
    CHIME_RESULT setVolume(float volume);
    /// Its channels and those of its children stand still, each keeping its own paused state. Effects ring on.
    void setPaused(bool paused);
    bool getPaused() const;
    /// Takes a group from its present parent.
    CHIME_RESULT addGroup(ChannelGroup& child);
    /// Takes an effect from wherever it is, and puts it behind those that the group has.
    CHIME_RESULT addDSP(DSP& effect);

    // For the mixer and channels, under the mixer's lock.

    void addVoice(Voice& voice);
    void mix(MixTarget target, MixTarget reverb, uint32_t frames);

private:
    void mixInputs(MixTarget target, MixTarget reverb, uint32_t frames);

    std::shared_ptr<Mixer> m_Mixer;
    std::string m_Name;
    float m_Volume = 1;
    bool m_IsPaused = false;
    FadeOut m_FadeOut;
    SpeakerFrame m_LastEffectOutput{};
    ChannelGroup* m_Parent = nullptr;
    vexil::ListNode<ChannelGroup> m_SiblingNode{this};
    vexil::List<ChannelGroup> m_Children;
    vexil::List<Voice> m_Voices;
    vexil::List<DSP> m_Effects;
    std::vector<float> m_Block;  ///< Only a group with effects needs its sum apart from its parent's.
};

}  // namespace Chime
