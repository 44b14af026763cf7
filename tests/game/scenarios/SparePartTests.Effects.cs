using System;
using System.Collections;
using VexilEngine;

/// The spare scripts that have one effect each. A method places its script and answers with the test for that effect.
public partial class SparePartTests
{
    public IEnumerator EachSmallScriptHasItsEffectInItsTime()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Takes(0, SpinnerFacesItsTarget);
        yield return Takes(0, CracklesLieAlongTheirRay);
        yield return Takes(0, ImageCentresItself);
        yield return Takes(0, SpriteLooksPressed);
        yield return Takes(0.3f, SignSwaysFourSteps);
        yield return Takes(0.4f, WildBoltDoublesItsHeading);
        yield return Takes(0.5f, SparksFlyApart);
        yield return Takes(0.5f, PlainObjectRunsAProgramAndOutlivesItsParent);
        yield return Takes(0.7f, CurtainFadesAndSwitches);
        yield return Takes(1, BlinkerSpinsInView);
        yield return Takes(1.2f, BurstParks<TPParticleToggleF>);
        yield return Takes(1.5f, BurstParks<TPParticleToggleE>);
        yield return Takes(1.6f, RecordRowsDropWithTheNewScore);
        yield return Takes(0, LightningReachesIntoView);
        yield return Takes(0, LoadingScreenLoadsItsLevel);
    }

    public IEnumerator ZonesTellHowNearDangerIsAndAClipsEventFiresTheSkimmersGun()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        Vector3 centre = TPStageDirector.target.position;
        Zone(centre, 200).AddComponent<TPZoneCounterB>();
        GameObject inner = Zone(centre, 100);
        inner.AddComponent<TPZoneCounter>();
        inner.AddComponent<TPNameLog>();
        ExpectLog("Zone | Spire0 | 1");

        Transform spire = RaiseSpire(centre + Ahead(400)).transform;
        foreach (float distance in new[] { 300, 180, 80, 180, 300 })
        {
            spire.position = centre + Ahead(distance);
            yield return Frames(3);
            Note(TPStageActor.zoneLevel);
        }
        CheckNotes("Clear Outer Inner Outer Clear");

        var bolts = new TPObjectRing<TPShot>(TPObjectNames.Bolt, 20);
        int flying = bolts.ActiveCount;
        Find<TPStageActor>().FireShot();
        Check.True(bolts.ActiveCount == flying + 1 && TPStageActor.busy, "a bolt has left");
        yield return Until(() => !TPStageActor.busy, 0.2f, "the gun cools");
    }

    static GameObject Zone(Vector3 centre, float radius)
    {
        GameObject zone = TPObjectFactory.InstantiateAt(GameObject.Find("ShopBlast"), centre, "Zone");
        zone.tag = nameof(TPTag.Neutral);
        zone.GetComponent<SphereCollider>().radius = radius;
        return zone;
    }

    static ParticleEmitter AddEmitter(Component owner)
    {
        return (ParticleEmitter)owner.gameObject.AddComponent("EllipsoidParticleEmitter");
    }

    static bool IsAt(Vector3 place, Transform thing) => Vector3.Distance(place, thing.position) < 0.01f;

    static Func<bool> SpinnerFacesItsTarget()
    {
        Transform spinner = Build<TPSpinner>(script => script.target = Hero).transform;
        spinner.position = Vector3.left * 50;
        return () => spinner.forward.x > 0.99f;
    }

    static Func<bool> CracklesLieAlongTheirRay()
    {
        ParticleEmitter emitter = Build<TPParticleEmitterF>(script =>
        {
            script.origin = AddEmitter(script).transform;
            script.gameObject.AddComponent<ParticleRenderer>().material = AnyMaterial;
            script.textures = new Texture[] { Hud.bannerPicture };
            script.energyMin = script.energyMax = 1;
        }).particleEmitter;
        Predicate<Particle> isOnRay = spark => spark.position.x == 0 && Mathf.Abs(spark.position.z - 50) <= 40;
        return () => Array.FindAll(emitter.particles, isOnRay).Length == 100;
    }

    static Func<bool> ImageCentresItself()
    {
        Texture2D picture = Hud.bannerPicture;
        GUITexture image = Build<TPGuiImage>(script =>
        {
            script.gameObject.AddComponent<GUITexture>().texture = picture;
            script.centred = true;
        }).guiTexture;
        var centred = new Rect(-picture.width / 2f, -picture.height / 2f, picture.width, picture.height);
        return () => image.pixelInset.Equals(centred);
    }

    static Func<bool> SpriteLooksPressed()
    {
        var sprite = Build<TPGuiSprite>(script =>
        {
            script.gameObject.AddComponent<GUITexture>();
            script.normal = Hud.bannerPicture;
            script.pressed = Hud.bannerAlertPicture;
            script.transform.position = new Vector3(0.5f, 0.5f, 0);
        });
        Func<float, Texture> lookFor = x =>
        {
            sprite.UpdatePressed(new Vector2(x, 161));
            return sprite.guiTexture.texture;
        };
        Func<Action, Texture> lookAfter = change =>
        {
            change();
            return lookFor(241);
        };
        return () => lookFor(241) == sprite.pressed && lookFor(239) == sprite.normal &&
                     lookAfter(sprite.Hide) == sprite.normal && lookAfter(sprite.Show) == sprite.pressed;
    }

    static Func<bool> SignSwaysFourSteps()
    {
        Transform sign = Build<TPScaledChildC>(script =>
        {
            script.material = AnyMaterial;
            script.part = script.transform;
            script.positionStep = Vector3.right;
        }).transform;
        return () => IsAt(new Vector3(4, 6, 0), sign);
    }

    static Func<bool> WildBoltDoublesItsHeading()
    {
        Transform bolt = BuildWildBolt(45).transform;
        return () => bolt.position.x > 100 && Mathf.Abs(bolt.position.z) < 0.1f;
    }

    static Func<bool> SparksFlyApart()
    {
        var pair = Build<TPBobbing>(script =>
        {
            script.sideA = Spawn<Transform>(script.transform);
            script.sideB = Spawn<Transform>(script.transform);
        });
        return () => pair.transform.position.z > 90 && (pair.sideA.position - pair.sideB.position).magnitude > 0.4f;
    }

    static Func<bool> PlainObjectRunsAProgramAndOutlivesItsParent()
    {
        var parent = Spawn<TPActor>();
        var plain = Spawn<TPPlainObject>(parent.transform);
        parent.DestroyChildActors(null);
        plain.StartCode(Rise);
        return () => parent == null && IsAt(Vector3.up, plain.transform);
    }

    static IEnumerator Rise(TPCode code)
    {
        yield return code.MoveBy(Vector3.up, 0.5f);
    }

    static Func<bool> CurtainFadesAndSwitches()
    {
        var fade = Build<TPGuiFade>(script =>
        {
            script.curtain = script.gameObject.AddComponent<GUITexture>();
            script.objectA = Build<TPEmptyBehaviour>(sleeper => sleeper.enabled = false);
            script.endObject = Spawn<TPEmptyBehaviour>();
        });
        return () => fade.curtain.color.a < 0.001f && fade.objectA.enabled && !fade.endObject.enabled;
    }

    static Func<bool> BlinkerSpinsInView()
    {
        GameObject body = TPObjectFactory.InstantiateAt(TPResources.Model(TPObjectNames.Rocket), Ahead(20));
        body.AddComponent<TPBlinkEffect>().tracked = body.transform;
        return () => body.transform.eulerAngles.y > 65;
    }

    static Func<bool> BurstParks<T>() where T : TPEffect
    {
        T burst = Build<T>(script => script.emitters = new[] { AddEmitter(script) });
        return () => !burst.emitters[0].emit && IsAt(TPSceneObjects.EffectParkPosition, burst.transform);
    }

    static Func<bool> RecordRowsDropWithTheNewScore()
    {
        PlayerPrefs.SetInt(TPSaveKeys.RecordScore(1), 70);
        TPGameState.score = 50;
        TPGameState.newResult = true;
        var rows = Build<TPNumberDisplay>(script =>
        {
            script.rowBars = Array.ConvertAll(script.values, unused => Spawn<GUITexture>());
            script.rowTexts = Array.ConvertAll(script.values, unused => Spawn<GUIText>());
        });
        return () => rows.rowTexts[0].pixelOffset.y < -240 && PlayerPrefs.GetInt(TPSaveKeys.RecordScore(2)) == 50;
    }

    /// Scripts cannot read a line back, but a marker can tell whether it is seen.
    static Func<bool> LightningReachesIntoView()
    {
        Hero.position = Vector3.right * 400;
        var lightning = Build<TPLineEffect>(script =>
        {
            script.gameObject.AddComponent<LineRenderer>().material = AnyMaterial;
            script.gameObject.AddComponent<TPBlinkEffect>().enabled = false;
            script.step = Vector3.right * 14;
        });
        return () => lightning.GetComponent<TPBlinkEffect>().onScreen;
    }

    static Func<bool> LoadingScreenLoadsItsLevel()
    {
        Build<TPLoadingScreen>(script => script.gameObject.AddComponent<GUIText>());
        return () => Application.loadedLevelName == TPDeviceSettings.loadLevelName;
    }

    Coroutine Takes(float seconds, Func<Func<bool>> place) => StartCoroutine(TimeEffect(seconds, place));

    IEnumerator TimeEffect(float seconds, Func<Func<bool>> place)
    {
        const float Tolerance = 4 * FrameTime;
        yield return Until(place(), seconds + Tolerance, place.Method.Name);
        Check.Near(seconds, waited, Tolerance, place.Method.Name);
    }
}
