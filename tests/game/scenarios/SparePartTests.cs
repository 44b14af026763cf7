using System;
using System.Collections;
using System.Reflection;
using VexilEngine;

/// The scripts that are there for level authors but that none of the game's levels holds, tried out on the stage.
public partial class SparePartTests : StageTest
{
    static Material AnyMaterial => TPPlayer.instance.bodyRenderer.material;

    public IEnumerator AMortarsShellMarksTheHeroAndFallsOnHimAndAZoneDrainsAndRefunds()
    {
        yield return QuietGame(TPGameMode.Normal);
        StopRegeneration();
        Renderer ring = Spawn<MeshRenderer>();
        ring.material = AnyMaterial;
        var shell = Build<TPSpawnedProp>(prop => { prop.ringRenderer = ring; prop.enabled = false; });
        Build<TPMover>(mortar => { mortar.muzzle = mortar.transform; mortar.shots = new[] { shell }; })
            .transform.position = Ahead(100);
        var zone = Build<TPGaugeZone>(drain => drain.burnEmitters = new ParticleEmitter[0]);

        yield return Seconds(3);
        Check.True(ring.enabled, "the ring shows");
        Check.Near(Hero.position, ring.transform.position, 5, "the ring");
        Check.Near(180, shell.transform.position.y, 1, "the shell's height");
        Check.Equal(105f, TPGameState.gauge);
        Find<TPMover>().StopAllCoroutines();
        zone.Collapse();
        yield return Until(() => !shell.enabled, 4, "the shell bursts");
        Check.Near(1.8f + 0.3f + 1.8f + 2.2f - 3, waited, 0.4f, "the rest of its flight");
        Check.Equal(107f, TPGameState.gauge);
    }

    public IEnumerator QuadsBuildTheirMeshesAndRaysLayOutTheirParticles()
    {
        yield return QuietGame(TPGameMode.Normal);
        var above = Build<Camera>(eye => { eye.enabled = false; eye.transform.eulerAngles = new Vector3(90, 0, 0); });
        var beam = Build<TPBillboard>(quad =>
        {
            quad.material = AnyMaterial;
            quad.viewCamera = above;
            quad.length = 4;
        });
        var glow = Build<TPBillboardC>(quad => quad.material = AnyMaterial);
        var marker = Build<TPScreenMarker>(quad => quad.material = AnyMaterial);
        var ripple = Build<TPScaledChildB>(quad => { quad.material = AnyMaterial; quad.part = quad.transform; });
        var column = BuildRay<TPParticleEmitterE>();
        var pulse = BuildRay<TPParticleEmitterA>();
        var lash = BuildRay<TPParticleEmitterC>();
        yield return Seconds(1.35f);

        // Scripts cannot read a mesh back.
        FieldInfo vertices = typeof(TPBillboard).GetField("vertices", BindingFlags.Instance | BindingFlags.NonPublic);
        var corners = (Vector3[])vertices.GetValue(beam);
        Check.Near(new Vector3(1, 0, -1), corners[0], 0.01f);
        Check.Near(new Vector3(-1, 0, 5), corners[3], 0.01f);
        Check.Near(1, Mathf.Abs(Vector3.Dot(glow.transform.forward, Camera.main.transform.forward)), 0.01f, "facing");
        marker.SetHitArea(-5, -5, 10, 10);
        Check.True(marker.HitTest(new Vector2(240, 160)), "the marker in the middle of the screen is hit");
        Check.Near(Vector3.one * 1.4f, ripple.transform.localScale, 0.001f, "the ripple at its widest");
        Check.Near(Vector3.up * 990, column.particleEmitter.particles[99].position, 1.5f, "the top of the column");

        yield return Seconds(1.6f);
        Check.False(pulse.enabled, "the pulse goes on");
        Check.True(Vector3.Angle(lash.origin.forward, Vector3.down) < 60, "the lash has come down");
    }

    public IEnumerator ASoundPlayerPoolsItsSourcesAndFadesItsOwn()
    {
        yield return QuietGame(TPGameMode.Normal);
        AudioClip clip = TPSoundBank.Clip(TPSound.SpireBlast);
        Action<TPSoundPlayer> setUp = owner =>
        {
            owner.gameObject.AddComponent<AudioSource>();
            owner.clips = new[] { clip };
        };
        TPSoundPlayer replaced = Build(setUp);
        TPSoundPlayer player = Build(setUp);

        AudioSource pooled = player.PlayPooledPitched(0, 5);
        yield return Until(() => !pooled.gameObject.active, clip.length, "the source goes back to the pool");
        Check.Near(clip.length / 2, waited, 3 * FrameTime, "the sound at the highest pitch");
        Check.True(replaced == null, "the first player is destroyed");
        Check.Equal(pooled, player.PlayPooledScaledLoop(0, 0.5f, true));
        Check.Near(0.5f, pooled.volume);

        player.PlayClipRestart(0, true);
        player.FadeOut(0.5f);
        yield return Until(() => !player.audio.isPlaying, 1, "the fade ends");
        Check.Near(0.5f, waited, 3 * FrameTime, "the fade");
        Check.True(pooled.isPlaying, "the loop plays on");
    }

    public IEnumerator UnlockedTouchInputWaitsForEveryFingerToLift()
    {
        var input = Spawn<TPTouchInput>();
        input.Locked = true;
        TestHost.Press(0, 100, 100);
        yield return Frames(2);
        input.Locked = false;
        yield return Frames(2);
        Check.False(input.FindTouch(point => true).HasValue, "the held finger counts");

        TestHost.Release(0);
        yield return Frames(3);
        TestHost.Press(0, 100, 100);
        TestHost.Press(1, 300, 100);
        yield return Frames(2);
        Check.Near(300, input.FindTouch(point => point.x > 200).Value.position.x, 1);
    }

    /// A component on a new object, which wakes only after `setUp`, as one from a level does.
    static T Build<T>(Action<T> setUp) where T : Component
    {
        var owner = new GameObject(typeof(T).Name) { active = false };
        T component = owner.AddComponent<T>();
        setUp(component);
        owner.active = true;
        return component;
    }

    static T BuildRay<T>() where T : TPParticleLine
    {
        return Build<T>(ray => ray.origin = AddEmitter(ray).transform);
    }
}
