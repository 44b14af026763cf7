using System;
using System.Collections;
using VexilEngine;

/// The dome (item A), the flare (item B) and the button that opens the shop (the marker).
public partial class TPHud
{
    // Seconds before the next dome, and the next flare, can be thrown.
    const float ItemADuration = 14;
    const float ItemBDuration = 1;
    /// Seconds from the throw to the end of the hero's clip.
    const float FollowThrough = 0.2f;

    static readonly Rect ShopButtonPlace = new Rect(302, 3, 30, 30);
    const int ShopButtonSteps = 10;
    /// Pixels by which each edge of the button comes in at every step. Its first size stays clear of the boost's tap in
    /// `keymap.txt`, which the right mouse button shares.
    const float ShopButtonShrink = 2;

    /// The dome, or the flare, has just been thrown, and its button is ignored.
    public static bool itemABusy;
    public static bool itemBBusy;
    /// The hero is throwing an item, so nothing else may change its clip.
    public static bool itemAnimating;

    /// The dome's button.
    public GUITexture itemButtonA;
    /// The flare's button.
    public GUITexture itemSlotB;
    /// What the keys for them and for the shop tap.
    public GUITexture itemKeyA;
    public GUITexture itemKeyB;
    public GUITexture markerKey;
    /// By the number in stock.
    public Texture2D[] domePictures;
    public Texture2D[] flarePictures;
    public Texture2D domeActivePicture;
    public Texture2D flareActivePicture;

    /// The shop's button.
    public TPButton markerButton;
    public Behaviour shop;

    /// Show how many domes, and how many flares, are in stock.
    public static void ShowItemA() => ShowCount(instance.itemButtonA, instance.domePictures, TPGameState.itemACount);
    public static void ShowItemB() => ShowCount(instance.itemSlotB, instance.flarePictures, TPGameState.itemBCount);

    /// Spends a flare in place of a life.
    public static void AbsorbHit() => instance.ThrowFlare();

    /// Shows the shop's button if the cogs held can buy anything, and hides it otherwise.
    public static void ShowMarker()
    {
        if (instance == null || !TPGameState.playing)
            return;
        if (!TPPopupWindow.HasOffer)
            HideMarker();
        else if (!instance.markerButton.picture.enabled)
            OfferShop();
    }

    /// Hides the shop's button.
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
        // Whoever is inside need not be told that it is open.
        if (noticeKind == (int)TPNotice.Shop)
            ClearNotice();
        shop.enabled = true;
    }

    void PlaceShopButton()
    {
        markerButton.picture.pixelInset = ShopButtonPlace;
        markerButton.picture.enabled = true;
    }

    IEnumerator MarkerAppear()
    {
        GUITexture picture = markerButton.picture;
        PlaceShopButton();
        picture.Grow(ShopButtonSteps * ShopButtonShrink);
        picture.color = TPPictures.Opacity(0.1f);
        for (int i = 0; i < ShopButtonSteps; i++)
        {
            yield return new WaitForSeconds(0.06f);
            picture.AddAlpha(0.04f);
            picture.Grow(-ShopButtonShrink);
        }
    }

    /// The dome's button has been tapped.
    void UseItemA()
    {
        TPScoreReporter.itemFreeRun = false;
        itemButtonA.texture = domeActivePicture;
        StartCoroutine(ItemATimer());
        StartCoroutine(Throw(1, 0.3f, () =>
        {
            TPGameState.itemACount--;
            TPStageObjects.ShowStageProp();
        }));
    }

    /// The flare's button has been tapped.
    void UseItemB()
    {
        TPScoreReporter.itemFreeRun = false;
        ThrowFlare();
    }

    void ThrowFlare()
    {
        TPPlayer.BeginProtection(TPProtection.Flare);
        itemSlotB.texture = flareActivePicture;
        // In Dusk the next hit may set off another before the time of the last is up.
        StopCoroutine(nameof(ItemBTimer));
        StartCoroutine(nameof(ItemBTimer));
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

    /// The hero winds up for `windUp` seconds and lets the item go. Until then it is part of his stock, and a flare until
    /// it goes off, so that a game that is suspended meanwhile does not lose it.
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
