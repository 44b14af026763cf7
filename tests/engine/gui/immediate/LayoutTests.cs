using System;
using System.Collections;
using System.Collections.Generic;
using VexilEngine;

public class LayoutTests : GUITest
{
    public void NeighboursShareTheLargerMarginAndStretchersTheSpareRoom()
    {
        GUILayoutEntry fixedEntry = Entry(20, 10, margin: 4), stretching = Entry(10, 10, margin: 6);
        fixedEntry.ApplyOptions(new[] { GUILayout.Width(30) });
        var row = new GUILayoutGroup { isVertical = false, spacing = 2, entries = { fixedEntry, stretching } };

        LayOut(row, 100, 50);
        Check.Equal(30 + 6 + 2 + 10, row.width.min);
        Check.Equal("RectOffset (l:4 r:6 t:4 b:4)", row.margin.ToString());
        Check.Equal(new Rect(0, 0, 30, 10), fixedEntry.rect);
        Check.Equal(new Rect(38, 2, 60, 10), stretching.rect);
    }

    public void AVisibleGroupPadsItsEntriesWhichGrowTogether()
    {
        GUILayoutEntry first = Entry(20, 10), second = Entry(20, 10);
        first.height.max = 30;
        second.height.max = 50;
        var column = new GUILayoutGroup { style = Plain(), entries = { first, second } };
        column.style.padding.left = column.style.padding.top = 5;

        LayOut(column, 100, 55);
        Check.Equal(new Rect(5, 5, 95, 20), first.rect);
        Check.Equal(new Rect(5, 25, 95, 30), second.rect);
        LayOut(column, 100, 200);
        Check.Equal(new Rect(5, 35, 95, 50), second.rect);
    }

    public void AScrollGroupAsksForLittleAndKeepsItsContentsWhole()
    {
        GUILayoutEntry large = Entry(200, 300);
        var view = new GUIScrollGroup { horizontalScrollbar = Plain(0, 15), verticalScrollbar = Plain(15, 0) };
        view.entries.Add(large);

        view.CalcWidth();
        Check.Equal(32, view.width.min);
        LayOut(view, 100, 100);
        Check.True(view.horizontalBarShown && view.contentWidth == 200 && view.contentHeight == 300);
        Check.Equal(new Rect(0, 0, 100, 100), view.rect);
        Check.Equal(new Rect(0, 0, 200, 300), large.rect);
    }

    public IEnumerator TheLayoutEventPlacesWhatTheRepaintReadsBack()
    {
        yield return Draw(() =>
        {
            List<GUILayoutEntry> entries = GUILayoutUtility.current.rootGroup.entries;
            if (Event.current.type == EventType.Layout)
                entries.Add(new GUILayoutEntry(10, 9000, 25, 25, null));
            else
                Note(entries.Count + " of " + entries[0].rect.width + "x" + entries[0].rect.height);
        });
        yield return Frame();
        CheckNotes("1 of 480x25 1 of 480x25");
    }

    public IEnumerator AWindowWithoutAnImposedSizeFitsItsContents()
    {
        WindowFunction contents = id =>
        {
            List<GUILayoutEntry> entries = GUILayoutUtility.current.rootGroup.entries;
            if (Event.current.type == EventType.Layout)
                entries.Add(new GUILayoutEntry(80, 90, 10, 20, null));
            else
                Note(entries.Count);
        };
        Rect imposed = new Rect(5, 6, 50, 50), free = imposed;
        yield return Draw(() =>
        {
            imposed = GUI.DoWindow(1, imposed, contents, new GUIContent(), Plain(), forceRect: true);
            free = GUI.DoWindow(2, free, contents, new GUIContent(), Plain(), forceRect: false);
        });
        Check.Equal(new Rect(5, 6, 50, 50), imposed);
        Check.Equal(new Rect(5, 6, 80, 20), free);
        CheckNotes("1 1");
    }

    public IEnumerator ScriptsThatAreGoneLeaveNoLayoutBehind()
    {
        long before = 0;
        for (int wave = 0; wave < 12; wave++)
        {
            if (wave == 2)
                before = GC.GetTotalMemory(true);
            Transform foes = new GameObject("foes").transform;
            for (int i = 0; i < 100; i++)
            {
                int window = 100 * wave + i;
                Spawn<GUIScript>(foes).gui = () => GUI.Window(window, new Rect(), id => { }, "");
            }
            yield return Frame();
            DestroyImmediate(foes.gameObject);
        }
        Check.True(GC.GetTotalMemory(true) - before < 200000);
    }

    private static GUILayoutEntry Entry(float width, float height, int margin = 0) =>
        new GUILayoutEntry(width, width, height, height, Plain(margin: margin));

    private static void LayOut(GUILayoutGroup group, float width, float height)
    {
        group.CalcWidth();
        group.SetHorizontal(0, width);
        group.CalcHeight();
        group.SetVertical(0, height);
    }
}
