using System.Collections;
using VexilEngine;

/// Plays clips from a table, either on its own audio source or on pooled sources that copy its settings.
public class TPSoundPlayer : TPActor
{
    const string PooledSoundName = "PooledSound";
    const float LowestPitch = 0.5f;
    const float HighestPitch = 2;

    static readonly TPObjectPool sourcePool = new TPObjectPool();

    /// The table when `loadFromResources` is set: resource paths, loaded at each selection.
    public string[] clipNames;
    /// The table otherwise.
    public AudioClip[] clips;
    public bool loadFromResources;
    /// Registers beside the main player instead of replacing it.
    public bool useAltSlot;

    AudioSource source;

    public override void OnInitialize()
    {
        source = audio;
        if (loadFromResources)
            Register(ref TPDeviceSettings.resourceSoundPlayer);
        else if (useAltSlot)
            Register(ref TPDeviceSettings.altSoundPlayer);
        else
            Register(ref TPDeviceSettings.mainSoundPlayer);
    }

    public void SelectClip(int index)
    {
        source.clip = loadFromResources ? (AudioClip)Resources.Load(clipNames[index]) : clips[index];
        source.volume = loadFromResources ? TPDeviceSettings.resourceClipVolume : TPDeviceSettings.clipVolume;
    }

    public void PlayClip(int index) => PlayClipPitched(index, 1);

    public void PlayClipPitched(int index, float pitch)
    {
        Prepare(index, 1, pitch, false);
        source.Play();
    }

    public void PlayClipRestart(int index, bool loop)
    {
        Prepare(index, 1, 1, loop);
        source.Stop();
        source.Play();
    }

    // The pooled forms return their source, which a looping sound needs for `StopSource`.
    public AudioSource PlayPooled(int index) => PlayPooledScaledLoop(index, 1, false);

    public AudioSource PlayPooledScaled(int index, float volume) => PlayPooledScaledLoop(index, volume, false);

    public AudioSource PlayPooledLoop(int index, bool loop) => PlayPooledScaledLoop(index, 1, loop);

    public AudioSource PlayPooledScaledLoop(int index, float volume, bool loop)
    {
        Prepare(index, volume, 1, loop);
        return Play();
    }

    public AudioSource PlayPooledPitched(int index, float pitch)
    {
        Prepare(index, 1, pitch, false);
        return Play();
    }

    public AudioSource PlayPooledAt(Vector3 position, int index)
    {
        Prepare(index, 1, 1, false);
        return PlayAt(position);
    }

    /// Plays the selected clip on a pooled source that travels with this object's parent.
    public AudioSource Play()
    {
        GameObject pooled = TakeSoundObject();
        TPObjectFactory.AttachTransform(cachedTransform.parent, pooled.transform);
        return PlayOn(pooled, pooled.audio);
    }

    public AudioSource PlayAt(Vector3 position)
    {
        GameObject pooled = TakeSoundObject();
        pooled.transform.position = position;
        return PlayOn(pooled, pooled.audio);
    }

    /// Unless the sound loops, the object goes back to the pool when it has ended.
    public AudioSource PlayOn(GameObject soundObject, AudioSource pooled)
    {
        pooled.clip = source.clip;
        pooled.volume = source.volume;
        pooled.pitch = source.pitch;
        pooled.loop = source.loop;
        pooled.Play();
        if (!source.loop)
        {
            float length = source.clip != null ? source.clip.length / pooled.pitch : 0;
            StartCode(code => ReturnAfterProgram(code, soundObject, length));
        }
        return pooled;
    }

    public void Replay()
    {
        if (source == null)
            return;
        source.loop = false;
        source.pitch = 1;
        source.Play();
    }

    public void Stop() => StopSource(source);

    public void StopSource(AudioSource playing)
    {
        playing.Stop();
        playing.pitch = 1;
        if (playing != source)
            ReleaseSource(playing);
    }

    public void ReleaseSource(AudioSource pooled) => sourcePool.Release(pooled.gameObject);

    public void SetVolume(float volume) => source.volume = volume;

    public void SetPitch(float pitch) => source.pitch = Mathf.Clamp(pitch, LowestPitch, HighestPitch);

    /// The volume stays down until the next clip is selected.
    public void FadeOut(float duration)
    {
        if (source != null)
            StartCode(code => FadeOutProgram(code, duration));
    }

    static GameObject TakeSoundObject()
    {
        return sourcePool.TakeGameObject(unused => new GameObject(PooledSoundName, typeof(AudioSource)), null, null);
    }

    static IEnumerator ReturnAfterProgram(TPCode code, GameObject soundObject, float delay)
    {
        yield return null;
        yield return code.Wait(delay);
        sourcePool.Release(soundObject);
    }

    IEnumerator FadeOutProgram(TPCode code, float duration)
    {
        yield return null;
        float[] level = { source.volume };
        code.TweenFloatCell(level, level[0], 0, duration);
        for (; level[0] > 0; source.volume = level[0])
            yield return null;
        source.Stop();
    }

    void Register(ref TPObjectSuper slot)
    {
        if (slot != null)
            slot.DestroyObject();
        slot = this;
    }

    void Prepare(int index, float volume, float pitch, bool loop)
    {
        SelectClip(index);
        source.volume *= volume;
        source.loop = loop;
        SetPitch(pitch);
    }
}
