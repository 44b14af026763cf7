using System.Collections;
using System.Runtime.CompilerServices;
using VexilEngine;

namespace VexilEngine
{
    /// <summary>See AudioScriptTests.cpp.</summary>
    internal static class Ears
    {
        [MethodImpl(MethodImplOptions.InternalCall)]
        public static extern float TakeLoudest();
    }
}

public class AudioSourceTests : ScriptTest
{
    private static AudioSource Speaker => GameObject.Find("Speaker").audio;

    public IEnumerator PlaysForItsDelayAndItsLength()
    {
        Check.Near(0.1f, Speaker.clip.length);
        Speaker.pitch = 0.5f;
        Speaker.Play(4410);
        yield return Frames(13);
        Check.Equal(true, Speaker.isPlaying);
        yield return Frames(4);
        Check.Equal(false, Speaker.isPlaying);
    }

    public IEnumerator WhatIsLateStartsAtOnce()
    {
        float untilBeat = -0.01f;
        Speaker.Play((ulong)(untilBeat * 44100));
        yield return Frames(2);
        Check.Equal(true, Speaker.isPlaying);
        yield return Frames(4);
        Check.Equal(false, Speaker.isPlaying);
    }

    public IEnumerator APitchOfZeroHoldsItsClip()
    {
        Speaker.Play();
        yield return Frames(2);
        Speaker.pitch = 0;
        yield return Frames(20);
        Speaker.pitch = 1;
        yield return Frames(2);
        Check.Equal(true, Speaker.isPlaying);
        yield return Frames(4);
        Check.Equal(false, Speaker.isPlaying);
    }

    public IEnumerator AShotIsAsLoudAsItsScale()
    {
        yield return Frames(8);  // The greeter has spoken.
        Ears.TakeLoudest();
        Speaker.PlayOneShot(Speaker.clip);
        yield return Frames(8);
        float whole = Ears.TakeLoudest();
        Speaker.PlayOneShot(Speaker.clip, 0.25f);
        yield return Frames(8);
        Check.True(whole > 0);
        Check.Near(whole / 4, Ears.TakeLoudest());
    }

    public IEnumerator AModulePlaysOnThroughItsRestart()
    {
        AudioSource band = GameObject.Find("Band").audio;
        band.Play();
        yield return Frames(30);
        Check.Equal(true, band.isPlaying);
    }

    public IEnumerator NeitherEndsNorPlaysAgainWhenItLeavesADoomedObject()
    {
        AudioSource greeter = GameObject.Find("Greeter").audio, blast = Speaker;
        var ship = new GameObject("Ship");
        greeter.transform.parent = ship.transform;
        blast.transform.parent = ship.transform;
        yield return Frames(2);
        greeter.Stop();
        blast.loop = true;
        blast.Play();
        Destroy(ship);
        greeter.transform.parent = null;
        blast.transform.parent = null;
        yield return Frames(3);
        Check.True(!ship && !greeter.isPlaying && blast.isPlaying);
    }

    public IEnumerator WhatAppearsInAPhysicsStepPlaysBeforeItsFirstUpdate()
    {
        var cannon = new GameObject("Cannon", typeof(Cannon));
        yield return Frames(3);
        Check.True(cannon.GetComponent<Cannon>().explosion);
        yield return Frames(6);
        Check.False(cannon.GetComponent<Cannon>().explosion);
    }

    public IEnumerator LoopsUntilItsClipIsTakenAway()
    {
        Speaker.loop = true;
        Speaker.volume = 2;
        Speaker.Play();
        Speaker.PlayOneShot(null);
        Speaker.PlayOneShot(Speaker.clip, 0.5f);
        yield return Frames(20);
        Check.Equal(1f, Speaker.volume);
        Check.Equal(true, Speaker.isPlaying);
        Speaker.clip = null;
        Check.Equal(false, Speaker.isPlaying);
    }
}

public class Cannon : MonoBehaviour
{
    public Object explosion;

    private void FixedUpdate()
    {
        explosion = Instantiate(GameObject.Find("Greeter"));
        ((GameObject)explosion).AddComponent(typeof(Explosion));
        enabled = false;
    }
}

public class Explosion : MonoBehaviour
{
    private void Update()
    {
        if (!audio.isPlaying) Destroy(gameObject);
    }
}
