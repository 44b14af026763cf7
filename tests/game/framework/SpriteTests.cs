using System;
using System.Collections;
using VexilEngine;
using static TPSpritePlayMode;
using static VexilEngine.TestScreen;

public class SpriteTests : FrameworkTest
{
    TestAtlas atlas;

    public IEnumerator ASpriteShowsItsCellInAllFourFlips()
    {
        yield return StartAtlas();
        TPSpriteData sprite = atlas.Create(TestAtlas.Whole);
        for (var flip = TPSpriteFlip.None; flip <= TPSpriteFlip.Both; flip++)
        {
            sprite.SetFlip(flip);
            yield return Steps();
            Note(GetSquareAt(0, 0));
        }
        CheckNotes("RGBW GRWB BWRG WBGR");
    }

    public IEnumerator TheAnchorPutsEdgesOnTheOriginAndTheCellGivesTheShape()
    {
        yield return StartAtlas();
        TPSpriteData sprite = atlas.Create(TestAtlas.White);
        sprite.position = X(50);
        yield return Steps();
        sprite.position = Vector3.zero;
        foreach (TPSpriteAnchor anchor in new[] { TPSpriteAnchor.Left | TPSpriteAnchor.Bottom,
                                                  TPSpriteAnchor.Right | TPSpriteAnchor.Top, TPSpriteAnchor.Left })
        {
            sprite.SetAnchor(anchor);
            yield return Steps();
            Note(GetSquareAt(0, 0));
        }
        CheckNotes("KKKW WKKK KWKW");

        atlas.SetCell(sprite, atlas.GetCell(TestAtlas.Narrow));
        sprite.blue = 0;
        yield return Steps();
        Check.Equal("YKYK", GetSquareAt(0.5f, 0));
    }

    public IEnumerator TheMeshGrowsByWordsAndLosesEmptiedLayers()
    {
        yield return StartAtlas();
        var sprites = new TPSpriteData[32];
        for (int i = 0; i < sprites.Length; i++)
            sprites[i] = atlas.Create(TestAtlas.Red);
        yield return Steps();
        Check.Equal("128: 192", DescribeMesh(atlas));

        TPSpriteData last = atlas.Create(TestAtlas.Magenta);
        last.position = X(1);
        yield return Steps();
        Check.Equal("256: 192 192 RM", $"{DescribeMesh(atlas)} {GetColorAt(0, 0)}{GetColorAt(1, 0)}");

        foreach (TPSpriteData sprite in sprites)
            sprite.Release();
        yield return Steps();
        Check.Equal("256: 192 KM", $"{DescribeMesh(atlas)} {GetColorAt(0, 0)}{GetColorAt(1, 0)}");

        last.Release();
        atlas.Compact();
        yield return Steps();
        Check.Equal("0: K", $"{DescribeMesh(atlas)} {GetColorAt(1, 0)}");
    }

    public IEnumerator AGrowOnlyMeshKeepsItsLayersUntilCompacted()
    {
        yield return StartAtlas();
        atlas.growOnly = true;
        atlas.Create(TestAtlas.Red).Release();
        atlas.Create(TestAtlas.Magenta);
        yield return Steps();
        Check.Equal("128: 192 192", DescribeMesh(atlas));
        atlas.Compact();
        yield return Steps();
        Check.Equal("128: 192 M", $"{DescribeMesh(atlas)} {GetColorAt(0, 0)}");
        Check.False(atlas.Create(99).allocated || atlas.CreateFromSet(1).allocated);
    }

    public IEnumerator ChildrenFollowInTheSameFrameAndOddParentsDoNotHang()
    {
        yield return StartAtlas();
        TPSpriteData grandchild = atlas.Create(0), child = atlas.Create(0), parent = atlas.Create(0);
        parent.SetPose(X(5), Quaternion.identity, Vector3.one * 2);
        child.SetParent(parent);
        grandchild.SetParent(child);
        parent.position = X(6);
        yield return Steps();
        Check.Near(X(1), grandchild.GetWorldPosition());
        Check.Near(Vector3.one / 2, child.scale);

        atlas.SetSpriteVisible(parent, false);
        child.position += X(1);
        yield return Steps();
        Check.Near(X(3), grandchild.GetWorldPosition());

        child.SetParent(grandchild);
        yield return Steps();
        child.Release();
        yield return Steps();
        Check.True(grandchild.parent == null);
    }

    public IEnumerator SteppingThroughFourFramesEndsWrapsOrBounces()
    {
        yield return StartAtlas();
        // Each step is noted as the frame that it reaches, after the count of its event if there is one.
        CheckSteps(Forward, new[] { 2, 5, 1 }, "2 (1) 3 3");
        CheckSteps(Reverse, new[] { 3, 1, 1 }, "0 (1) 0 0");
        CheckSteps(PingPong, new[] { 2, 2, 1, 4 }, "2 2 1 (1) 0");
        CheckSteps(PingPong, new[] { 7 }, "(1) 0");
        CheckSteps(Forward | Loop, new[] { 3, 6 }, "3 (2) 1");
        CheckSteps(Reverse | Loop, new[] { 2, 5 }, "1 (1) 0");
        CheckSteps(PingPong | Loop, new[] { 6, 4, 3, 1 }, "(1) 0 2 (1) 1 2");
    }

    public IEnumerator AnimationsRunOnGameTimeAndRestWhileHidden()
    {
        yield return StartAtlas();
        TPSpriteData lamp = atlas.CreateFromSet("Lamp");
        Check.True(!lamp.Play("Missing") && lamp.Play("Still") && lamp.PlayDefault(Forward | Loop, -1));
        yield return Steps(3);
        Check.Equal("G", GetColorAt(0, 0));

        atlas.SetSpriteVisible(lamp, false);
        yield return Steps(4);
        Check.Equal("K", GetColorAt(0, 0));
        atlas.SetSpriteVisible(lamp, true);
        yield return Steps(3);
        Check.Equal("B", GetColorAt(0, 0));

        lamp.onAnimationEvent = count => lamp.Release();
        yield return Steps(5);
        Check.Equal("K", GetColorAt(0, 0));
    }

    public IEnumerator ASpriteObjectWaitsForItsManagerAndObeysPrograms()
    {
        TPSprite sprite = Spawn<TPSprite>();
        sprite.cellIndex = TestAtlas.White;
        sprite.transform.position = X(1);
        yield return StartAtlas();
        Check.Equal("KW", GetColorAt(0, 0) + GetColorAt(1, 0));

        CodeOf(sprite).MoveBy(X(-1), 0.3f);
        CodeOf(sprite).ColorTo(new Color(0, 1, 1, 1), 0.3f);
        yield return Steps(4);
        Check.Equal("CK", GetColorAt(0, 0) + GetColorAt(1, 0));

        sprite.DestroyChildActors(typeof(Witness));
        yield return Steps();
        Check.Equal("K", GetColorAt(0, 0));
    }

    public IEnumerator ASpriteObjectFlipsPlaysHidesAndGivesItsQuadBack()
    {
        yield return StartAtlas();
        TPSprite sprite = Spawn<TPSprite>();
        sprite.cellIndex = TestAtlas.Whole;
        yield return Steps();
        Action[] changes =
        {
            sprite.FlipHorizontal, sprite.FlipVertical, sprite.FlipBoth,
            () => sprite.SetFlip(TPSpriteFlip.Vertical), () => sprite.ToggleFlip(TPSpriteFlip.Both),
            () => sprite.SetVisible(false), () => sprite.SetVisible(true),
            () => { atlas.AssignAnimationSet(sprite.spriteData, "Lamp"); sprite.Play("Still", Forward, 1); },
            sprite.DestroyKeepChildren,
        };
        foreach (Action change in changes)
        {
            change();
            yield return Steps();
            Note(GetSquareAt(0, 0));
        }
        CheckNotes("GRWB WBGR RGBW BWRG GRWB KKKK GRWB BBBB KKKK");
    }

    public IEnumerator ADriverKeepsItsSpriteInPlaceWhenItIsGivenAParent()
    {
        yield return StartAtlas();
        TPActor host = Spawn<TPActor>();
        host.SetLocalPosition(X(1));
        TPObjectCell2 leader = new TPObjectCell2(host), follower = new TPObjectCell2(host);
        leader.SetSpriteData(atlas.Create(TestAtlas.Red));
        follower.SetSpriteData(atlas.Create(TestAtlas.Blue));
        leader.SetParentTransform(host.transform);
        follower.SetParent(leader);
        Check.Near(X(-1), leader.GetPositionState());

        host.MoveBy(X(5));
        yield return Steps();
        Check.Near(X(5), follower.GetPosition());
        follower.SetParent(null);
        leader.SetParentTransform(null);
        host.MoveBy(X(5));
        yield return Steps();
        Check.Near(X(10), leader.GetPosition() + follower.GetPosition());
    }

    public IEnumerator ANewManagerReplacesTheOldAndIgnoresItsSprites()
    {
        yield return StartAtlas();
        TestAtlas old = atlas;
        TPSpriteData stale = old.Create(TestAtlas.Red);
        yield return StartAtlas();
        atlas.Create(TestAtlas.Green);
        atlas.Free(stale);
        yield return Steps();
        Check.True(old == null && TPSpriteGlobals.manager == atlas);
        Check.Equal("G", GetColorAt(0, 0));
    }

    public IEnumerator ATextIsLaidOutByItsGlyphsAndMovesAsOne()
    {
        yield return StartAtlas();
        var text = new TPSpriteCodeDriver(Spawn<TPActor>());
        text.SetText("a1 2+.");
        CheckGlyphs("0 0.75 1.75");

        text.centered = true;
        text.SetText("42");
        Check.False(atlas.glyphs[0].allocated, "the old text's sprite being kept");
        CheckGlyphs("-1 0");

        text.SetColor(new Color(1, 1, 0, 1));
        text.SetLocalScale(0.5f);
        text.NewCode().MoveTo(X(1), 0.2f);
        yield return Steps(4);
        CheckGlyphs("0.5 1");
        Check.Equal("KYK", GetColorAt(0.3f, 0) + GetColorAt(1.3f, 0) + GetColorAt(1.7f, 0));

        text.SetRoll(90);
        yield return Steps(2);
        Check.Equal("YK", GetColorAt(1, 0.4f) + GetColorAt(1.4f, 0));

        Transform carrier = Spawn<Transform>();
        text.SetParentTransform(carrier);
        text.centered = false;
        text.SetText("4");
        carrier.position = X(-2);
        yield return Steps(2);
        Check.Equal("YK", GetColorAt(-0.75f, 0) + GetColorAt(1.25f, 0));

        text.Release();
        yield return Steps();
        Check.Equal("K", GetColorAt(-0.75f, 0));
    }

    Coroutine StartAtlas()
    {
        atlas = Spawn<TestAtlas>();
        return Steps(3);
    }

    void CheckSteps(TPSpritePlayMode mode, int[] steps, string expected)
    {
        TPSpriteData lamp = atlas.CreateFromSet(2);
        lamp.onAnimationEvent = count => Note($"({count})");
        lamp.Play("Cycle", mode);
        foreach (int count in steps)
        {
            lamp.StepFrames(count);
            Note(lamp.frameIndex);
        }
        CheckNotes(expected);
    }

    /// The left edges of the glyphs that are in use.
    void CheckGlyphs(string expected)
    {
        foreach (TPSpriteData glyph in atlas.glyphs.FindAll(made => made.allocated))
            Note(TPTextCodec.FormatVector3(glyph.position).Split(',')[0]);
        CheckNotes(expected);
    }
}
