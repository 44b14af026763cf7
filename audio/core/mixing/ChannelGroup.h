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
    bool holds(const Voice& voice) const { return voice.fadeOuts == &m_FadeOuts; }
    void mix(MixTarget target, uint32_t frames);

private:
    /// Whether its inputs go straight to its parent.
    bool isTransparent() const { return !m_Effects.isActive() && m_Volume.restsAt(1); }
    /// Called before its sum is changed.
    void makeBlock();
    void mixInputs(MixTarget target, uint32_t frames);
    void scaleVolume(float factor);
    FadeOuts& getParentsFadeOuts() const;

    // Of the last frame, with what fades.
    SpeakerFrame getLastInput() const;
    SpeakerFrame getLastOutput() const { return isTransparent() ? getLastInput() : m_LastOutput; }
    SpeakerFrame getLastReverbInput() const;

    std::shared_ptr<Mixer> m_Mixer;
    std::string m_Name;
    GainRamp m_Volume{1};
    bool m_IsPaused = false;
    FadeOuts m_FadeOuts;
    EffectChain m_Effects;
    ChannelGroup* m_Parent = nullptr;
    vexil::ListNode<ChannelGroup> m_SiblingNode{this};
    vexil::List<ChannelGroup> m_Children;
    vexil::List<Voice> m_Voices;
    /// The sum, and behind it what goes to the reverb. Only a group that changes its sum needs it apart.
    std::vector<float> m_Block;
    SpeakerFrame m_LastOutput{};  ///< Of the block, once it has the group's volume.
};

}  // namespace Chime
