using System;
using System.Collections;
using VexilEngine;

/// <summary>
/// A test sets <see cref="gui"/> and yields its steps. Each runs one frame and ends after the repaint.
/// </summary>
public abstract class GUITest : ScriptTest
{
    protected Action gui;

    protected static Texture2D Wide => (Texture2D)Resources.Load("Wide");

    protected static bool IsRepaint => Event.current.type == EventType.Repaint;

    protected static object Frame() => new WaitForEndOfFrame();

    protected static object Show(Action action)
    {
        action();
        return Frame();
    }

    protected static object Press(float x, float y) => Show(() => GUIDriver.Press(x, y));

    protected static object Move(float x, float y) => Show(() => GUIDriver.Move(x, y));

    protected static object Release() => Show(() => GUIDriver.Release());

    protected static object Key(char key, EventModifiers modifiers = EventModifiers.None) =>
        Show(() => GUIDriver.QueueEvent(EventType.KeyDown, key, modifiers, 0f));

    protected object Tap(float x, float y) => StartCoroutine(PressAndRelease(x, y));

    protected object Draw(Action controls) => Show(() => gui = controls);

    protected static void CheckCovered(float x, float y, float width, float height) =>
        Check.Equal(new Rect(x, y, width, height), GUIDriver.GetCoveredRect(), "the painted area");

    /// <summary>A style that fills its rectangle.</summary>
    protected static GUIStyle Plain(float fixedWidth = 0f, float fixedHeight = 0f, int margin = 0)
    {
        var style = new GUIStyle { m_FixedWidth = fixedWidth, m_FixedHeight = fixedHeight };
        style.normal.m_Background = Wide;
        style.margin.left = style.margin.right = style.margin.top = style.margin.bottom = margin;
        return style;
    }

    private static IEnumerator PressAndRelease(float x, float y)
    {
        yield return Press(x, y);
        yield return Release();
    }

    private void OnGUI() => gui?.Invoke();
}

/// <summary>Another script with an OnGUI.</summary>
public class GUIScript : MonoBehaviour
{
    public Action gui;

    private void OnGUI() => gui();
}
