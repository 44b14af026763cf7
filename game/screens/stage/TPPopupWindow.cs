using System.Collections;
using VexilEngine;

/// What the shop sells. The number is its price in cogs.
public enum TPOffer
{
    Turret = 1,
    Skimmer = 3,
    Walker = 4,
}

/// The shop. Enabling it stops the game and spreads out three offers; any choice closes it again. It moves by frames.
public class TPPopupWindow : MonoBehaviour
{
    const int OpenFrames = 5;
    const int OfferDelayFrames = 3;
    /// Degrees of the camera's field of view for each frame.
    const float ZoomStep = 4;
    /// Pixels that an offer grows by in each frame.
    const float GrowStep = 22;
    static readonly Rect OfferSeed = new Rect(235, 130, 18, 18);

    // The blast that clears a space for a vehicle to land in.
    const float BlastRadius = 150;
    const float BlastTime = 0.3f;
    static readonly Vector3 BlastPark = new Vector3(0, 600, 0);

    public GUITexture walkerButton;
    public GUITexture skimmerButton;
    public GUITexture turretButton;
    public TPButton closeButton;
    /// Holds the shade and the close button; it waits outside the screen.
    public Transform backdrop;
    /// Groups of the HUD that leave while the shop is open.
    public Transform[] covered;
    public SphereCollider blastSphere;

    readonly TPButtonSet buttons = new TPButtonSet();
    bool inputEnabled;

    /// The cogs held can buy something.
    public static bool HasOffer => IsOnSale(TPOffer.Turret) || IsOnSale(TPOffer.Skimmer);

    protected virtual bool IsAvailable(TPOffer offer) => IsOnSale(offer);

    protected virtual void Pay(TPOffer offer)
    {
        TPGameState.dropCount -= (int)offer;
        TPHud.SetDigit(TPGameState.dropCount);
    }

    protected virtual void OnClosed() => TPHud.ShowMarker();

    static bool IsOnSale(TPOffer offer)
    {
        if (TPGameState.dropCount < (int)offer)
            return false;
        if (offer == TPOffer.Turret)
            return TPGameState.activeTurrets < TPGameState.MostTurrets;
        return !TPGameState.counterItemA.Available && !TPGameState.counterItemB.Available &&
               !TPGameState.counterEngaged;
    }

    protected void Awake()
    {
        buttons.Add(walkerButton, () => Buy(TPOffer.Walker), () => IsAvailable(TPOffer.Walker));
        buttons.Add(skimmerButton, () => Buy(TPOffer.Skimmer), () => IsAvailable(TPOffer.Skimmer));
        buttons.Add(turretButton, () => Buy(TPOffer.Turret), () => IsAvailable(TPOffer.Turret));
        buttons.Add(closeButton, () => StartCoroutine(Close()));
    }

    protected void OnEnable() => StartCoroutine(Open());

    protected void Update()
    {
        if (inputEnabled)
            buttons.HandleTouches();
    }

    IEnumerator Open()
    {
        Time.timeScale = 0;
        TPGameState.paused = true;
        CoverHud(true);

        this.Frames(OpenFrames, () => TPCameraZoom.Jolt(-ZoomStep));
        for (int i = 0; i < OfferDelayFrames; i++)
            yield return TPWait.EndOfFrame;
        yield return StartCoroutine(SpreadOffers(1));
        inputEnabled = true;
    }

    void CoverHud(bool on)
    {
        backdrop.SlideTo(on ? 0 : -1);
        foreach (Transform group in covered)
            TPHud.ShowGroup(group, !on);
    }

    /// Grows the offers out of the middle of the screen, for a direction of 1, or shrinks them back, for -1.
    IEnumerator SpreadOffers(int direction)
    {
        for (int frame = 1; frame <= OpenFrames; frame++)
        {
            int step = direction > 0 ? frame : OpenFrames - frame;
            PlaceOffer(turretButton, TPOffer.Turret, new Vector2(-35, -14), step);
            PlaceOffer(walkerButton, TPOffer.Walker, new Vector2(13, -14), step);
            PlaceOffer(skimmerButton, TPOffer.Skimmer, new Vector2(-12, 0), step);
            yield return TPWait.EndOfFrame;
        }
    }

    /// An offer that cannot be had stays dark and pale.
    void PlaceOffer(GUITexture picture, TPOffer offer, Vector2 drift, int step)
    {
        picture.enabled = step > 0;
        picture.pixelInset = OfferSeed;
        picture.Change(drift.x * step, drift.y * step, GrowStep * step, GrowStep * step);
        float grey = offer == TPOffer.Skimmer ? 0.2f : 0.35f;
        var dark = new Color(grey, grey, grey, 0.06f * step);
        picture.color = IsAvailable(offer) ? TPPictures.Opacity(0.1f * step) : dark;
    }

    void Buy(TPOffer offer)
    {
        if (offer == TPOffer.Turret)
        {
            TPGameState.turrets.FirstFree.enabled = true;
        }
        else
        {
            if (offer == TPOffer.Walker)
                TPSceneSetup.EnableRewardB();
            else
                TPSceneSetup.EnableRewardA();
            StartCoroutine(Blast());
        }
        Pay(offer);
        StartCoroutine(Close());
    }

    IEnumerator Close()
    {
        inputEnabled = false;
        CoverHud(false);

        StartCoroutine(SpreadOffers(-1));
        yield return this.Frames(OpenFrames, () => TPCameraZoom.Jolt(ZoomStep));
        Time.timeScale = 1;
        TPGameState.paused = false;
        enabled = false;
        OnClosed();
    }

    IEnumerator Blast()
    {
        blastSphere.transform.position = TPGameState.heroTransform.position;
        blastSphere.radius = BlastRadius;
        yield return new WaitForSeconds(BlastTime);
        blastSphere.radius = 0;
        blastSphere.transform.position = BlastPark;
    }
}
