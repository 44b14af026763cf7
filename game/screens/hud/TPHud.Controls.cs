using System.Collections;
using VexilEngine;

/// The touches: the two pads, the choice of weapon, and the buttons.
public partial class TPHud
{
    /// Seconds after a change of weapon before the next.
    const float WeaponLockTime = 0.2f;
    const float CrawlingTimeScale = 0.001f;

    public TPPad movePad;
    public TPPad firePad;
    public GUITexture pauseButton;
    /// One for each weapon, whose pressed look marks the chosen one; or the single button that cycles through them.
    public TPButton[] modeButtons;
    public GUITexture modeCycleButton;
    public AudioClip[] weaponClips;

    readonly TPButtonSet buttons = new TPButtonSet();
    bool weaponLocked;

    static bool IsRunning => TPGameState.playing && !TPGameState.paused;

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
        ShowWeapon(TPWeapon.Twin);

        buttons.Add(pauseButton, SetPaused, () => IsRunning && !TPInGameMenu.tutorialMode);
        buttons.Add(itemButtonA, UseItemA, () => IsRunning && !itemABusy && TPGameState.itemACount > 0);
        buttons.Add(itemSlotB, UseItemB, () => IsRunning && !itemBBusy && TPGameState.itemBCount > 0);
        buttons.Add(markerButton, OpenShop, () => IsRunning && markerButton.picture.enabled);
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
        else if (touch.phase == TouchPhase.Began && modeCycleButton.HitTest(touch.position))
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
