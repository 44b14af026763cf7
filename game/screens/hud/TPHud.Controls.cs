using System.Collections;
using VexilEngine;

/// The touches: the two pads, the choice of weapon, and the buttons.
public partial class TPHud
{
    /// Seconds after a change of weapon before the next.
    const float WeaponLockTime = 0.2f;
    const float CrawlingTimeScale = 0.001f;
    /// The field lies between the rows of the display. In pixels, as is the hint's distance from the cursor.
    const float FieldBottom = 36;
    const float FieldTop = 296;
    const float HintLift = 8;
    const float HintTime = 2.5f;

    public TPPad movePad;
    public TPPad firePad;
    public GUITexture pauseButton;
    /// One for each weapon, whose pressed look marks the chosen one; or the single button that cycles through them.
    public TPButton[] modeButtons;
    public GUITexture modeCycleButton;
    /// What its key taps.
    public GUITexture modeCycleKey;
    /// Every click of the left mouse button also taps this.
    public GUITexture clickArea;
    /// Tells whoever clicks in the field what the mouse does there.
    public GUITexture clickHint;
    public AudioClip[] weaponClips;

    readonly TPButtonSet buttons = new TPButtonSet();
    bool weaponLocked;

    static bool IsRunning => TPGameState.playing && !TPGameState.paused;

    /// The hero is in the field, and no title card or lesson has buttons there.
    static bool IsInPlay => IsRunning && TPGameState.HeroHasLanded && !TPInGameMenu.tutorialMode;

    /// Takes a weapon without a sound.
    public static void ShowWeapon(TPWeapon weapon)
    {
        TPGameState.weaponLevel = weapon;
        int chosen = weapon - TPWeapon.Twin;
        for (int i = 0; i < instance.modeButtons.Length; i++)
            instance.modeButtons[i].ShowPressed(i == chosen);
        instance.modeCycleButton.texture = instance.modeButtons[chosen].normal;
    }

    /// Pauses after one frame in which the game barely moves, for a script that must be let finish first.
    public IEnumerator SlowPause()
    {
        if (!IsRunning || TPInGameMenu.tutorialMode)
            yield break;
        Time.timeScale = CrawlingTimeScale;
        yield return null;
        if (IsRunning)
            SetPaused();
        else if (!TPGameState.paused)
            Time.timeScale = 1;
    }

    void SetUpControls()
    {
        movePad.Measure(TPGameState.padADirection);
        firePad.Measure(TPGameState.padBDirection);
        ShowWeapon(TPGameState.weaponLevel);

        buttons.Add(pauseButton, SetPaused, () => IsRunning && !TPInGameMenu.tutorialMode);
        foreach (GUITexture dome in new[] { itemButtonA, itemKeyA })
            buttons.Add(dome, UseItemA, () => IsRunning && !itemABusy && TPGameState.itemACount > 0);
        foreach (GUITexture flare in new[] { itemSlotB, itemKeyB })
            buttons.Add(flare, UseItemB, () => IsRunning && !itemBBusy && TPGameState.itemBCount > 0);
        foreach (TPButton marker in new[] { markerButton, markerKey })
            buttons.Add(marker, OpenShop, () => IsRunning && markerButton.picture.enabled);
        buttons.Add(bigMessage, () => StartCoroutine(DismissBigMessage()), () => IsRunning && bigMessage.enabled);
        buttons.Add(noticeBanner, () => noticeText.enabled = noticeBanner.enabled = false, () => IsRunning);
    }

    void Update()
    {
        if (Input.touchCount == 0)
            ReleasePads();
        for (int i = 0; inputEnabled && i < Input.touchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            HandlePads(touch);
            HandleWeaponButtons(touch);
            HandleBoost(touch);
            buttons.Handle(touch);
        }
        // The skimmer fires by itself.
        if (inputEnabled && IsInPlay && TPGameState.counterMode != TPCounterMode.Skimmer)
            ExplainClick();
    }

    /// A click comes down together with its tap on the click area.
    void ExplainClick()
    {
        Touch[] pressed = System.Array.FindAll(Input.touches, touch => touch.phase == TouchPhase.Began);
        if (!System.Array.Exists(pressed, touch => clickArea.HitTest(touch.position)))
            return;
        foreach (Touch touch in pressed)
        {
            if (!IsInField(touch))
                continue;
            StopCoroutine(nameof(ShowClickHint));
            StartCoroutine(nameof(ShowClickHint), touch.position);
        }
    }

    bool IsInField(Touch touch)
    {
        bool isBetweenRows = touch.position.y >= FieldBottom && touch.position.y < FieldTop;
        return isBetweenRows && !buttons.IsHeldBy(touch) && !movePad.IsHeldBy(touch) && !firePad.IsHeldBy(touch);
    }

    IEnumerator ShowClickHint(Vector2 point)
    {
        Rect place = clickHint.pixelInset;
        clickHint.MoveTo(Mathf.Clamp(point.x - place.width / 2, 0, Screen.width - place.width), point.y + HintLift);
        clickHint.enabled = true;
        yield return new WaitForSeconds(HintTime);
        clickHint.enabled = false;
    }

    void HandlePads(Touch touch)
    {
        if (!IsRunning)
            return;
        movePad.Handle(touch);
        firePad.Handle(touch);
        PublishPads();
    }

    void ReleasePads()
    {
        movePad.Release();
        firePad.Release();
        PublishPads();
    }

    /// Before the game stops: a finger that is lifted meanwhile goes unnoticed.
    void LetGoOfControls()
    {
        ReleasePads();
        ReleaseBoost();
    }

    void PublishPads()
    {
        TPGameState.padAActive = movePad.IsHeld;
        TPGameState.padBActive = firePad.IsHeld;
        TPGameState.padADirection = movePad.Direction;
        TPGameState.padBDirection = firePad.Direction;
    }

    void HandleWeaponButtons(Touch touch)
    {
        if (weaponLocked || !IsRunning)
            return;

        int current = TPGameState.weaponLevel - TPWeapon.Twin;
        int wanted = current;
        if (TPGameState.modeSelectStyle == TPControlLayout.ThreeButtons)
            wanted = WeaponButtonUnder(touch);
        else if (touch.phase == TouchPhase.Began &&
                 (modeCycleButton.HitTest(touch.position) || modeCycleKey.HitTest(touch.position)))
            wanted = (current + 1) % modeButtons.Length;

        if (wanted >= 0 && wanted != current)
            StartCoroutine(SelectMode(wanted));
    }

    /// Its index, or -1.
    int WeaponButtonUnder(Touch touch)
    {
        for (int i = 0; i < modeButtons.Length; i++)
        {
            if (modeButtons[i].IsUnder(touch))
                return i;
        }
        return -1;
    }

    /// Takes another weapon.
    IEnumerator SelectMode(int index)
    {
        TPSoundBank.Play(weaponClips[index]);
        ShowWeapon(TPWeapon.Twin + index);
        weaponLocked = true;
        yield return new WaitForSeconds(WeaponLockTime);
        weaponLocked = false;
    }

    void SetPaused()
    {
        pauseButton.enabled = false;
        LetGoOfControls();
        TPGameState.paused = true;
        Time.timeScale = 0;
        pauseMenu.enabled = true;
    }
}
