using System;
using System.Collections;
using VexilEngine;

/// The two items, the dome (A) and the bomb (B), and the button that opens the shop.
public partial class TPHud
{
    // Seconds before an item can be used again.
    const float ItemADuration = 14;
    const float ItemBDuration = 1;
    /// Seconds from the throw to the end of the hero's clip.
    const float FollowThrough = 0.2f;

    static readonly Rect MarkerPlace = new Rect(213, 48, 54, 54);
    const int MarkerSteps = 10;
    /// Pixels by which each edge of the button comes in at every step.
    const float MarkerShrink = 3;

    /// An item's effect is running, and its button is ignored.
    public static bool itemABusy;
    public static bool itemBBusy;
    /// The hero is throwing an item, so nothing else may change its clip.
    public static bool itemAnimating;

    public GUITexture itemButtonA;
    public GUITexture itemSlotB;
    /// By the number in stock.
    public Texture2D[] itemAPictures;
    public Texture2D[] itemBPictures;
    public Texture2D itemAActivePicture;
    public Texture2D itemBActivePicture;

    /// The shop's button.
    public TPButton markerButton;
    public Behaviour shop;

    public static void ShowItemA() => ShowCount(instance.itemButtonA, instance.itemAPictures, TPGameState.itemACount);
    public static void ShowItemB() => ShowCount(instance.itemSlotB, instance.itemBPictures, TPGameState.itemBCount);

    /// Spends a bomb in place of a life.
    public static void AbsorbHit() => instance.StartItemB();

    /// Shows the shop's button if the bonus items held can buy anything, and hides it otherwise.
    public static void ShowMarker()
    {
        if (instance == null || !TPGameState.playing)
            return;
        if (!TPPopupWindow.HasOffer)
            HideMarker();
        else if (!instance.markerButton.picture.enabled)
            OfferShop();
    }

    public static void HideMarker() => instance.markerButton.picture.enabled = false;

    /// Announces the shop and lets its button settle into place.
    public static void OfferShop()
    {
        StartNotice(TPNotice.Shop, 1);
        instance.StopCoroutine(nameof(MarkerAppear));
        instance.StartCoroutine(nameof(MarkerAppear));
    }

    void OpenShop()
    {
        LetGoOfControls();
        shop.enabled = true;
    }

    void PlaceMarker()
    {
        markerButton.picture.pixelInset = MarkerPlace;
        markerButton.picture.enabled = true;
    }

    IEnumerator MarkerAppear()
    {
        GUITexture picture = markerButton.picture;
        PlaceMarker();
        picture.Grow(MarkerSteps * MarkerShrink);
        picture.color = TPPictures.Opacity(0.1f);
        for (int i = 0; i < MarkerSteps; i++)
        {
            yield return new WaitForSeconds(0.06f);
            picture.AddAlpha(0.04f);
            picture.Grow(-MarkerShrink);
        }
    }

    void UseItemA()
    {
        TPScoreReporter.itemFreeRun = false;
        TPGameState.itemACount--;
        itemButtonA.texture = itemAActivePicture;
        StartCoroutine(ItemATimer());
        StartCoroutine(Throw(1, 0.3f, TPStageObjects.ShowStageProp));
    }

    void UseItemB()
    {
        TPScoreReporter.itemFreeRun = false;
        StartItemB();
    }

    void StartItemB()
    {
        TPPlayer.hitLock = true;
        TPGameState.itemBCount--;
        itemSlotB.texture = itemBActivePicture;
        StartCoroutine(ItemBTimer());
        StartCoroutine(Throw(1.5f, 0.2f, TPStageObjects.ShowActorC));
    }

    IEnumerator ItemATimer()
    {
        itemABusy = true;
        yield return new WaitForSeconds(ItemADuration);
        itemABusy = false;
        ShowItemA();
    }

    IEnumerator ItemBTimer()
    {
        itemBBusy = true;
        yield return new WaitForSeconds(ItemBDuration);
        itemBBusy = false;
        ShowItemB();
    }

    /// The hero winds up for `windUp` seconds and lets the item go.
    IEnumerator Throw(float clipSpeed, float windUp, Action release)
    {
        itemAnimating = true;
        TPPlayer.instance.heroAnimation[TPClips.UseItem].speed = clipSpeed;
        TPPlayer.Interrupt(TPClips.UseItem);

        yield return new WaitForSeconds(windUp);
        release();
        yield return new WaitForSeconds(FollowThrough);
        itemAnimating = false;
    }
}
