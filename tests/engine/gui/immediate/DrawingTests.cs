using System;
using System.Collections;
using VexilEngine;

public class DrawingTests : GUITest
{
    private static readonly Rect Area = new Rect(10, 20, 100, 100);

    public IEnumerator ATextureIsStretchedCroppedOrFitted()
    {
        yield return Draw(() => GUI.DrawTexture(Area, Wide));
        CheckCovered(10, 20, 100, 100);
        Check.Equal(Color.red, GUIDriver.GetPixel(12, 22));
        yield return Draw(() =>
        {
            GUI.color = new Color(0, 1, 1, 0);
            GUI.DrawTexture(Area, Wide, ScaleMode.ScaleAndCrop, alphaBlend: false);
            GUI.DrawTexture(new Rect(10, 120, 100, 25), Wide, ScaleMode.ScaleAndCrop, alphaBlend: false);
        });
        Check.Equal(new Color(0, 1, 1), GUIDriver.GetPixel(12, 22));
        Check.Equal(Color.black, GUIDriver.GetPixel(12, 122));      // The red edge, as only the height is cut.
        Check.Equal(new Color(0, 1, 1), GUIDriver.GetPixel(40, 122));
        var mirrored = new Rect(110, 20, -100, 100);
        foreach (Rect area in new[] { Area, mirrored })
        {
            yield return Draw(() => GUI.DrawTexture(area, Wide, ScaleMode.ScaleToFit));
            CheckCovered(10, 45, 100, 50);
            Check.Equal(Color.red, GUIDriver.GetPixel(area == Area ? 12 : 108, 48));
        }
    }

    public IEnumerator GroupsCutWhatIsDrawnInThemAndFollowTheMatrix()
    {
        var inner = new Rect(-5, 60, 50, 50);
        var scale = new Vector2(1, 1);
        yield return Draw(() =>
        {
            GUIUtility.ScaleAroundPivot(scale, new Vector2(10, 20));
            GUI.BeginGroup(Area);
            GUI.BeginGroup(inner);
            GUI.Box(new Rect(-200, -200, 800, 800), "");
            GUI.Label(new Rect(-20, 30, 200, 40), "Wider than its group, and lower");
            GUI.EndGroup();
            GUI.EndGroup();
        });
        CheckCovered(10, 80, 45, 40);
        yield return Show(() => scale = new Vector2(3, 2));
        CheckCovered(10, 140, 135, 80);
        yield return Show(() => inner.x = 150);
        CheckCovered(0, 0, 0, 0);
    }

    public IEnumerator ATextThatIsTooLongIsCutToItsLabelAndToTheGroup()
    {
        var style = new GUIStyle();
        style.normal.textColor = Color.white;
        foreach (int labelWidth in new[] { 30, 80 })
        {
            yield return Draw(() =>
            {
                GUI.BeginGroup(new Rect(0, 0, 60, 50));
                GUI.Label(new Rect(10, 0, labelWidth, 20), new string('W', 50), style);
                GUI.EndGroup();
            });
            float right = GUIDriver.GetCoveredRect().xMax;
            Check.Near(Mathf.Min(10 + labelWidth, 60), right, 2f);
        }
        yield return Draw(() =>
        {
            GUI.BeginGroup(new Rect(0, 0, 60, 50));
            GUI.Label(new Rect(0, -11, 40, 20), "gjpqy", style);
            GUI.EndGroup();
        });
        Check.True(GUIDriver.GetCoveredRect().height > 0, "the lower ends of a text that is scrolled away");
    }

    public IEnumerator ATextStaysSharpInAGroupThatBeginsOrIsScrolledBetweenTwoPixels()
    {
        var sharp = new Color[30];
        foreach (float shift in new[] { 0f, 0.4f })
        {
            yield return Draw(() =>
            {
                GUI.BeginGroup(new Rect(10 + shift, 20 + shift, 60, 30));
                GUI.BeginScrollView(new Rect(0, 0, 60, 30), new Vector2(0, shift), new Rect(0, 0, 60, 90),
                    GUIStyle.none, GUIStyle.none);
                GUI.Label(new Rect(0, 0, 60, 20), "MW");
                GUI.EndScrollView();
                GUI.EndGroup();
            });
            for (int x = 0; x < sharp.Length; ++x)
            {
                Color pixel = GUIDriver.GetPixel(10 + x, 30);
                if (shift == 0)
                    sharp[x] = pixel;
                Check.Equal(sharp[x], pixel, "pixel " + x);
            }
        }
    }

    public IEnumerator NoDigitOfANumberIsCutOffWhereItDoesNotFit()
    {
        const string text = "Score: 100000";
        var area = new Rect(100, 100, 60, 20);
        Action[] controls =
        {
            () => GUI.Label(area, text), () => GUI.Box(area, text), () => GUI.Button(area, text),
            () => GUI.Toggle(area, true, text),
        };
        foreach (Action control in controls)
        {
            yield return Draw(control);
            Rect covered = GUIDriver.GetCoveredRect();
            Check.True(covered.xMax > 168 || covered.yMax > 124, covered.ToString());
        }
    }

    public IEnumerator ContentIsMeasuredAlignedAndShrunkToFit()
    {
        var style = new GUIStyle { m_Alignment = TextAnchor.LowerRight };
        style.padding.left = style.padding.right = 4;
        style.padding.top = style.padding.bottom = 2;
        Check.Equal(new Vector2(8, style.lineHeight + 4), style.CalcSize(GUIContent.none));
        Check.Equal(new Vector2(72, 36), style.CalcSize(new GUIContent(Wide)));

        yield return Draw(() => GUI.Label(new Rect(0, 0, 48, 44), Wide, style));
        CheckCovered(4, 22, 40, 20);
        yield return Show(() => style.contentOffset = new Vector2(2, -20));
        CheckCovered(6, 2, 40, 20);
        style.contentOffset = Vector2.zero;

        style.normal.textColor = Color.white;
        yield return Draw(() => GUI.Label(new Rect(0, 0, 48, 44), "MMMMMMMMMMMM", style));
        Rect text = GUIDriver.GetCoveredRect();
        Check.True(text.xMin >= 4 && text.xMax <= 44 && text.width > 35 && text.yMin > 22, "a cut text at " + text);
    }

    public IEnumerator APictureGoesAboveOrLeftOfItsText()
    {
        var style = new GUIStyle();
        style.normal.textColor = Color.white;
        var content = new GUIContent("MM") { image = Wide };
        Vector2 text = style.CalcSize(new GUIContent("MM"));
        yield return Draw(() => GUI.Label(Area, content, style));
        Rect beside = GUIDriver.GetCoveredRect();
        Check.True(beside.width > 64 + text.x / 2 && beside.height == 32, "side by side at " + beside);

        style = new GUIStyle { m_ImagePosition = ImagePosition.ImageAbove };
        style.normal.textColor = Color.white;
        yield return Frame();
        Rect above = GUIDriver.GetCoveredRect();
        Check.True(above.width == 64 && above.height > 32 + text.y / 2, "one above the other at " + above);
        for (int x = 10; x < 10 + (64 - text.x) / 2 - 1; x++)
            Check.Equal(0f, GUIDriver.GetPixel(x, 52 + (int)text.y / 2).r, "the text is below the picture's middle");
        content.text = "MMMMMMMMMMMM";
        yield return Frame();
        Check.Equal(0f, GUIDriver.GetPixel(12, 22).r, "the picture is above the text's middle");

        style = new GUIStyle { m_WordWrap = true };
        style.normal.textColor = Color.white;
        content.text = "MM MM MM";
        yield return Draw(() => GUI.Label(new Rect(0, 0, 70 + text.x, 100), content, style));
        Rect wrapped = GUIDriver.GetCoveredRect();
        Check.True(wrapped.height > 32 + text.y / 3, "three lines beside a picture at " + wrapped);
        Check.Equal(0f, GUIDriver.GetPixel(32, 3).r, "above the picture, which is beside the middle line");
    }

    public IEnumerator AStyleShowsTheStateThatMattersMost()
    {
        // Each state writes in a shade of red of its own.
        var style = new GUIStyle();
        GUIStyleState[] states = { style.m_Normal, style.m_Hover, style.m_Active, style.m_Focused, style.m_OnNormal };
        for (int i = 0; i < states.Length; i++)
        {
            states[i].m_Background = Wide;
            states[i].textColor = new Color(0.2f * i, 0, 0);
        }
        string flags = "";
        yield return Draw(() =>
        {
            GUI.backgroundColor = Color.transparent;
            var gray = new Color(0.5f, 0.5f, 0.5f);
            GUI.color = flags.Contains("dimmed") ? gray : Color.white;
            GUI.contentColor = flags.Contains("tinted") ? gray : Color.white;
            GUI.enabled = !flags.Contains("disabled");
            style.m_OnNormal.m_Background = flags.Contains("plain") ? null : Wide;
            style.contentOffset = Vector2.zero;  // Renews the engine's copy.
            if (IsRepaint)
            {
                style.Draw(Area, new GUIContent("MMM"), flags.Contains("hover"), flags.Contains("active"),
                    flags.Contains("on"), flags.Contains("focus"));
            }
        });
        string[] cases =
        {
            "hover", "hover active focus", "hover focus", "on", "on hover", "active", "hover disabled", "on plain",
            "on dimmed", "on tinted", "on disabled",        // All three are half as bright.
        };
        foreach (string each in cases)
        {
            yield return Show(() => flags = each);
            float red = 0;
            for (int x = 10; x < 24; x++)
                red = Mathf.Max(red, GUIDriver.GetPixel(x, 28).r);
            Note((int)(red * 5 + 0.9f));
        }
        CheckNotes("1 2 3 4 4 0 0 0 2 2 2");
    }

    public IEnumerator TurningAboutAPivotCarriesWhatIsDrawnAfterIt()
    {
        float scale = 1;
        yield return Draw(() =>
        {
            GUI.matrix = Matrix4x4.TRS(Vector3.zero, Quaternion.identity, new Vector3(scale, scale, 1));
            GUI.BeginGroup(new Rect(50, 50, 200, 200));
            GUIUtility.RotateAroundPivot(90, new Vector2(50, 50));
            GUI.DrawTexture(new Rect(60, 50, 40, 20), Wide);
            GUI.EndGroup();
        });
        CheckCovered(80, 110, 20, 40);
        yield return Show(() => scale = 1.5f);
        CheckCovered(120, 165, 30, 60);
    }

    public IEnumerator ADisabledControlIsDrawnAtHalfAlpha()
    {
        GUIStyle style = Plain();
        yield return Draw(() =>
        {
            GUI.enabled = false;
            GUI.backgroundColor = new Color(0, 1, 1);
            GUI.Box(Area, "", style);
        });
        Color pixel = GUIDriver.GetPixel(80, 80);
        Check.Near(new Vector3(0, 0.5f, 0.5f), new Vector3(pixel.r, pixel.g, pixel.b), 0.04f);
    }

    public IEnumerator ABoxEndsOnThePixelWhereItsNeighbourBeginsUnlessItOverflows()
    {
        GUIStyle style = Plain();
        yield return Draw(() => GUI.Box(new Rect(10.4f, 20.4f, 20.4f, 20.4f), "", style));
        CheckCovered(10, 20, 21, 21);
        yield return Show(() => style.m_Overflow.top = 4);
        CheckCovered(10, 16, 21, 25);
    }

    public IEnumerator ASelectionIsPaintedBetweenItsCursorPositions()
    {
        var editor = new TextEditor { position = Area, style = new GUIStyle(), cursorIndex = 1, selectIndex = 3 };
        editor.content.text = "     ";
        yield return Draw(() =>
        {
            GUIUtility.keyboardControl = editor.controlId = GUIUtility.GetControlID(FocusType.Keyboard);
            if (IsRepaint)
                editor.DrawCursor(editor.content.text);
        });
        editor.UpdateCursorPixels();
        CheckCovered(editor.cursorPixel.x, 20, editor.selectPixel.x - editor.cursorPixel.x + 1,
            editor.style.lineHeight);

        // A composition takes the place of the selection, whichever end the cursor is at.
        editor.style.normal.textColor = Color.white;
        yield return Show(() => GUIDriver.Compose("ii"));
        Rect composed = GUIDriver.GetCoveredRect();
        editor.cursorIndex = 3;
        editor.selectIndex = 1;
        yield return Frame();
        Check.Equal(composed, GUIDriver.GetCoveredRect());
    }

    public IEnumerator TheBuiltInSkinShowsEveryControl()
    {
        yield return Draw(EveryControl);
        yield return Tap(300, 20);
        Color plate = GUIDriver.GetPixel(15, 200);
        Vector2[] controls =
        {
            new Vector2(25, 47), new Vector2(27, 75), new Vector2(132, 75), new Vector2(26, 104), new Vector2(108, 133),
            new Vector2(180, 200), new Vector2(210, 230), new Vector2(40, 222), new Vector2(27, 243),
            new Vector2(140, 243), new Vector2(26, 280), new Vector2(260, 20),
        };
        foreach (Vector2 place in controls)
        {
            Color pixel = GUIDriver.GetPixel(place.x, place.y);
            Check.True(!pixel.Equals(plate) && !pixel.Equals(Color.black), "nothing at " + place);
        }

        ExpectLog("Unable to find style 'Nothing'");
        yield return Draw(() =>
        {
            Check.True(GUI.skin.FindStyle("TEXTFIELD") == GUI.skin.textField && GUIUtility.GetBuiltinSkin(7) == null);
            if (IsRepaint)
                Check.True(GUI.skin.GetStyle("Nothing") == GUISkin.error);
            EveryControl();
        });
    }

    public IEnumerator ControlsLookTheSameOverACameraAndAfterALevelChange()
    {
        yield return Draw(() => GUI.Button(Area, "M"));
        Color rim = GUIDriver.GetPixel(20, 30);

        Application.LoadLevel(0);
        yield return Resources.UnloadUnusedAssets();
        var camera = new GameObject("Camera", typeof(Camera)).transform;
        camera.position = Vector3.forward * -5;
        GameObject.CreatePrimitive(PrimitiveType.Cube).transform.localScale = new Vector3(20, 20, 1);
        yield return Frame();
        Check.Equal(rim, GUIDriver.GetPixel(20, 30));
    }

    private static void EveryControl()
    {
        GUI.Box(new Rect(10, 10, 220, 300), "Controls");
        GUI.Button(new Rect(20, 35, 95, 24), "Button");
        GUI.Toggle(new Rect(20, 65, 95, 20), true, "On");
        GUI.Toggle(new Rect(125, 65, 95, 20), false, "Off");
        GUI.Toolbar(new Rect(20, 92, 200, 24), 1, new[] { "One", "Two", "Three" });
        GUI.TextField(new Rect(20, 122, 95, 22), "Text field");
        GUI.PasswordField(new Rect(125, 122, 95, 22), "secret", '*');
        GUI.TextArea(new Rect(20, 150, 170, 56), "A text area wraps its words at the edge of its rectangle.");
        GUI.VerticalSlider(new Rect(202, 150, 16, 100), 3, 0, 10);
        GUI.HorizontalSlider(new Rect(20, 214, 170, 16), 7, 0, 10);
        GUI.HorizontalScrollbar(new Rect(20, 236, 170, 15), 2, 3, 0, 10);
        GUI.Button(new Rect(20, 260, 200, 40), new GUIContent("Picture") { image = Wide });
        GUI.Window(0, new Rect(245, 10, 220, 170), ScrollingList, "Window");
        GUI.Window(1, new Rect(275, 160, 190, 130), id => GUI.Label(new Rect(10, 40, 170, 60), "Behind"), "Another");
        GUI.enabled = false;
        GUI.Button(new Rect(125, 35, 95, 24), "Disabled");
    }

    private static void ScrollingList(int id)
    {
        GUI.BeginScrollView(new Rect(10, 28, 200, 132), new Vector2(0, 12), new Rect(0, 0, 220, 250));
        GUI.SelectionGrid(new Rect(0, 0, 220, 250), 2, "Red Green Blue Gold Grey Pink Teal Lime".Split(), 2);
        GUI.EndScrollView();
    }
}
