using System;
using System.Collections;
using VexilEngine;
using static TPItemDrops;

/// What lies on the stage, and how it gets there.
public class PickupTests : StageTest
{
    public IEnumerator EachItemIsLeftWhileItsStockIsFullAndTakenOnceThereIsRoom()
    {
        yield return QuietGame(TPGameMode.Normal);
        SkipOpeningNotices();
        TPMusicPlayer.SetVolume(0);
        yield return Offer(domes, 3, n => TPGameState.itemACount += n, () => Hud.itemButtonA.texture.name == "Dome3");
        yield return Offer(hearts, 3, n => TPGameState.lives += n, () => Hud.lifeIcons[2].enabled);
        yield return Offer(flares, 3, n => TPGameState.itemBCount += n, () => Hud.itemSlotB.texture.name == "Flare3");
        yield return Offer(cogs, 8, n => TPGameState.dropCount += n, () => Hud.digitElement.texture.name == "Cogs8");
        Check.True(Hud.markerButton.picture.enabled, "the shop is offered");

        yield return QuietGame(TPGameMode.Easy);
        SkipOpeningNotices();
        yield return Offer(flares, 5, n => TPGameState.itemBCount += n, () => Hud.itemSlotB.texture.name == "Flare5");
    }

    public IEnumerator TheFirstTwoSpiresLeaveACogEachAndLaterOnesUpToTwoOfEachItem()
    {
        yield return QuietGame(TPGameMode.Normal);
        StopDrawing();
        Func<string> items = () => $"{domes.InPlay} {flares.InPlay} {hearts.InPlay}";
        yield return BreakSpires(2);
        Check.Equal(2, cogs.InPlay, "cogs");
        Check.Equal("0 0 0", items(), "domes, flares and hearts");
        yield return BreakSpires(5);
        yield return BreakSpires(5);
        Check.Equal("2 2 2", items(), "domes, flares and hearts after ten more");

        yield return QuietGame(TPGameMode.Easy);
        StopDrawing();
        yield return BreakSpires(5);
        Check.Equal(0, domes.InPlay, "domes in Dusk, where he cannot throw any");
    }

    /// `change` adds to the stock and answers it.
    Coroutine Offer(Group kind, int most, Func<int, int> change, Func<bool> hudShowsItFull)
    {
        return StartCoroutine(TouchTwice(kind, most, change, hudShowsItFull));
    }

    IEnumerator TouchTwice(Group kind, int most, Func<int, int> change, Func<bool> hudShowsItFull)
    {
        change(most - change(0));
        Hero.position = Vector3.zero;
        TPPickup item = kind.Drop(Ahead(620));
        yield return Seconds(1.2f);
        Check.True(item.transform.position.z < 560, item.name + " comes back from beyond the wall");
        Check.True(item.sparkle.emit, item.name + " sparkles");
        var pointer = (TPBlinkEffectC)item.visual;
        Check.Equal(pointer.edges.top, pointer.marker.pixelInset.y, "the edge at which its marker points ahead");
        Hud.noticeBanner.enabled = true;
        yield return Frames(2);
        Check.Equal(TPHud.NoticeBottom, pointer.marker.pixelInset.yMax, "where it stays below a notice");
        Hud.noticeBanner.enabled = false;
        Hero.position = item.transform.position.OnGround();
        yield return Until(() => TPHud.NoticeShowing, 0.2f, "a notice about " + item.name);
        Check.Equal("NoticeStockFull", Hud.noticeText.texture.name);
        Check.True(item.enabled && change(0) == most, item.name + " stays");
        yield return Until(() => kind == cogs || item.transform.position.y > 30, 0.5f, item.name + " hops");
        Check.True(((TPBlinkEffectC)item.visual).trackedRenderer.enabled, item.name + " is seen from nearby");

        Hero.position = Vector3.zero;
        change(-1);
        TPHud.Appear();
        yield return Seconds(1);
        Check.False(hudShowsItFull(), "a full stock on the HUD");
        TestHost.Listen();
        Hero.position = item.transform.position.OnGround();
        yield return Until(() => !item.enabled, 0.2f, item.name + " is taken");
        Check.True(change(0) == most && hudShowsItFull(), item.name + " fills the stock");
        yield return Until(() => kind == cogs || !TPHud.NoticeShowing, 3, "the notice goes");
        Check.True(TestHost.HeardPeak() > 0.01f, "it is heard");
    }
}
