#pragma once

#include <algorithm>
#include <memory>
#include <span>
#include <string>

#include "audio/core/mixing/Fade.h"
#include "audio/core/sounds/Codec.h"
#include "base/containers/List.h"

enum class CHIME_DSP_TYPE : int32_t {
    kUnknown = 0,
    kLowpass = 3,
    kHighpass = 5,
    kEcho = 6,
    kDistortion = 8,
    kChorus = 12,
    kReverb = 13,
    kITEcho = 16,
    kSFXReverb = 18,
    kLowpassSimple = 19,
    kDelay = 20,
};

namespace Chime {

class Effect;
class Mixer;

struct MixFormat {
    /// Rounds down.
    uint32_t toFrames(float milliseconds) const { return static_cast<uint32_t>(double{milliseconds} * rate / 1000); }

    int rate = 44100;             ///< In hertz.
    uint32_t blockFrames = 1024;  ///< The most that is mixed at a time.
    int channels = kMixChannels;  ///< Of the output. A delay line has room for as many of a signal's channels.
    SpeakerMode speakers = SpeakerMode::kStereo;
};

struct ParameterDescription {
    const char* name;
    const char* label;  ///< The unit.
    float minimum;
    float maximum;
    float defaultValue;
    const char* help;
};

}  // namespace Chime

/// Describes an effect to the system's registry.
struct CHIME_DSP_PLUGIN_DESC {
    const char* name = "";
    uint32_t version = Chime::kPluginVersion;
    CHIME_DSP_TYPE type = CHIME_DSP_TYPE::kUnknown;
    std::span<const Chime::ParameterDescription> parameters;
    std::unique_ptr<Chime::Effect> (*create)(const Chime::MixFormat& format) = nullptr;
};

namespace Chime {

/// Bit n stands for channel n. An effect leaves the channels alone whose bits are clear.
using ChannelMask = uint16_t;
inline constexpr int kMaxEffectChannels = 16;
inline constexpr ChannelMask kAllChannels = 0xFFFF;

constexpr bool hasChannel(ChannelMask mask, int channel) {
    return mask >> channel & 1;
}

template <class Action>
void forEachChannel(ChannelMask mask, int channels, Action action) {
    for (int channel = 0; channel < channels; ++channel) {
        if (hasChannel(mask, channel)) action(channel);
    }
}

/// The signal processing of one `DSP`. The mixer's lock keeps all calls apart, so an effect needs none of its own.
class Effect {
public:
    using Buffer = PoolVector<std::byte>;

    /// The factory for a subclass's description.
    template <class T>
    static std::unique_ptr<Effect> create(const MixFormat& format) {
        return std::make_unique<T>(format);
    }

    virtual ~Effect() = default;

    /// How many bytes `m_Buffer` must have once this parameter is set. The `DSP` sees to that, so that the mixer never
    /// waits for an allocation.
    virtual size_t getBufferSize(int /*index*/, float /*value*/) const { return 0; }
    /// The index and the value are within the description's limits. In the middle of a sound the effect must glide to
    /// the value, or else call `forget`.
    virtual void setParameter(int index, float value) = 0;
    /// Takes the parameters as they are: there is no sound that a jump could disturb.
    virtual void settle() {}
    virtual float getParameter(int index) const = 0;
    virtual std::string getParameterText(int index) const;

    /// Called once, after every parameter has been given its default.
    virtual void start() {}
    /// Called between blocks when parameters have been set: the place for costly consequences.
    virtual void update() {}
    /// Forgets the signal so far.
    virtual void reset() {}
    /// Processes interleaved frames in place. Must not allocate.
    virtual void read(float* samples, uint32_t frames, int channels, ChannelMask mask) = 0;
    /// Bytes of delay lines and other buffers, which belong in the `MemoryPool`.
    virtual size_t getMemoryUsed() const { return m_Buffer.size(); }

protected:
    friend class DSP;

    void clearBuffer() { std::ranges::fill(m_Buffer, std::byte{}); }
    /// Resets the effect, which its signal will be joined to anew.
    void forget() {
        reset();
        m_HasForgotten = true;
    }

    Buffer m_Buffer;

private:
    bool m_HasForgotten = false;
};

/// An effect as a node of the mixer: see `ChannelGroup::addDSP` and `Channel::addDSP`.
class DSP {
public:
    DSP(std::shared_ptr<Mixer> mixer, const CHIME_DSP_PLUGIN_DESC& description);
    ~DSP();
    DSP(const DSP&) = delete;
    DSP& operator=(const DSP&) = delete;

    const CHIME_DSP_PLUGIN_DESC& getDescription() const { return m_Description; }
    bool belongsTo(const Mixer& mixer) const { return m_Mixer.get() == &mixer; }
    void getMemoryUsed(MemoryTracker& tracker) const;

    /// Clamps the value to the parameter's range. With `kOutOfMemory` the effect stays as it was.
    CHIME_RESULT setParameter(int index, float value);
    CHIME_RESULT getParameter(int index, float& value, std::string* text = nullptr) const;
    /// An effect that comes back into use has forgotten what it heard before.
    void setBypass(bool bypass);
    void setChannelMask(ChannelMask mask);
    void reset();
    /// Takes it out of its group or channel.
    void remove();

    // For the mixer, groups and voices, under the mixer's lock.

    vexil::ListNode<DSP>& getGroupNode() { return m_GroupNode; }
    void update() { m_Effect->update(); }
    /// For an effect that joins another signal, whose last frame this was.
    void join(const SpeakerFrame& lastFrame);
    /// True if its output may have jumped. It must be told where the signal was cut, because an echo would repeat that.
    bool process(float* samples, uint32_t frames, int channels, bool isCut = false);

private:
    static constexpr uint64_t kForever = INT64_MAX;

    bool hasParameter(int index) const { return index >= 0 && index < std::ssize(m_Description.parameters); }
    /// The effect has forgotten the signal of these channels, or hears another.
    void startAnew(ChannelMask channels = kAllChannels);
    void forget();
    void fadeIn(ChannelMask channels = kAllChannels);
    void fade(float* samples, uint32_t frames, int channels, ChannelMask mask);

    std::shared_ptr<Mixer> m_Mixer;
    CHIME_DSP_PLUGIN_DESC m_Description;
    std::unique_ptr<Effect> m_Effect;
    vexil::ListNode<DSP> m_GroupNode{this};
    vexil::ListNode<DSP> m_RequestNode{this};
    ChannelMask m_ChannelMask = kAllChannels;
    GainRamp m_Input{1};        ///< The part of the signal that the effect hears,
    ChannelMask m_Joining = 0;  ///< in these channels. It hears all of the others.
    bool m_PassesRest = true;   ///< Past the effect, as before it joined.
    GainRamp m_Output{1};       ///< Of the effect; 0 bypasses it.
    Splice m_Start;             ///< Of the signal before the effect.
    bool m_IsSilent = true;
    uint64_t m_SilentFrames = kForever;  ///< Since anything went in or came out.
    bool m_HasJumped = false;            ///< Since the last block.
};

}  // namespace Chime
