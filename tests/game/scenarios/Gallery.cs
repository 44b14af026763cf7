using System.Collections;
using System.Collections.Generic;
using VexilEngine;
using static TPStageDirector;

/// Puts everything that the stage can show on the screen, and checks that each picture has its subjects in it. With
/// VEXIL_TEST_PICTURES set, it leaves the pictures to look at; "shooting" and "walker" are those of the README, at
/// VEXIL_SHARPNESS=3.
public class Gallery : StageTest
{
    /// Seconds after which the notices that open a game have gone.
    const float NoticeTime = 13;

    public IEnumerator Creatures()
    {
        yield return QuietGame(TPGameMode.Hard);
        yield return Picture("arrival", 0.1f, Hero);
        ProtectHero();
        TPGaugeTriggerA spire = RaiseSpire(new Vector3(-30, 0, 62));
        yield return Seconds(NoticeTime);
        wardens[0].transform.position = new Vector3(-46, 0, -20);
        Place(gulpers, new Vector3(52, 0, 76));
        Place(hives, new Vector3(14, 0, 66));
        Place(hoppers, new Vector3(22, 0, -58));
        for (int i = 0; i < 7; i++)
            Place(mites, new Vector3(52 + 7 * i, 0, 34 - 22 * (i % 3)));
        TPStageObjects.SpawnWanderer(new Vector3(-18, 0, 24));
        TPSceneSetup.AddScore(4850);
        TPHud.ShowScore();
        TPHud.ShowWeapon(TPWeapon.Spread);
        fireThumb.Push(Vector3.right);
        yield return Picture("shooting", 0.45f, spire, wardens[0], gulpers[0], hives[0], hoppers[0], mites[0]);
        TPHud.ShowWeapon(TPWeapon.Lob);
        fireThumb.Push(-Vector3.forward - Vector3.right);
        yield return Picture("charges", 1.2f, Named(TPObjectNames.Charge + 0));
        fireThumb.Lift();
        yield return Tap(Hud.itemSlotB);
        yield return Picture("flare", 0.55f, Named("FlareBlast"));
        yield return Seconds(1);
        spire.HitPoints = 1;
        yield return Shoot(spire);
        yield return Picture("spire-falling", 0.6f, spire);
        yield return Picture("spire-blast", 0.9f, spire);
        Check.True(spire.flashEmitter.emit, "the spire explodes");
    }

    public IEnumerator Kit()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPItemDrops.Group[] drops = { TPItemDrops.cogs, TPItemDrops.domes, TPItemDrops.flares,
                                      TPItemDrops.hearts, TPItemDrops.launchers };
        var items = new Component[drops.Length];
        for (int i = 0; i < drops.Length; i++)
            items[i] = drops[i].Drop(new Vector3(30 * i - 60, 0, 55));
        yield return Buy(TPOffer.Turret);
        yield return Picture("turret-arriving", 0.2f, TPGameState.turrets[0]);
        yield return Buy(TPOffer.Turret);
        yield return Picture("pickups", 1.5f, items);
        TPPlayer.instance.stageEffect.PickUp(8);
        fireThumb.Push(Vector3.right);
        Place(hives, Vector3.right * 130);
        yield return Picture("launcher", 0.6f, TPPlayer.instance.stageEffect);
        fireThumb.Lift();
        yield return Tap(Hud.itemButtonA);
        yield return Picture("dome", 2.5f, TPStageObjects.stageProp);
        Hero.position = new Vector3(110, 0, -200);
        yield return Picture("dome-ring", 2, Hero);
        Hero.position = new Vector3(570, 0, 570);
        TPGameState.gauge = 10;
        Find<TPGameState>().UpdateGaugeTint();
        yield return Seconds(1);
        ProtectHero();
        for (int i = 0; i < 4; i++)
            Place(mites, new Vector3(460 + 25 * i, 0, 640 - 20 * (i % 2)));
        yield return Picture("far-corner", 1, Hero, mites[0]);
        Hero.position = new Vector3(-570, 0, -570);
        yield return Picture("near-corner", 3, Hero);
    }

    public IEnumerator Vehicles()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        yield return Seconds(NoticeTime);
        Place(gulpers, target.position + new Vector3(95, 0, 45));
        Place(hives, target.position + new Vector3(-70, 0, 70));
        for (int i = 0; i < 5; i++)
            Place(mites, target.position + new Vector3(-75 - 10 * i, 0, 25 - 20 * (i % 3)));
        fireThumb.Push(new Vector3(95, 0, 45));
        yield return Picture("walker", 0.5f, target);
        fireThumb.Lift();
        TPGameState.counterB = 1;
        yield return Until(() => TPGameState.counterMode == TPCounterMode.OnFoot, 4, "the walker is wrecked");
        yield return Picture("wreck", 1.8f, TPGameState.counterItemB);

        yield return QuietGame(TPGameMode.Normal);
        yield return Buy(TPOffer.Skimmer);
        yield return Picture("delivery", 0.4f);
        yield return Picture("delivered", 1, TPGameState.counterItemA);
        moveThumb.Push(TPGameState.counterItemA.transform.position);
        yield return Seconds(2);
        moveThumb.Push(Vector3.right);
        yield return Picture("skimmer", 1, TPGameState.counterItemA);
    }

    public IEnumerator Endings()
    {
        foreach (bool byGauge in new[] { false, true })
        {
            yield return QuietGame(TPGameMode.Normal);
            Hero.position = new Vector3(-68, 0, 34);
            yield return Picture("behind-the-beacon", 1, Hero);
            Hero.position = new Vector3(-110, 0, 0);
            yield return Picture("beacon", 1.5f, Named("Lighthouse"));
            TPGameState.lives = 1;
            if (byGauge)
                TPPlayer.instance.EndGameByGauge();
            else
                Place(mites, Hero.position);
            string title = byGauge ? "lights-out" : "last-life";
            yield return Picture(title, 2, Named("Lighthouse"));
            yield return Picture(title + "-circling", 3);
        }
    }

    public IEnumerator Markers()
    {
        yield return QuietGame(TPGameMode.Hard);
        ProtectHero();
        yield return Seconds(NoticeTime);
        for (int i = 0; i < 9; i++)
            TPItemDrops.cogs.Drop(new Vector3(260 - 12 * i, 0, 40 + 9 * i));
        for (int i = 0; i < 5; i++)
            TPItemDrops.hearts.Drop(new Vector3(-260, 0, 10 * i - 30));
        for (int i = 0; i < 3; i++)
        {
            TPItemDrops.launchers.Drop(new Vector3(250, 0, 30 + 14 * i));
            TPItemDrops.flares.Drop(new Vector3(-20 + 20 * i, 0, 240));
            TPItemDrops.domes.Drop(new Vector3(10 * i, 0, 240));
            Place(gulpers, new Vector3(-240 - 8 * i, 0, 20 * i));
            Place(hives, new Vector3(20 * i, 0, 210));
            Place(hoppers, new Vector3(30 * i, 0, -190));
        }
        for (int i = 0; i < 8; i++)
            Place(mites, new Vector3(112 + 3 * i, 0, 70 - 16 * i));
        yield return Picture("markers", 2);
        var markers = new List<GUITexture>();
        foreach (Transform each in Named("Indicators"))
        {
            if (each.guiTexture.enabled)
                markers.Add(each.guiTexture);
        }
        Check.True(markers.Count > 15, "the edges are full");
        foreach (GUITexture one in markers)
        {
            foreach (GUITexture other in markers)
            {
                bool isApart = (one.Centre() - other.Centre()).magnitude > 19.9f;
                Check.True(isApart || one.texture == other.texture, $"{one.name} lies on {other.name}");
            }
        }
    }

    static Transform Named(string name) => TPScene.Find<Transform>(name);

    Coroutine Picture(string title, float delay, params Component[] subjects)
    {
        return StartCoroutine(TakePicture(title, delay, subjects));
    }

    IEnumerator TakePicture(string title, float delay, Component[] subjects)
    {
        yield return Seconds(delay);
        Photograph(title);
        yield return null;
        foreach (Component subject in subjects)
        {
            Vector3 point = TPCameraZoom.viewCamera.WorldToScreenPoint(subject.transform.position);
            bool inView = point.z > 0 && new Rect(0, 0, Screen.width, Screen.height).Contains(point);
            Check.True(inView, $"{subject.name} is in the picture '{title}'");
        }
    }
}
