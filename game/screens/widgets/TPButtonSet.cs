using System;
using System.Collections.Generic;
using VexilEngine;

/// The buttons of one screen. A button acts when a finger that came down on it is also lifted on it. Where buttons
/// overlap, the one that was added first wins.
///
/// In a menu, the Enter key is a finger on the button that is lit. At first that is the one that was added first; the
/// arrow keys go on to its neighbours, and the cursor to what is under it.
public sealed class TPButtonSet
{
    const int NoFinger = -1;

    /// How much farther away a neighbour seems that lies aside of the arrow's direction.
    const float AsideWeight = 2;

    sealed class Entry
    {
        public TPButton button;
        /// The other picture of a switch, if this is one.
        public GUITexture alternative;
        public Action action;
        /// For a slider: goes one step up or down. Fingers take hold of it elsewhere.
        public Action<int> slide;
        public Func<bool> isLive;
        public int finger = NoFinger;

        public bool IsLive => isLive == null || isLive();

        public GUITexture Picture =>
            alternative != null && alternative.enabled ? alternative : button.picture;
    }

    readonly List<Entry> entries = new List<Entry>();
    /// Null outside of menus.
    Entry lit;
    /// By an arrow key or the cursor.
    Entry chosen;

    /// The button is passed over while `isLive` answers false.
    public void Add(TPButton button, Action action, Func<bool> isLive = null)
    {
        entries.Add(new Entry { button = button, action = action, isLive = isLive });
    }

    public void Add(TPToggle toggle, Action flip, Func<bool> isLive)
    {
        entries.Add(new Entry { button = toggle.first, alternative = toggle.second, action = flip, isLive = isLive });
    }

    /// Lets the left and right arrow keys move a slider. `slide` gets 1 or -1.
    public void Add(TPButton slider, Action<int> slide, Func<bool> isLive)
    {
        entries.Add(new Entry { button = slider, action = () => { }, slide = slide, isLive = isLive });
    }

    /// Whether a button is seen at a point of the screen.
    public bool IsOver(Vector2 point) => entries.Exists(entry => entry.Picture.IsSeenAt(point));

    /// For a button that comes up after the others, or a panel that opens anew.
    public void Light(TPButton button) => chosen = entries.Find(entry => entry.button == button);

    public bool IsHeldBy(Touch touch) => HeldBy(touch) != null;

    /// Takes this frame's touches. The first button that acts lets go of all the others, whose fingers may be lifted
    /// when nobody is listening any more. Without `isMenu`, no button is lit.
    public void HandleTouches(bool isMenu = true)
    {
        lit = isMenu ? FindLit() : null;
        if (lit != null)
            TPMenuKeys.Light(lit.Picture);
        for (int i = 0; i < Input.touchCount; i++)
        {
            if (!Handle(Input.GetTouch(i)))
                continue;
            LetGoOfAll();
            return;
        }
    }

    /// True when a button acted.
    public bool Handle(Touch touch)
    {
        if (touch.phase != TouchPhase.Began && !touch.IsLifted())
            return false;

        Entry held = HeldBy(touch);
        Entry under = Under(touch);
        if (held != null)
            Hold(held, NoFinger);

        if (touch.phase == TouchPhase.Began && under != null)
            Hold(under, touch.fingerId);
        if (touch.phase == TouchPhase.Began || held == null || held != under)
            return false;
        held.action();
        return true;
    }

    static void Hold(Entry entry, int finger)
    {
        entry.finger = finger;
        entry.button.ShowPressed(finger != NoFinger);
    }

    void LetGoOfAll()
    {
        foreach (Entry entry in entries)
        {
            if (entry.finger != NoFinger)
                Hold(entry, NoFinger);
        }
    }

    Entry HeldBy(Touch touch)
    {
        foreach (Entry entry in entries)
        {
            if (entry.finger == touch.fingerId)
                return entry;
        }
        return null;
    }

    Entry Under(Touch touch)
    {
        if (lit != null && TPMenuKeys.IsEnter(touch))
            return lit;
        return entries.Find(entry => entry.IsLive && entry.slide == null && entry.button.IsUnder(touch));
    }

    Entry FindLit()
    {
        List<Entry> offered = entries.FindAll(IsOffered);
        if (offered.Count == 0)
            return null;
        if (!offered.Contains(chosen))
            chosen = null;
        for (int i = 0; i < Input.touchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            Vector2 step = TPMenuKeys.StepOf(touch);
            Entry from = chosen ?? offered[0];
            if (from.slide != null && step.x != 0)
                from.slide((int)step.x);
            else if (step != Vector2.zero)
                chosen = NextTo(from, step, offered);
            Vector2? cursor = TPMenuKeys.CursorOf(touch);
            if (cursor.HasValue)
                chosen = offered.Find(entry => entry.Picture.HitTest(cursor.Value)) ?? chosen;
        }
        return chosen ?? offered[0];
    }

    /// What can be seen on the screen, and touched.
    static bool IsOffered(Entry entry) => entry.IsLive && entry.Picture.enabled && entry.Picture.IsOnScreen();

    /// The nearest one in a direction, or the same if there is none.
    static Entry NextTo(Entry from, Vector2 step, List<Entry> offered)
    {
        Entry next = from;
        float least = float.MaxValue;
        foreach (Entry entry in offered)
        {
            Vector2 way = entry.Picture.Centre() - from.Picture.Centre();
            float ahead = way.x * step.x + way.y * step.y;
            float aside = Mathf.Abs(way.x * step.y) + Mathf.Abs(way.y * step.x);
            float distance = ahead + AsideWeight * aside;
            if (ahead < 1 || distance >= least)
                continue;
            least = distance;
            next = entry;
        }
        return next;
    }
}
