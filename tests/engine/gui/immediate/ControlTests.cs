using System;
using System.Collections;
using System.Collections.Generic;
using VexilEngine;

public class ControlTests : GUITest
{
    private static readonly Rect Area = new Rect(100, 100, 100, 100);

    public IEnumerator AButtonFiresOnlyOnAPressAndAReleaseInside()
    {
        bool enabled = true;
        yield return Draw(() =>
        {
            GUI.enabled = enabled;
            if (GUI.Button(Area, "Top"))
                Note("top");
            if (GUI.Button(Area, "Under"))
                Note("under");
        });
        yield return Tap(150, 150);
        CheckNotes("top");

        foreach (int pressX in new[] { 150, 50 })
        {
            yield return Press(pressX, 150);
            yield return Move(200 - pressX, 150);
            yield return Release();
        }
        enabled = false;
        yield return Tap(150, 150);
        CheckNotes("");
        Check.Equal(0, GUIUtility.hotControl);
    }

    public IEnumerator ARepeatButtonFiresWhileHeldAndAToggleFlips()
    {
        int repeats = 0;
        bool on = false, hasFuel = true;
        yield return Draw(() =>
        {
            GUI.enabled = hasFuel;
            repeats += GUI.RepeatButton(Area, "Hold") ? 1 : 0;
            GUI.enabled = true;
            on = GUI.Toggle(new Rect(0, 0, 50, 20), on, "On");
            if (GUI.changed)
                Note(on);
        });
        yield return Press(150, 150);
        yield return Frame();
        yield return Release();
        Check.Equal(3, repeats);
        yield return Press(150, 150);
        hasFuel = false;
        yield return Frame();
        yield return Release();
        Check.Equal(4, repeats, "none while it is disabled");
        hasFuel = true;
        yield return Press(150, 150);
        yield return Move(350, 150);
        yield return Release();
        Check.Equal(5, repeats, "none while the finger is beside it");
        yield return Tap(10, 10);
        yield return Tap(10, 10);
        CheckNotes("True False");
    }

    public IEnumerator AGridSnapsItsElementsAndPicksTheNearest()
    {
        GUIStyle style = Plain(margin: 4);
        Rect[] rects = new ButtonGrid(new GUIContent[3], 3, style, style, style, style)
            .CalcMouseRects(new Rect(0, 0, 300, 20));
        Check.Equal("0+97 101+98 203+97", string.Join(" ", Array.ConvertAll(rects, r => $"{r.x}+{r.width}")));
        rects = new ButtonGrid(new GUIContent[3], 1, style, style, style, style)
            .CalcMouseRects(new Rect(10, 0, 100, 68));
        Check.Equal("10,0 10,24 10,48", string.Join(" ", Array.ConvertAll(rects, r => $"{r.x},{r.y}")));

        int selected = 0;
        yield return Draw(() =>
        {
            selected = GUI.SelectionGrid(Area, selected, new[] { "a", "b", "c", "d", "e" }, 2);
            if (GUI.changed)
                Note(selected);
        });
        yield return Tap(170, 150);
        CheckNotes("3");
        yield return Press(170, 150);
        yield return Move(20, 300);
        yield return Release();
        Check.Equal(4, selected);
    }

    public IEnumerator ASliderJumpsToAPressAndFollowsADrag()
    {
        GUIStyle track = Plain(), thumb = Plain(10, 10);
        float value = 0, reversed = 100, cramped = 5;
        yield return Draw(() =>
        {
            cramped = GUI.HorizontalSlider(new Rect(300, 0, 10, 20), cramped, 0, 100, track, thumb);
            value = GUI.HorizontalSlider(new Rect(0, 0, 110, 20), value, 0, 100, track, thumb);
            if (GUI.changed)
                Note(Mathf.Round(value));
            reversed = GUI.VerticalSlider(new Rect(200, 0, 20, 110), reversed, 100, 0, track, thumb);
        });
        yield return Press(55, 10);
        Check.Near(50, value);
        yield return Move(65, 200);
        Check.Near(60, value);
        yield return Move(400, 10);
        Check.Near(100, value);
        CheckNotes("50 60 100");
        yield return Release();
        yield return Tap(210, 35);
        Check.Near(70, reversed);
        yield return Tap(210, 38);      // On the thumb, which has come there.
        Check.Near(70, reversed);
        yield return Press(305, 5);
        yield return Move(305, 9);
        yield return Move(309, 9);
        Check.Near(5, cramped);
        yield return Release();

        // The thumb of a value beyond the range waits at the track's end, and is not moved by a mere press.
        value = 150;
        yield return Press(105, 10);
        Check.Near(150, value);
    }

    public IEnumerator WhatFitsItsScrollViewStandsStill()
    {
        Vector2 scroll = Vector2.zero;
        float value = 0;
        yield return Draw(() =>
        {
            scroll = GUI.BeginScrollView(new Rect(0, 0, 200, 200), scroll, new Rect(0, 0, 50, 50), true, true);
            GUI.EndScrollView();
            value = GUI.VerticalScrollbar(new Rect(220, 0, 15, 200), value, 30, 10, 0);
        });
        for (int frame = 0; frame < 3; frame++)
        {
            yield return Frame();
            Check.Equal(Vector2.zero, scroll);
            Check.Equal(0f, value);
        }
    }

    public IEnumerator AHeldScrollbarTrackPagesUntilTheThumbArrives()
    {
        float value = 0, left = 0;
        yield return Draw(
            () => value = GUI.HorizontalScrollbar(new Rect(0, 0, 242, 15), value, 10, left, 100 - left));
        foreach (float[] values in new[] { new[] { 0f, 0, 9, 18 }, new[] { 100f, 90, 81, 72 } })
        {
            left = values[0];
            value = values[1];
            yield return Press(75, 5);
            yield return Move(76, 5);   // A finger is never quite still.
            yield return new WaitForSeconds(0.15f);
            Check.Near(values[2], value);
            yield return new WaitForSeconds(0.3f);
            Check.Near(values[3], value);
            Check.Equal(0, GUIUtility.hotControl);
            yield return Release();
        }
    }

    public IEnumerator AHeldArrowStepsAtOnceThenAfterAQuarterSecondAndThenQuickly()
    {
        var steps = new List<float>();
        float value = 0;
        yield return Draw(() =>
        {
            value = GUI.VerticalScrollbar(Area, value, 10, 0, 45);
            if (GUI.changed)
                steps.Add(Time.realtimeSinceStartup);
        });
        yield return Press(105, 190);
        Check.Near(10, value);
        yield return new WaitForSeconds(0.5f);
        Check.Near(35, value);

        // A step waits for the first frame after its time.
        float frame = Time.deltaTime;
        Check.Near(0.25f + frame / 2, steps[1] - steps[0], frame / 2 + 0.001f);
        Check.Near(0.03f + frame / 2, steps[2] - steps[1], frame / 2 + 0.001f);
    }

    public IEnumerator AnArrowStepsByPixelsInAPageAndByATenthOfAShortRange()
    {
        float value = 0, size = 0, end = 0;
        yield return Draw(() => value = GUI.HorizontalScrollbar(new Rect(0, 0, 200, 15), value, size, 0, end));
        // The last one's values fall towards the right.
        float[][] bars = { new[] { 80f, 500, 10 }, new[] { 0.1f, 1, 0.1f }, new[] { 0, 5, 0.5f }, new[] { 80f, -500, -90 } };
        foreach (float[] bar in bars)
        {
            size = bar[0];
            end = bar[1];
            value = 0;
            yield return Tap(195, 7);
            Check.Near(bar[2], value);
        }
    }

    public IEnumerator ScrollingToARectangleBringsItJustIntoView()
    {
        var scroll = new Vector2(20, 20);
        var target = new Rect(0, 40, 10, 10);
        yield return Draw(() =>
        {
            scroll = GUI.BeginScrollView(Area, scroll, new Rect(0, 0, 300, 300));
            GUI.BeginGroup(new Rect(200, 200, 100, 100));
            GUI.ScrollTo(target);
            GUI.EndGroup();
            GUI.EndScrollView();
        });
        yield return Frame();
        Check.Equal(new Vector2(210 - 85, 250 - 85), scroll);
        yield return Show(() => target.x = target.y = -170);
        Check.Equal(new Vector2(30, 30), scroll);
    }

    public IEnumerator AViewWithoutScrollbarsStillScrolls()
    {
        var scroll = new Vector2(0, 30);
        float height = 300;
        yield return Draw(() =>
        {
            scroll = GUI.BeginScrollView(Area, scroll, new Rect(0, 0, 95, height), GUIStyle.none, GUIStyle.none);
            GUI.EndScrollView();
        });
        Check.Equal(new Vector2(0, 30), scroll);
        yield return Show(() => scroll.y = 999);
        Check.Equal(new Vector2(0, 300 - Area.height), scroll);
        yield return Show(() => height = 50);
        Check.Equal(Vector2.zero, scroll);
    }

    public IEnumerator AScrollViewClipsToWhatItsBarsLeaveAndFollowsTheWheel()
    {
        Vector2 scroll = Vector2.zero;
        var view = new Rect(-20, 30, 300, 95);
        yield return Draw(() =>
        {
            GUI.backgroundColor = Color.transparent;
            scroll = GUI.BeginScrollView(Area, scroll, view);
            GUI.DrawTexture(new Rect(-500, -500, 1000, 1000), Wide);
            if (GUI.Button(new Rect(-20, 90, 50, 10), "") || GUI.Button(new Rect(-20, 30, 50, 55), ""))
                Note(Event.current.mousePosition);
            GUI.EndScrollView();
        });
        CheckCovered(100, 100, 85, 85);
        // The other bar, too, may take the room that the view needed.
        yield return Show(() => view = new Rect(-20, 30, 95, 300));
        CheckCovered(100, 100, 85, 85);

        yield return Tap(160, 150);
        GUIDriver.QueueEvent(EventType.ScrollWheel, 0, EventModifiers.None, 3);
        yield return Frame();
        Check.Equal(new Vector2(0, 60), scroll);
        yield return Tap(110, 105);
        yield return Tap(110, 90);
        CheckNotes("(-10.0, 95.0)");
    }

    public IEnumerator AFieldTakesItsTextFromTheKeyboardAndLetsTheMouseGo()
    {
        string text = "ab", other = "other";
        yield return Draw(() =>
        {
            text = GUI.TextField(Area, text, 4, GUI.skin.textField);
            other = GUI.TextArea(new Rect(0, 0, 50, 50), other, 20, GUI.skin.textArea);
            if (GUI.changed)
                Note(text);
        });
        yield return Tap(150, 150);
        Check.True(GUIUtility.hotControl == 0 && GUIUtility.keyboardControl != 0);
        yield return Show(() => GUIDriver.Type("cdef"));
        CheckNotes("");
        yield return Show(GUIDriver.PressBackspace);  // Letters without room are not typed.
        yield return Show(GUIDriver.PressReturn);
        CheckNotes("abc");
        yield return Show(() => { });
        CheckNotes("");         // An entry is news only once.

        text = "abc";
        yield return Tap(150, 150);
        yield return Show(() => GUIDriver.Type("\U0001F600"));
        yield return Show(GUIDriver.PressReturn);
        CheckNotes("abc");

        yield return Tap(10, 10);
        yield return Show(GUIDriver.PressReturn);
        Check.Equal("other\n", other);

        yield return Tap(400, 20);
        Check.Equal(0, GUIUtility.keyboardControl);
    }

    public IEnumerator AFieldThatIsGivenAnotherTextWhileItIsEditedGoesOnFromThat()
    {
        string[] texts = { "name", "mail" };
        int page = 0;
        yield return Draw(() =>
        {
            page = GUI.Toolbar(new Rect(0, 0, 100, 20), page, new[] { "1", "2" });
            texts[page] = GUI.TextField(new Rect(0, 30, 100, 20), texts[page]).ToUpperInvariant();
        });
        yield return Tap(50, 40);
        yield return Show(() => GUIDriver.Type("x"));
        yield return Tap(75, 10);
        Check.Equal("NAMEX MAIL", string.Join(" ", texts));
        for (int turn = 0; turn < 4; turn++)
            yield return Show(() => page = 1 - page);
        Check.Equal("NAMEX MAIL", string.Join(" ", texts));
        yield return Show(() => GUIDriver.Type("y"));
        yield return Frame();
        yield return Show(() => texts[1] = "");
        yield return Show(() => GUIDriver.Type("z"));
        yield return Show(GUIDriver.PressReturn);
        Check.Equal("NAMEX Z", string.Join(" ", texts));

        yield return Tap(50, 40);
        yield return Frame();
        GUIDriver.PressReturn();
        yield return Show(() => texts[1] = "NEW");
        yield return Show(() => GUIDriver.Type("x"));
        Check.Equal("NAMEX NEW", string.Join(" ", texts));
    }

    public IEnumerator ANumberInAFieldCanBeCorrected()
    {
        float number = 3;
        yield return Draw(() => float.TryParse(GUI.TextField(Area, number.ToString()), out number));
        foreach (int pause in new[] { 0, 2 })
        {
            yield return Tap(150, 150);
            foreach (char key in "<<<<-2.7<4")
            {
                yield return Show(key == '<' ? GUIDriver.PressBackspace : (Action)(() => GUIDriver.Type(key.ToString())));
                yield return Frames(pause);
            }
            yield return Show(GUIDriver.PressReturn);
            Check.Equal(-2.4f, number);
        }
    }

    public IEnumerator AScriptCanTakeEachLetterOnce()
    {
        string word = "";
        Rect place = Area;
        Action<char> Guess = letter => Note(letter);
        yield return Draw(() =>
        {
            string typed = GUI.TextField(place, word);
            if (typed.Length > word.Length) Guess(typed[typed.Length - 1]);
            word = typed;
        });
        yield return Tap(150, 150);
        foreach (string key in new[] { "a", "b", "b" })
        {
            yield return Show(() => GUIDriver.Type(key));
            yield return Frames(2);
        }
        CheckNotes("a b b");
    }

    public IEnumerator AFieldTakesAVariableThatHoldsNoTextYet()
    {
        string name = null, password = null;
        yield return Draw(() =>
        {
            name = GUI.TextField(Area, name);
            password = GUI.PasswordField(new Rect(0, 0, 100, 20), password, '*');
        });
        yield return Tap(150, 150);
        yield return Show(() => GUIDriver.Type("a"));
        Check.Equal("a", name);
    }

    public IEnumerator TheFocusedControlGoesByItsLatestName()
    {
        string name = "Mail", focused = null;
        yield return Draw(() =>
        {
            GUI.SetNextControlName(name);
            GUI.TextField(Area, "");
            focused = GUI.GetNameOfFocusedControl();
        });
        yield return Tap(150, 150);
        Check.Equal("Mail", focused);
        yield return Show(() => name = "City");
        Check.Equal("City", focused);
    }

    public IEnumerator ALoginSendsWhatIsTypedWhileTheKeyboardIsStillOpen()
    {
        string user = "", password = "kept as it is", sent = "";
        yield return Draw(() =>
        {
            user = GUI.TextField(new Rect(0, 0, 100, 20), user);
            password = GUI.PasswordField(new Rect(0, 30, 100, 20), password, '*', 8);
            if (GUI.Button(new Rect(0, 60, 100, 20), "Log in"))
                sent = user + " " + password;
        });
        yield return Tap(50, 10);
        yield return Show(() => GUIDriver.Type("ada"));
        Check.Equal("kept as it is", password);
        password = "";
        yield return Tap(50, 40);
        yield return Show(() => GUIDriver.Type("secret"));
        yield return Tap(50, 70);
        Check.Equal("ada secret", sent);
    }

    public IEnumerator AFieldThatIsClearedInAnswerToWhatIsTypedStartsAnew()
    {
        string line = "", code = "";
        yield return Draw(() =>
        {
            line = GUI.TextArea(new Rect(0, 0, 100, 20), line);
            code = GUI.PasswordField(new Rect(0, 30, 100, 20), code, '*');
            if (line.EndsWith("\n") || code.Length == 4)
            {
                Note(line.TrimEnd() + code + ";");
                line = code = "";
            }
        });
        foreach (float y in new[] { 10f, 40f })
        {
            yield return Tap(50, y);
            foreach (string key in new[] { "1", "2", "3", y < 30f ? "\n" : "4" })
                yield return Show(() => GUIDriver.Type(key));
            yield return Show(() => GUIDriver.Type("5"));
            yield return Frames(3);
            yield return Show(() => GUIDriver.Type("6"));
            CheckNotes(y < 30f ? "123;" : "1234;");
            Check.Equal("56", line + code);
            yield return Frame();
            line = code = "";
        }
    }

    public IEnumerator AScriptMayWaitForTheEndOfTheTyping()
    {
        string notes = "";
        yield return Draw(() =>
        {
            string typed = GUI.TextArea(Area, notes);
            if (GUI.changed)
                notes = typed;
        });
        yield return Tap(150, 150);
        foreach (char key in "a\nb\n")
        {
            yield return Show(() => GUIDriver.Type(key.ToString()));
            yield return Frame();
        }
        Check.Equal("", notes);
        // Another keyboard closes the field's.
        yield return Show(() => iPhoneKeyboard.Open("", iPhoneKeyboardType.Default, false, false, false));
        Check.Equal("a\nb\n", notes);
    }

    public IEnumerator AFormThatGoesAwayTakesItsKeyboardWithIt()
    {
        string name = "";
        bool isOpen = true;
        yield return Draw(() =>
        {
            if (isOpen)
                name = GUI.TextField(Area, name);
        });
        yield return Tap(150, 150);
        var editor = (TextEditor)GUIUtility.QueryStateObject(typeof(TextEditor), GUIUtility.keyboardControl);
        iPhoneKeyboard keyboard = editor.keyboardOnScreen;
        yield return Frame();
        Check.False(keyboard.done);
        isOpen = false;
        yield return Frame();
        Check.True(keyboard.done, "closed with the form");

        yield return Show(() => isOpen = true);
        yield return Tap(150, 150);
        yield return Show(() => name = "next");
        keyboard = editor.keyboardOnScreen;
        isOpen = false;
        yield return Frame();
        Check.True(keyboard.done, "closed with a form that has just been given another text");

        keyboard = iPhoneKeyboard.Open("", iPhoneKeyboardType.Default, false, false, false);
        yield return Frame();
        yield return Frame();
        Check.False(keyboard.done, "a script's own stays");
        Application.LoadLevel(0);
        yield return Frame();
        Check.True(keyboard.done, "but not in the next level");
    }

    public IEnumerator AFormThatReturnClosesComesBackWithTheTextThatItIsGiven()
    {
        string text = "";
        bool isOpen = true;
        yield return Draw(() =>
        {
            if (!isOpen)
                return;
            text = GUI.TextArea(Area, text);
            isOpen = !text.EndsWith("\n");
        });
        foreach (string next in new[] { "a", "b" })
        {
            yield return Tap(150, 150);
            yield return Show(() => GUIDriver.Type("a"));
            yield return Show(() => GUIDriver.Type("\n"));
            Check.Equal("a\n", text);
            yield return Frame();
            text = next;
            isOpen = true;
            yield return Frame();
            Check.Equal(next, text);
            text = "";
            yield return Frame();
        }
    }

    public IEnumerator APasswordIsNeverDrawnInTheClear()
    {
        string password = "";
        char mask = '*';
        var bare = new GUIStyle();
        bare.normal.textColor = Color.white;
        yield return Draw(() => password = GUI.PasswordField(Area, password, mask, bare));
        CheckCovered(0, 0, 0, 0);
        mask = ' ';
        yield return Tap(150, 150);
        yield return Show(() => GUIDriver.Type("secret"));
        CheckCovered(0, 0, 0, 0);
        yield return Show(GUIDriver.PressReturn);
        Check.Equal("secret", password);
    }

    public IEnumerator APressBringsAWindowToTheFrontAndADragMovesIt()
    {
        Rect[] rects = { new Rect(0, 0, 100, 100), new Rect(50, 0, 100, 100), new Rect(100, 0, 100, 100) };
        int count = 3;
        float scale = 1;
        yield return Draw(() =>
        {
            GUIUtility.ScaleAroundPivot(new Vector2(scale, scale), Vector2.zero);
            for (int i = 0; i < count; i++)
                rects[i] = GUI.Window(i, rects[i], NoteAndDrag, "Window");
        });
        CheckNotes("C B A");
        yield return Press(180, 10);
        CheckNotes("B A C");
        yield return Move(210, 50);
        Check.Equal(new Rect(130, 40, 100, 100), rects[2]);
        yield return Release();
        yield return Press(180, 80);
        yield return Move(210, 90);
        Check.Equal(new Rect(130, 40, 100, 100), rects[2], "held below its title");
        yield return Release();

        TakeNotes();
        count = 1;
        yield return Frame();
        CheckNotes("A");

        scale = 2;
        yield return Press(120, 100);
        yield return Move(160, 120);
        Check.Equal(new Rect(20, 10, 100, 100), rects[0]);
    }

    public IEnumerator AWindowThatHidesAnotherOfItsIDIsReportedOnce()
    {
        int twin = 1;
        yield return Draw(() =>
        {
            GUI.Window(0, new Rect(0, 0, 100, 100), NoteRepaintOrKey, "Window");
            GUI.Window(twin, new Rect(200, 0, 100, 100), NoteRepaintOrKey, "Window");
        });
        CheckNotes("B A");
        ExpectLog("Several GUI windows have the ID 0");
        yield return Show(() => twin = 0);
        yield return Tap(250, 50);
    }

    public IEnumerator WhatAScriptDragsCanBeDroppedOnAnotherWindow()
    {
        string path = "";
        yield return Draw(() =>
        {
            for (int i = 0; i < 2; i++)
                GUI.Window(i, new Rect(200 * i, 0, 100, 100), id =>
                {
                    if (Event.current.type == EventType.MouseDown || Event.current.type == EventType.MouseUp)
                        path += Event.current.type + " " + id + Event.current.mousePosition + " ";
                }, "Window");
        });
        yield return Press(50, 60);
        yield return Move(230, 70);
        yield return Release();
        Check.Equal("MouseDown 0(50.0, 60.0) MouseUp 1(30.0, 70.0) ", path);
    }

    public IEnumerator AWindowStaysWhileAnItemIsDraggedOutOfIt()
    {
        var place = new Rect(0, 0, 100, 100);
        int item = 0;
        yield return Draw(() =>
        {
            item = GUIUtility.GetControlID(FocusType.Passive);
            place = GUI.Window(0, place, id =>
            {
                if (Event.current.type == EventType.MouseDown)
                    GUIUtility.hotControl = item;
                GUI.DragWindow();
            }, "Window");
        });
        yield return Press(50, 60);
        yield return Move(230, 70);
        Check.Equal(item, GUIUtility.hotControl);
        Check.Equal(new Rect(0, 0, 100, 100), place);
        yield return Release();
    }

    public IEnumerator AFieldThatAppearsInOneWindowSharesNothingWithAnother()
    {
        string[] texts = { "a", "b" };
        bool shown = false;
        yield return Draw(() =>
        {
            for (int i = 0; i < 2; i++)
                GUI.Window(i, new Rect(200 * i, 0, 100, 100), id =>
                {
                    if (id == 1 || shown)
                        texts[id] = GUI.TextField(new Rect(0, 50, 100, 20), texts[id]);
                }, "Window");
        });
        yield return Show(() => shown = true);
        yield return Tap(50, 60);
        yield return Show(() => GUIDriver.Type("c"));
        Check.Equal("ac b", string.Join(" ", texts));
    }

    public IEnumerator AScriptReordersWindowsAndChoosesWhichOneGetsTheKeys()
    {
        Action request = GUI.UnfocusWindow;
        yield return Draw(() =>
        {
            for (int i = 0; i < 3; i++)
                GUI.Window(i, new Rect(50 * i, 0, 100, 100), NoteRepaintOrKey, "Window");
            request?.Invoke();
            request = null;
        });
        CheckNotes("C B A");
        yield return Show(() => request = () => GUI.BringWindowToFront(1));
        CheckNotes("C A B");
        yield return Show(() => request = () => GUI.BringWindowToBack(0));
        CheckNotes("A C B");
        yield return Key('x');
        CheckNotes("A C B");
        yield return Show(() => request = () => GUI.FocusWindow(2));
        yield return Key('x');
        CheckNotes("A C B xC A C B");
    }

    public IEnumerator AToolbarGivesTheButtonThatWasTappedAndALabelItsTooltip()
    {
        int selected = 0;
        string tooltip = null;
        var style = new GUIStyle();
        style.m_OnNormal.m_Background = Wide;
        style.m_OnNormal.textColor = Color.white;
        yield return Draw(() =>
        {
            selected = GUI.Toolbar(new Rect(0, 0, 300, 30), selected, new[] { "a", "b", "c" }, style);
            GUI.BeginGroup(Area);
            GUI.Label(new Rect(10, 20, 80, 70), new GUIContent("Label") { tooltip = "Tip" });
            GUI.EndGroup();
            tooltip = GUI.tooltip;
        });
        yield return Tap(250, 10);
        Check.Equal(2, selected);
        Check.Equal("", tooltip);
        yield return Press(150, 150);
        Check.Equal("Tip", tooltip);
        Check.Equal(new Rect(110, 120, 80, 70), GUI.tooltipRect);
        Check.Equal(Color.white, GUIDriver.GetPixel(290, 10), "the button that was tapped");
        Check.Equal(Color.black, GUIDriver.GetPixel(90, 10), "the one before");
    }

    public IEnumerator ALabelShowsItsTooltipOnlyWhereItCanBeSeen()
    {
        string tooltip = null;
        bool covered = false;
        yield return Draw(() =>
        {
            GUI.BeginGroup(new Rect(0, 0, 100, 100));
            GUI.Label(new Rect(0, 0, 100, 200), new GUIContent("Label") { tooltip = "Tip" });
            GUI.EndGroup();
            tooltip = GUI.tooltip;
            if (covered)
                GUI.Window(0, new Rect(0, 0, 100, 50), NoteRepaintOrKey, "Window");
        });
        yield return Press(50, 20);
        Check.Equal("Tip", tooltip);
        yield return Move(50, 150);
        Check.Equal("", tooltip);
        covered = true;
        yield return Move(50, 20);
        Check.Equal("", tooltip);
        yield return Move(50, 70);
        Check.Equal("Tip", tooltip);
    }

    private static void NoteRepaintOrKey(int id)
    {
        if (IsRepaint)
            Note("ABC"[id]);
        else if (Event.current.type == EventType.KeyDown)
            Note($"{Event.current.character}{"ABC"[id]}");
    }

    private static void NoteAndDrag(int id)
    {
        if (IsRepaint)
            Note("ABC"[id]);
        if (id == 2)
            GUI.DragWindow(new Rect(0, 0, 100, 20));
        else
            GUI.DragWindow();
    }
}
