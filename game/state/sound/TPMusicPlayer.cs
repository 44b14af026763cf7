using System.Collections;
using VexilEngine;

public enum TPMusicTrack
{
    Stage = 1,
    Vehicle = 2,
    /// The game-over music, leaving the tutorial's playing.
    Ending = 3,
    Tutorial = 4,
    GameOver = 5,
}

/// Switches between the level's music sources and keeps them all at one volume.
public class TPMusicPlayer : MonoBehaviour
{
    // The sources, by the number in their object's name. Source 0 only follows the volume.
    const int StageSource = 1;
    const int TutorialSource = 2;
    const int VehicleLead = 3;
    const int VehicleBeat = 4;
    const int GameOverSource = 5;
    const int SourceCount = 6;
    /// Seconds of play before a resumed game has its music back.
    const float ResumeDelay = 1;

    static TPObjectRing<AudioSource> sources = new TPObjectRing<AudioSource>();

    public static void Play(TPMusicTrack track)
    {
        switch (track)
        {
            case TPMusicTrack.Stage:
                Stop(VehicleLead, VehicleBeat);
                sources[StageSource].Play();
                break;
            case TPMusicTrack.Vehicle:
                Stop(TutorialSource, StageSource);
                sources[VehicleLead].Play();
                sources[VehicleBeat].Play();
                break;
            case TPMusicTrack.Ending:
                Stop(StageSource, VehicleLead, VehicleBeat);
                sources[GameOverSource].Play();
                break;
            case TPMusicTrack.Tutorial:
                Stop(VehicleLead, VehicleBeat, StageSource);
                sources[TutorialSource].Play();
                break;
            case TPMusicTrack.GameOver:
                Stop(VehicleLead, VehicleBeat, TutorialSource, StageSource);
                sources[GameOverSource].Play();
                break;
        }
    }

    public static void SetVolume(float volume)
    {
        for (int i = 0; i < sources.Count; i++)
            sources[i].volume = volume;
    }

    static void Stop(params int[] numbers)
    {
        foreach (int number in numbers)
            sources[number].Stop();
    }

    void Awake() => sources = new TPObjectRing<AudioSource>(TPObjectNames.MusicObject, SourceCount);

    void Start()
    {
        SetVolume(TPGameState.StartVolume);
        if (TPGameState.resuming)
            StartCoroutine(StageMusicRoutine());
    }

    static IEnumerator StageMusicRoutine()
    {
        yield return new WaitForSeconds(ResumeDelay);
        // Whoever has lost his vehicle meanwhile, or the game, has his music already.
        for (int i = StageSource; i < sources.Count; i++)
        {
            if (sources[i].isPlaying)
                yield break;
        }
        Play(TPGameState.counterEngaged ? TPMusicTrack.Vehicle : TPMusicTrack.Stage);
    }
}
