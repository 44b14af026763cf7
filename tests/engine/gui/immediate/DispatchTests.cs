using System;
using System.Collections;
using VexilEngine;

public class DispatchTests : GUITest
{
    public IEnumerator InputGoesFrontToBackAndTheRepaintBackToFront()
    {
        enabled = false;
        foreach (int depth in new[] { 5, 0, -2 })
        {
            Spawn<GUIScript>().gui = () =>
            {
                GUI.depth = depth;
                NoteEvent(depth);
                if (depth == 0)
                    GUI.Window(7, new Rect(0, 0, 50, 50), id => NoteEvent("window"), "");
            };
        }
        yield return Frame();
        CheckNotes("5 window 0 -2");
        yield return Press(10, 10);
        CheckNotes("-2! 0! window! 5 window 0 -2");
    }

    public IEnumerator APressOnAWindowNeverReachesWhatLiesBehindIt()
    {
        string text = "";
        yield return Draw(() =>
        {
            if (GUI.Button(new Rect(0, 0, 200, 100), ""))
                Note("button");
            text = GUI.TextField(new Rect(0, 100, 100, 20), text);
            GUI.Window(7, new Rect(50, 0, 50, 50), id => { }, "");
        });
        yield return Tap(10, 110);
        Check.True(GUIUtility.keyboardControl != 0);
        GUIDriver.Press(75, 25);
        yield return null;
        Check.True(GUIUtility.mouseUsed, "before the repaint");
        yield return Frame();
        yield return Release();
        Check.Equal(0, GUIUtility.keyboardControl);
        CheckNotes("");
        yield return Tap(10, 25);
        CheckNotes("button");
    }

    public IEnumerator AWindowHasTheStateOfItsDeclarationAndHoldsTheMouse()
    {
        var skin = (GUISkin)Instantiate(GUIUtility.GetDefaultSkin());
        WindowFunction note = id =>
        {
            if (IsRepaint)
                Note($"{GUI.enabled} {GUI.contentColor.g} {GUI.skin == skin} {GUI.matrix.m00}");
        };
        yield return Draw(() =>
        {
            GUI.Window(0, new Rect(0, 0, 50, 50), note, "");
            GUI.enabled = false;
            GUI.contentColor = Color.red;
            GUI.skin = skin;
            GUIUtility.ScaleAroundPivot(new Vector2(2, 2), Vector2.zero);
            GUI.Window(1, new Rect(50, 0, 50, 50), note, "");
        });
        CheckNotes("False 0 True 2 True 1 False 1");
        yield return Press(10, 10);
        yield return Frame();
        Check.True(GUIUtility.mouseUsed);
    }

    public IEnumerator EachEventMayRunIntoTheEndOfTheStack()
    {
        yield return Draw(() =>
        {
            Check.Throws<StackOverflowException>(() => Box(0));
            Note(Event.current.type);
        });
        CheckNotes("Layout Repaint");
    }

    public IEnumerator AScriptCanTellATapOnTheGUIFromOneBesideIt()
    {
        new GameObject("score").AddComponent<GUIScript>().gui = () => { };
        yield return Draw(() =>
        {
            GUI.Button(new Rect(0, 0, 100, 50), "");
            GUI.Box(new Rect(0, 50, 100, 50), "takes no presses");
            GUI.enabled = false;
            GUI.Button(new Rect(0, 100, 100, 50), "too dear");
            GUI.TextArea(new Rect(0, 150, 100, 50), "read only");
            GUI.HorizontalSlider(new Rect(0, 200, 100, 50), 0f, 0f, 1f);
        });
        foreach (bool laysOut in new[] { true, false })
        {
            useGUILayout = laysOut;
            foreach (int place in new[] { 25, 75, 125, 175, 225, 275, 25 })
            {
                bool isTaken = place != 75 && place != 275;
                string stroke = $"from {place}, {(laysOut ? "with" : "without")} layout: ";
                GUIDriver.Press(50, place);
                foreach (string stage in new[] { "pressed", "held", "moved", "held elsewhere", "released", "gone" })
                {
                    if (stage == "moved")
                        GUIDriver.Move(50, isTaken ? 75 : 25);
                    if (stage == "released")
                        GUIDriver.Release();
                    yield return null;
                    Check.Equal(isTaken && stage != "gone", GUIUtility.mouseUsed, stroke + stage);
                }
            }
        }
    }

    public IEnumerator AFingerBesideTheGUIIsFreeOnceTheOneOnAButtonHasLeft()
    {
        yield return Draw(() => GUI.RepeatButton(new Rect(0, 0, 100, 50), ""));
        foreach (int firstToLeave in new[] { 0, 1 })
        {
            yield return Press(50, 25);
            GUIDriver.Press(50, 250, finger: 1);
            yield return Frame();
            GUIDriver.Release(firstToLeave);
            yield return Frames(2);
            Check.Equal(firstToLeave == 1, GUIUtility.mouseUsed, "after finger " + firstToLeave);
            GUIDriver.Release(1 - firstToLeave);
            yield return Frame();
        }
        yield return Press(50, 25);
        GUIDriver.Release();
        GUIDriver.Press(50, 250, finger: 1);
        yield return null;
        Check.True(!GUIUtility.mouseUsed, "a finger that lands as the other leaves");
    }

    public IEnumerator OnlyTheFrontmostControlLightsUpUnderTheMouse()
    {
        GUIStyle lit = new GUIStyle(), empty = new GUIStyle();
        lit.m_Hover.m_Background = Wide;
        lit.m_Hover.textColor = Color.white;
        yield return Draw(() =>
        {
            GUI.Button(new Rect(0, 0, 100, 50), "", lit);
            GUI.Toolbar(new Rect(0, 50, 100, 50), 1, new[] { "", "" }, lit);
            GUI.Window(7, new Rect(20, 0, 20, 100), id => GUI.Button(new Rect(0, 0, 20, 20), "", lit), "", empty);
        });
        Spawn<GUIScript>().gui = () =>
        {
            GUI.depth = -1;
            GUI.Button(new Rect(20, 90, 10, 10), "", lit);
        };
        yield return Tap(30, 10);
        CheckCovered(20, 0, 20, 20);
        yield return Tap(25, 95);
        CheckCovered(20, 90, 10, 10);
        yield return Tap(30, 70);
        CheckCovered(0, 0, 0, 0);
        yield return Tap(10, 30);
        CheckCovered(0, 0, 100, 50);
    }

    public IEnumerator AControlThatGoesWhileItIsHeldLetsTheMouseGo()
    {
        enabled = false;
        var area = new Rect(0, 0, 50, 50);
        foreach (string way in new[] { "hidden", "disabled", "window closed", "script destroyed" })
        {
            bool isGone = false;
            GUIScript script = Spawn<GUIScript>();
            script.gui = () =>
            {
                GUI.enabled = !isGone || way != "disabled";
                if (way == "window closed" && !isGone)
                    GUI.Window(7, area, id => GUI.Button(area, ""), "");
                else if (way != "window closed" && (!isGone || way == "disabled"))
                    GUI.Button(area, "");
            };
            yield return Frame();
            yield return Press(10, 10);
            Check.True(GUIUtility.hotControl != 0, way);
            isGone = true;
            if (way == "script destroyed")
                DestroyImmediate(script);
            yield return Release();
            Check.Equal(0, GUIUtility.hotControl, way);
            Destroy(script);
        }
    }

    public IEnumerator ALogCallbackMayDestroyTheScriptWhoseTurnItIs()
    {
        enabled = false;
        GUIScript script = Spawn<GUIScript>();
        script.useGUILayout = false;
        script.gui = () => { };
        Application.RegisterLogCallback((message, trace, type) => DestroyImmediate(script));
        // The joint needs its body, which is reported just before the GUI is drawn.
        Destroy(Spawn<HingeJoint>().gameObject.rigidbody);
        yield return Frames(2);
        Check.True(script == null, "it stays");
    }

    public IEnumerator AScriptWithoutLayoutGetsEachEventOnce()
    {
        enabled = false;
        GUIScript script = Spawn<GUIScript>();
        script.useGUILayout = false;
        script.gui = () => Note(Event.current.type);
        yield return Frame();
        yield return Key('a');
        CheckNotes("Repaint KeyDown Repaint");
    }

    public IEnumerator AScriptMayBeDestroyedInTheMiddleOfAnEvent()
    {
        GUIScript victim = Spawn<GUIScript>(), suicide = Spawn<GUIScript>();
        victim.gui = () => NoteEvent("victim");
        suicide.gui = () =>
        {
            if (!IsRepaint)
                return;
            DestroyImmediate(victim);
            DestroyImmediate(suicide);
            Check.False(GUIUtility.CurrentScriptHasKeyboardFocus());
            Check.Throws<NullReferenceException>(() => GUI.Box(new Rect(), ""));
        };
        yield return Frame();
        yield return Frame();
        CheckNotes("");
    }

    public IEnumerator WindowsStillShowWhenTheScriptBehindThemIsDisabledDuringTheLayout()
    {
        GUIScript behind = Spawn<GUIScript>();
        behind.gui = () => { };
        yield return Draw(() =>
        {
            GUI.depth = 0;
            GUI.Window(7, new Rect(0, 0, 50, 50), id => NoteEvent("window"), "");
            behind.enabled = false;
        });
        CheckNotes("window");
    }

    public IEnumerator AFailureInAScriptOrInAWindowHidesNoOtherWindow()
    {
        const int windows = 3;
        int faulty = 0;
        enabled = false;
        for (int i = 0; i < windows; i++)
        {
            int window = i;
            Spawn<GUIScript>().gui = () =>
            {
                GUI.Window(window, new Rect(100 * window, 0, 50, 50), id =>
                {
                    if (IsRepaint)
                        Note(Event.current.mousePosition.x);
                    GUI.BeginGroup(new Rect(10, 10, 20, 20));
                    FailIf(faulty == windows + id);
                    GUI.EndGroup();
                }, "");
                FailIf(faulty == window);
            };
        }
        for (; faulty < 2 * windows; faulty++)
        {
            ExpectLog("InvalidOperationException: expected");  // In the layout,
            ExpectLog("InvalidOperationException: expected");  // and in the repaint.
            yield return Frame();
            CheckNotes("-200 -100 0");
        }
    }

    public IEnumerator AnExceptionLeavesNothingOpen()
    {
        ExpectLog("InvalidOperationException: expected");
        foreach (Action leave in new Action[] { GUIUtility.ExitGUI, ThrowOnRepaint })
        {
            yield return Draw(() =>
            {
                GUI.BeginScrollView(new Rect(0, 0, 50, 50), Vector2.zero, new Rect(0, 0, 20, 20));
                leave();
                GUI.EndScrollView();
            });
            Check.True(GUI.GetTopScrollView() == null && Event.current == null);
            Check.Throws<ArgumentException>(() => GUI.Label(new Rect(), "outside"));
        }
    }

    public IEnumerator TheTabKeyWalksTheFieldsInBothDirections()
    {
        string wanted = "b";
        yield return Draw(() =>
        {
            foreach (string field in new[] { "a", "b", "c" })
            {
                GUI.SetNextControlName(field);
                GUI.TextField(new Rect(0, 0, 50, 20), "");
                GUI.Button(new Rect(50, 0, 50, 20), "");
            }
            GUI.FocusControl(wanted);
            wanted = "";
            if (IsRepaint)
                Note(GUI.GetNameOfFocusedControl());
        });
        for (int press = 0; press < 4; press++)
            yield return Key('\t', press < 2 ? EventModifiers.None : EventModifiers.Shift);
        CheckNotes("b c a c b");
    }

    public IEnumerator AScriptMayMoveTheFocusItselfAndScrollItIntoView()
    {
        var ids = new int[3];
        Vector2 scroll = Vector2.zero;
        yield return Draw(() =>
        {
            scroll = GUI.BeginScrollView(new Rect(0, 0, 100, 50), scroll, new Rect(0, 0, 50, 300));
            for (int i = 0; i < ids.Length; i++)
                ids[i] = GUIUtility.GetControlID(FocusType.Keyboard, new Rect(0, 100 * i, 50, 20));
            GUI.EndScrollView();
            if (Event.current.type != EventType.KeyDown)
                return;

            if (Event.current.character == 'n')
            {
                GUIUtility.MoveNextAndScroll(forward: true);
                return;
            }
            Event.current.keyCode = KeyCode.Tab;
            GUIUtility.HandleTabKey();
        });
        foreach (char key in "nnnt")
        {
            yield return Key(key);
            Note($"{Array.IndexOf(ids, GUIUtility.keyboardControl)}@{scroll.y}");
        }
        // The view keeps 15 of its 50 pixels for a scrollbar.
        CheckNotes("0@0 1@85 2@185 0@185");
    }

    private static void FailIf(bool faulty)
    {
        if (faulty)
            throw new InvalidOperationException("expected");
    }

    private static void ThrowOnRepaint()
    {
        if (IsRepaint)
            throw new InvalidOperationException("expected");
    }

    private static void NoteEvent(object who)
    {
        if (IsRepaint || Event.current.type == EventType.MouseDown)
            Note(who + (IsRepaint ? "" : "!"));
    }

    private static object Box(object depth) => Box((int)depth + 1);
}
