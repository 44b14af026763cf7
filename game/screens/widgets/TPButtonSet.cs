using System;
using System.Collections.Generic;
using VexilEngine;

/// The buttons of one screen. A button acts when a finger that came down on it is also lifted on it. Where buttons
/// overlap, the one that was added first wins.
public sealed class TPButtonSet
{
    const int NoFinger = -1;

    sealed class Entry
    {
        public TPButton button;
        public Action action;
        public Func<bool> isLive;
        public int finger = NoFinger;
    }

    readonly List<Entry> entries = new List<Entry>();

    /// The button is passed over while `isLive` answers false.
    public void Add(TPButton button, Action action, Func<bool> isLive = null)
    {
        entries.Add(new Entry { button = button, action = action, isLive = isLive });
    }

    public bool IsHeldBy(Touch touch) => HeldBy(touch) != null;

    /// Takes this frame's touches. The first button that acts lets go of all the others, whose fingers may be lifted
    /// when nobody is listening any more.
    public void HandleTouches()
    {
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
        foreach (Entry entry in entries)
        {
            if ((entry.isLive == null || entry.isLive()) && entry.button.IsUnder(touch))
                return entry;
        }
        return null;
    }
}
