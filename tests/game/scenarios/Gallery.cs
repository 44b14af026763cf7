using System.Collections;
using VexilEngine;
using static TPStageDirector;

/// Puts everything that the stage can show on the screen. With HALVANE_PICTURES set, it leaves pictures to look at;
/// "shooting" and "walker" are those of the README, at VEXIL_SHARPNESS=3.
public class Gallery : StageTest
{
    /// Seconds after which the notices that open a game have gone.
    const float NoticeTime = 13;

    public IEnumerator Creatures()
    {
        yield return QuietGame(TPGameMode.Hard);
        yield return Picture("arrival", 0.1f);
        TPPlayer.hitLock = true;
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
        yield return Picture("shooting", 0.45f);
        TPHud.ShowWeapon(TPWeapon.Lob);
        fireThumb.Push(-Vector3.forward - Vector3.right);
        yield return Picture("charges", 1.2f);
        fireThumb.Lift();
        yield return Tap(Hud.itemSlotB);
        yield return Picture("bomb", 0.55f);
        yield return Seconds(1);
        TPPlayer.hitLock = true;
        spire.HitPoints = 1;
        yield return Shoot(spire);
        yield return Picture("spire-falling", 0.6f);
        yield return Picture("spire-blast", 0.9f);
    }

    public IEnumerator Kit()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPItemDrops.Group[] drops = { TPItemDrops.bonusItems, TPItemDrops.itemsA, TPItemDrops.itemsB,
                                      TPItemDrops.lifeItems, TPItemDrops.launchers };
        for (int i = 0; i < drops.Length; i++)
            drops[i].Drop(new Vector3(30 * i - 60, 0, 55));
        yield return Buy(TPOffer.Turret);
        yield return Picture("turret-arriving", 0.2f);
        yield return Buy(TPOffer.Turret);
        yield return Picture("pickups", 1.5f);
        TPPlayer.instance.stageEffect.PickUp(8);
        fireThumb.Push(Vector3.right);
        Place(hives, Vector3.right * 130);
        yield return Picture("launcher", 0.6f);
        fireThumb.Lift();
        yield return Tap(Hud.itemButtonA);
        yield return Picture("dome", 2.5f);
        Hero.position = new Vector3(110, 0, -200);
        yield return Picture("dome-ring", 2);
        Hero.position = new Vector3(570, 0, 570);
        TPGameState.gauge = 10;
        Find<TPGameState>().UpdateGaugeTint();
        yield return Picture("far-corner", 2);
        Hero.position = new Vector3(-570, 0, -570);
        yield return Picture("near-corner", 3);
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
        yield return Picture("walker", 0.5f);
        fireThumb.Lift();
        TPGameState.counterB = 1;
        yield return Until(() => TPGameState.counterMode == TPCounterMode.OnFoot, 4, "the walker is wrecked");
        yield return Picture("wreck", 1.8f);

        yield return QuietGame(TPGameMode.Normal);
        yield return Buy(TPOffer.Skimmer);
        yield return Picture("delivery", 0.4f);
        yield return Picture("delivered", 1);
        moveThumb.Push(TPGameState.counterItemA.transform.position);
        yield return Seconds(2);
        moveThumb.Push(Vector3.right);
        yield return Picture("skimmer", 1);
    }

    Coroutine Picture(string title, float delay) => StartCoroutine(TakePicture(title, delay));

    IEnumerator TakePicture(string title, float delay)
    {
        yield return Seconds(delay);
        TestHost.Photograph(title);
        yield return null;
    }
}
