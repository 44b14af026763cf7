using System;
using System.Collections.Generic;
using VexilEngine;

/// Plays every sound effect as a one-shot on the audio source of its object, so effects overlap and share one volume.
public class TPSoundBank : MonoBehaviour
{
    static AudioSource bankSource;
    static AudioClip[] clips;

    static readonly List<AudioClip> startedThisFrame = new List<AudioClip>();

    public float pitch = 1;

    public static AudioClip Clip(TPSound sound) => clips[(int)sound];

    public static void Play(TPSound sound) => Play(Clip(sound));

    /// For objects that bring a clip of their own.
    public static void Play(AudioClip clip)
    {
        // Copies that start together sound like one, only louder. A flare among twenty mites would drive the mixer
        // into its limiter, which turns everything else down, the music too.
        if (startedThisFrame.Contains(clip))
            return;
        startedThisFrame.Add(clip);
        bankSource.PlayOneShot(clip);
    }

    public static void SetVolume(float volume) => bankSource.volume = volume;

    void Awake()
    {
        clips = new AudioClip[Enum.GetNames(typeof(TPSound)).Length];
        for (int i = 0; i < clips.Length; i++)
            clips[i] = TPResources.Sound((TPSound)i);
        bankSource = audio;
        bankSource.pitch = pitch;
    }

    void Start() => SetVolume(TPGameState.StartVolume);

    void LateUpdate() => startedThisFrame.Clear();
}
