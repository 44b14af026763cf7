using System.Collections;
using VexilEngine;

/// The touches: the two pads, the choice of weapon, and the buttons.
public partial class TPHud
{
    /// Seconds after a change of weapon before the next.
    const float WeaponLockTime = 0.2f;
    const float CrawlingTimeScale = 0.001f;
    const int NoFinger = -1;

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
    public AudioClip[] weaponClips;

    readonly TPButtonSet buttons = new TPButtonSet();
    readonly TPButtonSet messages = new TPButtonSet();
    bool weaponLocked;
    /// Steers nothing until it is lifted.
    int idleFinger = NoFinger;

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
        messages.Add(bigMessage, () => StartCoroutine(DismissBigMessage()), () => IsRunning && bigMessage.enabled);
        messages.Add(noticeBanner, () => noticeText.enabled = noticeBanner.enabled = false, () => IsRunning);
    }

    void Update()
    {
        if (Input.touchCount == 0)
            ReleasePads();
        for (int i = 0; i < Input.touchCount; i++)
        {
            if (Input.GetTouch(i).phase == TouchPhase.Began && clickArea.HitTest(Input.GetTouch(i).position))
                TakeClick();
        }
        for (int i = 0; inputEnabled && i < Input.touchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (touch.fingerId != idleFinger)
            {
                HandlePads(touch);
                HandleBoost(touch);
            }
            else if (touch.IsLifted())
            {
                idleFinger = NoFinger;
            }
            HandleWeaponButtons(touch);
            buttons.Handle(touch);
            messages.Handle(touch);
        }
    }

    /// The left mouse button comes down as two fingers: one on the screen, and one that aims. On a button only the
    /// first counts, and elsewhere only the other.
    void TakeClick()
    {
        int aim = NoFinger;
        int press = NoFinger;
        bool isOnButton = false;
        for (int i = 0; i < Input.touchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (touch.phase != TouchPhase.Began)
                continue;
            if (firePad.IsAimedBy(touch) || boostCursorArea.HitTest(touch.position))
                aim = touch.fingerId;
            if (!new Rect(0, 0, Screen.width, Screen.height).Contains(touch.position))
                continue;
            press = touch.fingerId;
            isOnButton = IsButtonAt(touch.position);
        }
        idleFinger = isOnButton ? aim : press;
    }

    bool IsButtonAt(Vector2 point)
    {
        return buttons.IsOver(point) || modeCycleButton.IsSeenAt(point) || TPInGameMenu.HasButtonAt(point) ||
               System.Array.Exists(modeButtons, button => button.picture.IsSeenAt(point));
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
