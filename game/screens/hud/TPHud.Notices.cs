using System;
using System.Collections;
using VexilEngine;

/// What the banner can say. While one notice shows, only one that is later in this list replaces it.
public enum TPNotice
{
    StockFull,
    Delivery,
    Boarded,
    Ready,
    GaugeHalf,
    GaugeLow,
    GaugeCritical,
    Shop,
    SpireRaised,
    Opening,
    Advice,
    TurretLeaving,
}

/// How a game ends. The numbers rank them, as those of the notices do.
public enum TPBigMessage
{
    BeaconOut = 7,
    GameOver = 12,
}

public enum TPBigMessageStyle
{
    Fade = 1,
    Pulse = 2,
}

/// The banner near the top of the screen, and the big message at the end of a game.
public partial class TPHud
{
    const int NoticeSteps = 5;
    const float NoticeInterval = 0.04f;
    const float NoticeTextX = 75;
    static readonly Rect BannerPlace = new Rect(5, 246, 448, 71);

    const int PulseDivisor = 5;
    /// Between the records and the buttons of the results, and clear of the hero.
    static readonly Rect BigMessagePlace = new Rect(288, 242, 176, 36);

    [Serializable]
    public class Notice
    {
        public Texture2D picture;
        /// In pixels; `y` is its lower edge.
        public float y, width, height;
        /// It comes with a sound and a banner of its own.
        public bool alert;
    }

    /// The rank of the notice or big message shown last.
    public static int noticeKind = -1;

    /// A tap on either dismisses it.
    public GUITexture noticeBanner;
    public GUITexture bigMessage;
    public GUITexture noticeText;
    /// In the order of `TPNotice`.
    public Notice[] notices;
    public Texture2D bannerPicture;
    public Texture2D bannerAlertPicture;
    public AudioClip alertSound;
    public Texture2D beaconOutPicture;
    public Texture2D gameOverPicture;

    /// In pixels.
    public const float NoticeBottom = 265;

    public static bool NoticeShowing => instance.noticeBanner.enabled;

    /// `hold` is in seconds of play. False if another notice stands in its way.
    public static bool StartNotice(TPNotice kind, float hold)
    {
        if (instance.noticeText.enabled && (int)kind <= noticeKind)
            return false;
        noticeKind = (int)kind;
        instance.StopCoroutine(nameof(ShowNotice));
        instance.StartCoroutine(nameof(ShowNotice), hold);
        return true;
    }

    public static void ClearNotice()
    {
        instance.StopCoroutine(nameof(ShowNotice));
        instance.noticeText.enabled = instance.noticeBanner.enabled = false;
    }

    public static void StartEndSequence(TPBigMessage kind, float hold, TPBigMessageStyle style = TPBigMessageStyle.Fade)
    {
        if (!instance.bigMessage.enabled || (int)kind > noticeKind)
            instance.StartCoroutine(instance.ShowBigMessage(kind, hold, style));
    }

    IEnumerator ShowNotice(float hold)
    {
        Notice notice = notices[noticeKind];
        var wait = new WaitForSeconds(NoticeInterval);
        while (TPInGameMenu.CardShows)
            yield return null;
        for (int i = 0; noticeText.enabled && i < 6; i++)
        {
            noticeText.AddAlpha(-0.06f);
            yield return wait;
        }

        noticeText.texture = notice.picture;
        noticeBanner.texture = notice.alert ? bannerAlertPicture : bannerPicture;
        if (notice.alert)
            TPSoundBank.Play(alertSound);
        noticeText.enabled = noticeBanner.enabled = true;

        for (int step = 1; step <= NoticeSteps; step++)
        {
            UnrollNotice(notice, step, 0.1f * step);
            yield return wait;
        }
        yield return new WaitForSeconds(hold);
        for (int step = NoticeSteps - 1; step >= 0; step--)
        {
            UnrollNotice(notice, step, noticeBanner.color.a - 0.01f);
            yield return wait;
        }
        noticeText.enabled = noticeBanner.enabled = false;
    }

    void UnrollNotice(Notice notice, int step, float bannerAlpha)
    {
        float share = (float)step / NoticeSteps;
        noticeBanner.pixelInset = BannerPlace;
        noticeBanner.SetWidth(BannerPlace.width * share);
        noticeBanner.color = TPPictures.Opacity(bannerAlpha);
        noticeText.pixelInset = new Rect(NoticeTextX, notice.y, notice.width * share, notice.height);
        noticeText.color = TPPictures.Opacity(0.6f * share);
    }

    IEnumerator ShowBigMessage(TPBigMessage kind, float hold, TPBigMessageStyle style)
    {
        bool replaces = bigMessage.enabled;
        if (replaces)
            yield return FadeBigMessage(7, -0.1f);

        noticeKind = (int)kind;
        bigMessage.texture = kind == TPBigMessage.GameOver ? gameOverPicture : beaconOutPicture;
        bigMessage.pixelInset = BigMessagePlace;
        bigMessage.enabled = true;
        yield return StartCoroutine(
            style == TPBigMessageStyle.Pulse ? PulseBigMessage(hold) : HoldBigMessage(hold, replaces ? 0.1f : 0.15f));
        bigMessage.enabled = false;
    }

    Coroutine FadeBigMessage(int frames, float step) => this.Frames(frames, () => bigMessage.AddAlpha(step));

    IEnumerator HoldBigMessage(float hold, float fadeStep)
    {
        bigMessage.color = TPPictures.Opacity(0);
        yield return FadeBigMessage(6, fadeStep);
        yield return new WaitForSeconds(hold);
        yield return FadeBigMessage(6, -fadeStep);
    }

    /// Two beats, the second half as strong.
    IEnumerator PulseBigMessage(float hold)
    {
        bigMessage.color = TPPictures.Opacity(0.6f);
        for (int weakness = 1; weakness <= 2; weakness++)
        {
            int dw = (int)bigMessage.pixelInset.x / PulseDivisor / weakness;
            int dh = (int)bigMessage.pixelInset.y / PulseDivisor / weakness;
            foreach (int sign in new[] { 1, 1, -1, -1, -1, 1 })
            {
                bigMessage.Change(-sign * (dw / 2), -sign * (dh / 2), sign * dw, sign * dh);
                yield return TPWait.EndOfFrame;
            }
        }
        yield return new WaitForSeconds(hold / 2);
        yield return FadeBigMessage(7, -0.1f);
    }

    IEnumerator DismissBigMessage()
    {
        yield return this.Steps(6, 0.05f, () => bigMessage.AddAlpha(-0.1f));
        bigMessage.enabled = false;
    }
}
