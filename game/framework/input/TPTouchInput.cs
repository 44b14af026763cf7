using System;
using VexilEngine;

/// Keeps this frame's touches in slots by finger, for scripts that would rather ask than walk the touch list.
public class TPTouchInput : MonoBehaviour
{
    const int SlotCount = 16;
    const int MostTouches = 4;

    readonly Touch?[] slots = new Touch?[SlotCount];
    bool locked;
    /// Fingers that were down when the input was unlocked count only after all of them have lifted.
    bool waitRelease;

    public bool Locked
    {
        get { return locked; }
        set
        {
            if (value)
                ClearSlots();
            else
                waitRelease = Input.touchCount > 0;
            locked = value;
        }
    }

    public Touch? GetSlot(int index) => slots[index];

    /// The touch of the lowest finger whose screen position passes the test.
    public Touch? FindTouch(Predicate<Vector2> test)
    {
        foreach (Touch? touch in slots)
        {
            if (test != null && touch.HasValue && test(touch.Value.position))
                return touch;
        }
        return null;
    }

    void Start()
    {
        if (TPDeviceSettings.touchInput != null)
            Destroy(TPDeviceSettings.touchInput.gameObject);
        TPDeviceSettings.touchInput = this;
    }

    void Update()
    {
        ClearSlots();
        if (locked)
            return;
        int count = Math.Min(Input.touchCount, MostTouches);
        if (count == 0)
            waitRelease = false;
        if (waitRelease)
            return;
        for (int i = 0; i < count; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (touch.fingerId >= 0 && touch.fingerId < SlotCount)
                slots[touch.fingerId] = touch;
        }
    }

    void ClearSlots() => Array.Clear(slots, 0, SlotCount);
}
