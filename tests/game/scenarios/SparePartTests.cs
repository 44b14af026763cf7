using System;
using System.Collections;
using System.Reflection;
using VexilEngine;

/// The scripts that are there for level authors but that none of the game's levels holds, tried out on the stage.
public partial class SparePartTests : MenuTest
{
    static Material AnyMaterial => TPPlayer.instance.bodyRenderer.material;

    public IEnumerator AMortarsShellMarksTheHeroAndFallsOnHimAndAZoneDrainsAndRefunds()
    {
        yield return QuietGame(TPGameMode.Normal);
        StopRegeneration();
        TPSpawnedProp shell = BuildShell();
        Renderer ring = shell.ringRenderer;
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

    public IEnumerator AShellIsDrawnToTheDomeAndBurstsOnAnythingElse()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGameState.shelterCentre = new Vector3(500, 0, 300);
        foreach (TPTag met in new[] { TPTag.Neutral, TPTag.Shelter, TPTag.Hopper })
        {
            GameObject body = Zone(Ahead(300), 5), zone = Zone(Ahead(300), 5);
            body.layer = TPStageObjects.wisps[0].gameObject.layer;
            zone.tag = met.ToString();
            TPSpawnedProp shell = BuildShell(body);
            shell.enabled = true;
            yield return Seconds(1);
            Note(!shell.enabled ? "burst" : shell.transform.position.x > 5 ? "drawn" : "climbing");
            Destroy(body);
            Destroy(zone);
        }
        CheckNotes("climbing drawn burst");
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
        var inside = new Vector2(marker.GetRect().x + 1, marker.GetRect().y + 1);
        marker.Hide();
        Check.False(marker.HitTest(inside), "a hidden marker is hit");
        marker.Show();
        Check.True(marker.HitTest(inside), "it is hit again");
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
        player.StopSource(pooled);
        Check.False(pooled.isPlaying || pooled.gameObject.active, "the stopped loop is still out");

        Action<AudioSource> hear = source => Note(FormattableString.Invariant(
            $"{source.isPlaying}/{source.volume}/{source.pitch}/{source.loop}"));
        hear(player.PlayPooled(0));
        hear(player.PlayPooledScaled(0, 0.25f));
        hear(player.PlayPooledLoop(0, true));
        CheckNotes("True/1/1/False True/0.25/1/False True/1/1/True");
        Check.Near(Ahead(9), player.PlayPooledAt(Ahead(9), 0).transform.position, 0, "a placed sound");
        Action[] calls = { () => player.PlayClipPitched(0, 0.1f), () => player.SetVolume(0.5f), player.Stop,
                           player.Replay, () => player.PlayClip(0) };
        foreach (Action call in calls)
        {
            call();
            hear(player.audio);
        }
        CheckNotes("True/1/0.5/False True/0.5/0.5/False False/0.5/1/False True/0.5/1/False True/1/1/False");
    }

    public IEnumerator UnlockedTouchInputWaitsForEveryFingerToLift()
    {
        var input = Spawn<TPTouchInput>();
        input.Locked = true;
        Press(0, 100, 100);
        yield return Frames(2);
        input.Locked = false;
        yield return Frames(2);
        Check.False(input.FindTouch(point => true).HasValue, "the held finger counts");

        Release(0);
        yield return Frames(3);
        Press(0, 100, 100);
        Press(1, 300, 100);
        yield return Frames(2);
        Check.Near(300, input.FindTouch(point => point.x > 200).Value.position.x, 1);
        Check.True(!input.Locked && input.GetSlot(1).HasValue && !input.GetSlot(2).HasValue, "the slots by finger");
    }

    /// Without a sensor the device lies on its back.
    public IEnumerator TiltIsMeasuredFromItsReference()
    {
        var input = Build<TPTiltInput>(script => script.calibrated = true);
        Action[] changes = { () => { }, () => input.SetReference(10), () => TPDeviceSettings.invertTilt = true,
                             input.Calibrate };
        foreach (Action change in changes)
        {
            change();
            yield return Frames(2);
            Note($"{input.tilt:0}");
        }
        CheckNotes("40 -10 10 0");
        Check.Near(new Vector3(0, 0, -90), new Vector3(input.angleRight, input.angleUp, input.angleForward), 0.1f);
        Check.Near(0, TPDeviceSettings.tiltNeutral, 0.1f, "the reference for the next level");
    }

    /// Scripts cannot read the fixed settings back.
    public void TheDesktopTakesTheFixedSettingsAndIsNoOldDevice()
    {
        TPDeviceSettings.ApplyFixedSettings();
        TPDeviceSettings.AllowScreenDimming();
        TPDeviceSettings.legacyDevice = true;
        TPDeviceSettings.DetectDevice();
        Check.False(TPDeviceSettings.legacyDevice);
    }

    /// A component, by default on a new object, which wakes only after `setUp`, as one from a level does.
    static T Build<T>(Action<T> setUp, GameObject owner = null) where T : Component
    {
        owner = owner ?? new GameObject(typeof(T).Name);
        owner.active = false;
        T component = owner.AddComponent<T>();
        setUp(component);
        owner.active = true;
        return component;
    }

    static TPSpawnedProp BuildShell(GameObject owner = null)
    {
        Renderer ring = Spawn<MeshRenderer>();
        ring.material = AnyMaterial;
        return Build<TPSpawnedProp>(shell => { shell.ringRenderer = ring; shell.enabled = false; }, owner);
    }

    static T BuildRay<T>() where T : TPParticleLine
    {
        return Build<T>(ray => ray.origin = AddEmitter(ray).transform);
    }
}
