using System.Collections;
using VexilEngine;
using static TPStageDirector;

/// Puts everything that the stage can show on the screen. With HALVANE_PICTURES set, it leaves pictures to look at.
public class Gallery : StageTest
{
    public IEnumerator Creatures()
    {
        yield return QuietGame(TPGameMode.Hard);
        yield return Picture("arrival", 0.1f);
        TPPlayer.hitLock = true;
        TPGaugeTriggerA spire = RaiseSpire(new Vector3(-70, 0, 60));
        wardens[0].transform.position = new Vector3(-85, 0, 30);
        Place(gulpers, new Vector3(80, 0, 80));
        Place(hives, new Vector3(15, 0, 110));
        Place(hoppers, new Vector3(100, 0, 0));
        for (int i = 0; i < 6; i++)
            Place(mites, new Vector3(40 + 14 * i, 0, -25 - 9 * (i % 3)));
        Place(mites, Ahead(-300));
        yield return Picture("creatures", 0.3f);
        fireThumb.Push(new Vector3(1, 0, -0.5f));
        yield return Picture("shooting", 0.55f);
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
        Hero.position = new Vector3(560, 0, 560);
        TPGameState.gauge = 10;
        Find<TPGameState>().UpdateGaugeTint();
        yield return Picture("corner", 0.2f);
    }

    public IEnumerator Vehicles()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        Place(gulpers, target.position + new Vector3(110, 0, 50));
        fireThumb.Push(new Vector3(110, 0, 50));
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
