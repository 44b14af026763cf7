/*
 * Keeps a reverb object of the sound engine in step with a zone in the scene. The zone's
 * properties come from a table row or from the user, and both ways run through SetReverbPreset,
 * which settles them and then pushes them to the engine. The engine object is made when the zone
 * first joins the manager and is only switched off when it leaves. Until it exists, changes stay
 * in the fields, and CreateReverb pushes them later.
 */
#include "engine/audio/AudioReverbZone.h"

#include <algorithm>
#include <type_traits>

#include "audio/System.h"
#include "base/Log.h"
#include "engine/audio/AudioManager.h"
#include "engine/audio/AudioResultText.h"
#include "engine/object/DefineTransfer.h"
#include "engine/scene/Transform.h"

namespace vexil {
namespace {

/// Room, room HF, decay time, decay HF ratio, reflections and their delay, reverb and its delay, diffusion, density.
constexpr CHIME_REVERB_PROPERTIES kReverbPresetTable[AudioReverbZone::kUserPreset] = {
    {-10000, -10000, 1, 1, -2602, 0.007f, 200, 0.011f, 0, 0},             // 0
    {-1000, -100, 1.49f, 0.83f, -2602, 0.007f, 200, 0.011f, 100, 100},    // 1
    {-1000, -6000, 0.17f, 0.1f, -1204, 0.001f, 207, 0.002f, 100, 100},    // 2
    {-1000, -454, 0.4f, 0.83f, -1646, 0.002f, 53, 0.003f, 100, 100},      // 3
    {-1000, -1200, 1.49f, 0.54f, -370, 0.007f, 1030, 0.011f, 100, 60},    // 4
    {-1000, -6000, 0.5f, 0.1f, -1376, 0.003f, -1104, 0.004f, 100, 100},   // 5
    {-1000, -300, 2.31f, 0.64f, -711, 0.012f, 83, 0.017f, 100, 100},      // 6
    {-1000, -476, 4.32f, 0.59f, -789, 0.02f, -289, 0.03f, 100, 100},      // 7
    {-1000, -500, 3.92f, 0.7f, -1230, 0.02f, -2, 0.029f, 100, 100},       // 8
    {-1000, 0, 2.91f, 1.3f, -602, 0.015f, -302, 0.022f, 100, 100},        // 9
    {-1000, -698, 7.24f, 0.33f, -1166, 0.02f, 16, 0.03f, 100, 100},       // 10
    {-1000, -1000, 10.05f, 0.23f, -602, 0.02f, 198, 0.03f, 100, 100},     // 11
    {-1000, -4000, 0.3f, 0.1f, -1831, 0.002f, -1630, 0.03f, 100, 100},    // 12
    {-1000, -300, 1.49f, 0.59f, -1219, 0.007f, 441, 0.011f, 100, 100},    // 13
    {-1000, -237, 2.7f, 0.79f, -1214, 0.013f, 395, 0.02f, 100, 100},      // 14
    {-1000, -270, 1.49f, 0.86f, -1204, 0.007f, -4, 0.011f, 100, 100},     // 15
    {-1000, -3300, 1.49f, 0.54f, -2560, 0.162f, -229, 0.088f, 79, 100},   // 16
    {-1000, -800, 1.49f, 0.67f, -2273, 0.007f, -1691, 0.011f, 50, 100},   // 17
    {-1000, -2500, 1.49f, 0.21f, -2780, 0.3f, -1434, 0.1f, 27, 100},      // 18
    {-1000, -1000, 1.49f, 0.83f, -10000, 0.061f, 500, 0.025f, 100, 100},  // 19
    {-1000, -2000, 1.49f, 0.5f, -2466, 0.179f, -1926, 0.1f, 21, 100},     // 20
    {-1000, 0, 1.65f, 1.5f, -1363, 0.008f, -1153, 0.012f, 100, 100},      // 21
    {-1000, -1000, 2.81f, 0.14f, 429, 0.014f, 1023, 0.021f, 80, 60},      // 22
    {-1000, -4000, 1.49f, 0.1f, -449, 0.007f, 1700, 0.011f, 100, 100},    // 23
    {-1000, 0, 8.39f, 1.39f, -115, 0.002f, 985, 0.03f, 100, 100},         // 24
    {-1000, -400, 17.23f, 0.56f, -1713, 0.02f, -613, 0.03f, 100, 100},    // 25
    {-1000, -151, 7.56f, 0.91f, -626, 0.02f, 774, 0.03f, 100, 100},       // 26
};

// T is deduced from the value alone, because type_identity_t keeps the bounds out of deduction.
// That lets a float take a whole number as a bound, as in Limit(decayTime, 0.1f, 20), where plain
// std::clamp would not compile.
template <class T>
void Limit(T& value, std::type_identity_t<T> minimum, std::type_identity_t<T> maximum) {
    value = std::clamp(value, minimum, maximum);
}

}  // namespace

// The properties are stored one by one under flat names. For a zone with a preset below
// kUserPreset the loaded values do not last, since AwakeAfterLoad copies the table row over them.
template <class TransferFunction>
void AudioReverbZone::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_MinDistance, "m_MinDistance");
    transfer.Transfer(m_MaxDistance, "m_MaxDistance");
    transfer.Transfer(m_ReverbPreset, "m_ReverbPreset");
    transfer.Transfer(m_Properties.room, "m_Room");
    transfer.Transfer(m_Properties.roomHF, "m_RoomHF");
    transfer.Transfer(m_Properties.decayTime, "m_DecayTime");
    transfer.Transfer(m_Properties.decayHFRatio, "m_DecayHFRatio");
    transfer.Transfer(m_Properties.reflections, "m_Reflections");
    transfer.Transfer(m_Properties.reflectionsDelay, "m_ReflectionsDelay");
    transfer.Transfer(m_Properties.reverb, "m_Reverb");
    transfer.Transfer(m_Properties.reverbDelay, "m_ReverbDelay");
    transfer.Transfer(m_Properties.hfReference, "m_HFReference");
    transfer.Transfer(m_Properties.roomRolloffFactor, "m_RoomRolloffFactor");
    transfer.Transfer(m_Properties.diffusion, "m_Diffusion");
    transfer.Transfer(m_Properties.density, "m_Density");
    transfer.Transfer(m_Properties.lfReference, "m_LFReference");
    transfer.Transfer(m_Properties.roomLF, "m_RoomLF");
}
VEXIL_DEFINE_TRANSFER(AudioReverbZone)

void AudioReverbZone::CheckConsistency() {
    m_MinDistance = std::max(m_MinDistance, 0.0f);
    // Runs after the minimum is settled, so the range cannot be inverted: 10 and 5 become 10 and
    // 10.
    m_MaxDistance = std::max(m_MaxDistance, m_MinDistance);
    // The rows of the preset table lie within these limits, some right on them, such as the
    // reflections delay of 0.3 in row 18. Narrower limits would alter presets.
    Limit(m_Properties.room, -10000, 0);
    Limit(m_Properties.roomHF, -10000, 0);
    Limit(m_Properties.roomLF, -10000, 0);
    Limit(m_Properties.decayTime, 0.1f, 20);
    Limit(m_Properties.decayHFRatio, 0.1f, 2);
    Limit(m_Properties.reflections, -10000, 1000);
    Limit(m_Properties.reflectionsDelay, 0, 0.3f);
    Limit(m_Properties.reverb, -10000, 2000);
    Limit(m_Properties.reverbDelay, 0, 0.1f);
    Limit(m_Properties.hfReference, 1000, 20000);
    Limit(m_Properties.lfReference, 20, 1000);
    Limit(m_Properties.roomRolloffFactor, 0, 10);
    Limit(m_Properties.diffusion, 0, 100);
    Limit(m_Properties.density, 0, 100);
}

void AudioReverbZone::AwakeAfterLoad(AwakeMode mode) {
    Super::AwakeAfterLoad(mode);
    SetReverbPreset(m_ReverbPreset);
}

void AudioReverbZone::ApplyPreset() {
    // Negative presets fall back to row 0, and kUserPreset or above leaves the properties alone,
    // so the index stays within 0 to 26. The copy replaces the whole struct: fields that a row
    // does not list, such as hfReference, return to the struct's defaults.
    if (m_ReverbPreset < kUserPreset) m_Properties = kReverbPresetTable[std::max(m_ReverbPreset, 0)];
}

void AudioReverbZone::SetReverbPreset(int32_t preset) {
    m_ReverbPreset = preset;
    ApplyPreset();
    UpdateReverb();
}

void AudioReverbZone::SetReverbProperties(const CHIME_REVERB_PROPERTIES& properties) {
    m_Properties = properties;
    // Comes after the copy, because it pushes m_Properties to the engine at once. kUserPreset
    // keeps ApplyPreset from overwriting them.
    SetReverbPreset(kUserPreset);
}

void AudioReverbZone::Update() {
    const Transform* transform = FindComponent<Transform>();
    // The distances travel with the position, so a change to them reaches the engine at the next
    // update.
    if (m_Reverb && transform) m_Reverb->set3DAttributes(transform->GetPosition(), m_MinDistance, m_MaxDistance);
}

void AudioReverbZone::UpdateReverb() {
    Update();
    if (m_Reverb) m_Reverb->setProperties(m_Properties);
}

void AudioReverbZone::CreateReverb() {
    // An existing reverb counts as success and is used again, so the call may be repeated.
    const CHIME_RESULT result = m_Reverb ? Chime::kOk : GetAudioManager().GetSystem().createReverb(m_Reverb);
    if (result != Chime::kOk) return LogError(AudioResultText(result), GetInstanceID());
    // Needed for a reused reverb too, as RemoveFromManager switches it off.
    m_Reverb->setActive(true);
    UpdateReverb();
}

void AudioReverbZone::AddToManager() {
    CreateReverb();
    // The zone joins the list even if no reverb could be made; Update then does nothing.
    GetAudioManager().AddReverbZone(m_Node);
}

void AudioReverbZone::RemoveFromManager() {
    if (m_Reverb) m_Reverb->setActive(false);
    m_Node.RemoveFromList();
}

}  // namespace vexil
