using System;
using System.Collections;
using VexilEngine;

public class ProgramTests : FrameworkTest
{
    TPActor actor;

    Vector3 Position => actor.transform.localPosition;

    void Awake() => actor = Spawn<TPActor>();

    public IEnumerator ChainedCommandsLoseNoTimeToFrameBoundaries()
    {
        yield return UseFrameTime(0.4f);
        actor.StartCode(TwoLegs);
        foreach (float x in new[] { 4, 8, 12, 16, 20, 20 })
        {
            Check.Near(X(x), Position, 1e-3f);
            yield return Steps();
        }
        CheckNotes("arrived");
    }

    public IEnumerator ALongFrameCountsAsOneSecondAndAStallAsNothing()
    {
        float[,] cases = { { 0.016f, 0.016f }, { 1.5f, 1 }, { 2.5f, 0 } };
        for (int i = 0; i < cases.GetLength(0); i++)
        {
            yield return UseFrameTime(cases[i, 0]);
            Check.Near(cases[i, 1], CodeOf(actor).DeltaTime());
        }
    }

    public IEnumerator MovesFollowTheirCurvesHoweverTheFramesFall()
    {
        Func<float, float> linear = t => t, easeIn = t => t * t * t, easeOut = t => 1 - easeIn(1 - t);
        Vector3 way = Vector3.forward * 10;
        yield return Follows(linear, code => code.MoveTo(way, 1));
        yield return Follows(easeIn, code => code.MoveToEaseIn(way, 1));
        yield return Follows(easeOut, code => code.MoveToEaseOut(way, 1));
        yield return Follows(linear, code => code.MoveBy(way, 1));
        yield return Follows(easeIn, code => code.MoveByEaseIn(way, 1));
        yield return Follows(easeOut, code => code.MoveByEaseOut(way, 1));
        yield return Follows(linear, code => code.MoveForward(10, 1));
        yield return Follows(easeIn, code => code.MoveForwardEaseIn(10, 1));
        yield return Follows(easeOut, code => code.MoveForwardEaseOut(10, 1));

        // The actor that is followed stands still here, and no hop has a height.
        TPActor goal = Spawn<TPActor>();
        goal.SetLocalPosition(way);
        var driver = new TPObjectCell2(goal);
        driver.SetLocalPosition(way);
        yield return Follows(linear, code => code.MoveByHop(way, Vector3.zero, 1));
        yield return Follows(linear, code => code.MoveToObject(goal, 1));
        yield return Follows(linear, code => code.FollowDriver(driver, 1));
        yield return Follows(linear, code => code.FollowDriverHop(driver, Vector3.zero, 1));
        yield return Follows(linear, code => code.FollowUntilHop(driver, null, 0, Vector3.zero, 1));
        driver.SetLocalPosition(way / 2);
        yield return Follows(linear, code => code.FollowDriverOffset(driver, way / 2, 1));
    }

    public IEnumerator WithoutADurationOnlyTheLinearShiftStaysPut()
    {
        yield return UseFrameTime(0.1f);
        Check.True(CodeOf(actor).MoveTo(X(1), 0) == null, "ending within the call");
        CodeOf(actor).MoveBy(X(10), 0);
        CodeOf(actor).MoveByEaseIn(X(100), 0);
        CodeOf(actor).MoveByEaseOut(X(1000), 0);
        Check.Near(X(1101), Position);
    }

    public IEnumerator ShiftsThatRunTogetherAddUpToAThrow()
    {
        yield return UseFrameTime(0.25f);
        CodeOf(actor).MoveInArc(X(8), 50, 45, 1);
        yield return Steps();
        Check.Near(new Vector3(4, 38.125f, 0), Position, 1e-3f);
        yield return Steps(3);
        Check.Near(new Vector3(8, 5, 0), Position, 1e-3f);
    }

    public IEnumerator AHopPeaksAtHalfTimeAndLandsOnItsGoal()
    {
        yield return UseFrameTime(0.01f);
        CodeOf(actor).MoveToHop(X(10), Vector3.up * 2, 1);
        yield return Steps(49);
        Check.Near(new Vector3(5, 2, 0), Position, 0.01f);
        yield return Steps(51);
        Check.Near(X(10), Position);
    }

    public IEnumerator AMoveThatIsCutShortLeavesTheNextToStartThere()
    {
        yield return UseFrameTime(0.25f);
        TPCode code = CodeOf(actor);
        code.MoveTo(X(8), 1);
        actor.ShiftBy(X(100));
        yield return Steps();
        Check.Near(X(104), Position, 1e-3f, "a shifted move keeps its path");

        code.SetEnabled(false);
        yield return Steps(2);
        CodeOf(actor).MoveTo(X(0), 1);
        Check.Near(X(78), Position, 1e-3f);

        actor.StopAllPrograms();
        yield return Steps();
        Check.Near(X(78), Position, 1e-3f);
    }

    public IEnumerator AChaseFollowsItsQuarryAndEndsWithIt()
    {
        yield return UseFrameTime(0.25f);
        TPActor quarry = Spawn<TPActor>();
        CodeOf(actor).MoveToObject(quarry, X(2), 1);
        quarry.SetLocalPosition(X(18));
        yield return Steps();
        Check.Near(X(10), Position, 1e-3f);

        DestroyImmediate(quarry.gameObject);
        yield return Steps(3);
        Check.Near(X(10), Position, 1e-3f);
    }

    public IEnumerator ARangeTestIsAskedOnlyNearItsCellAndCanStopTheMove()
    {
        yield return UseFrameTime(0.1f);
        var obstacle = new TPObjectCell2(actor);
        obstacle.SetLocalPosition(X(5));
        int questions = 0;
        CodeOf(actor).MoveToUntil(X(10), obstacle, (TPCode code, ref TPObjectCell2 cell) => ++questions < 2, 1.5f, 1);
        yield return Steps(12);
        Check.Equal(2, questions);
        Check.Near(X(5), Position, 1e-3f);
    }

    public IEnumerator RotationsAddUpAndLookingShowsOnlyInLookMode()
    {
        yield return UseFrameTime(0.4f);
        TPCode code = CodeOf(actor);
        yield return code.RotateBy(Vector3.up, 60, 1);
        yield return code.RotateBy(Vector3.up, 60, 1);
        yield return code.FaceDirection(Heading(-30), 1);
        Check.Near(Heading(120), actor.Forward());

        actor.SetLookMode(true);
        yield return code.TurnBy(Vector3.up, 10, 1);
        Check.Near(Heading(-20), actor.Forward());

        actor.SetLookMode(false);
        actor.RotateBy(Vector3.up, 5);
        Check.Near(Heading(-15), actor.Forward());
    }

    public IEnumerator TurningTowardAPointSpendsItsAngleAndNoMore()
    {
        Quaternion look = Quaternion.identity;
        CodeOf(actor).TurnToward(X(5), 10, ref look);
        Check.Near(Heading(10), look * Vector3.forward);
        CodeOf(actor).TurnToward(Vector3.zero, 10, ref look);
        CodeOf(actor).TurnTowardLevelYaw(new Vector3(5, 9, 0), 120, 15, ref look);
        Check.Near(Heading(105), look * Vector3.forward);

        yield return UseFrameTime(0.3f);
        actor.SetLookMode(true);
        TPActor quarry = Spawn<TPActor>();
        quarry.SetLocalPosition(X(-5));
        yield return CodeOf(actor).TurnTowardObject(quarry, 40, 1);
        Check.Near(Heading(-40), actor.Forward(), 1e-3f);
    }

    public IEnumerator EachTurnEndsWhereItShould()
    {
        yield return UseFrameTime(0.3f);
        TPActor quarry = Spawn<TPActor>();
        Vector3 aloft = new Vector3(5, 9, 0);
        quarry.SetLocalPosition(aloft);
        actor.SetLookMode(true);
        yield return Faces(90, code => code.FacePoint(X(5), 1));
        yield return Faces(70, code => code.FaceRandom(Heading(70), 0, 1));
        yield return Faces(-70, code => code.FaceRandom(Heading(-70), 0, 0, 1));
        yield return Faces(40, code => code.TurnTowardPoint(X(5), 40, 1));
        yield return Faces(90, code => code.TurnTowardPointLevel(aloft, 120, 1));
        yield return Faces(100, code => code.TurnTowardPointLevelYaw(aloft, 120, 10, 1));
        yield return Faces(50, code => code.TurnTowardObjectLevel(quarry, 50, 1));
        yield return Faces(80, code => code.TurnTowardObjectLevelYaw(quarry, 120, -10, 1));

        actor.SetLookRotation(Quaternion.identity);
        actor.SetLookMode(false);
        yield return CodeOf(actor).RollBy(90, 1);
        Check.Near(Vector3.up, actor.Right(), 1e-3f);
        yield return CodeOf(actor).RollTo(-90, 1);
        Check.Near(Vector3.right, actor.Up(), 1e-3f);
    }

    public void ImmediateOperationsShowAtOnceAndBuildOnEachOther()
    {
        actor.SetRoll(30);
        actor.RollBy(60);
        Check.Near(Vector3.up, actor.TransformDirection(Vector3.right));

        actor.SetLookMode(true);
        actor.LookAt(X(-5));
        actor.TurnLookBy(Vector3.up, 180);
        actor.MoveForward(3);
        Check.Near(X(3), Position);
        actor.RelocateTo(X(4));
        Check.Equal(16f, actor.SqrDistanceTo(Spawn<TPActor>()));
        actor.LookAlongRandom(Vector3.up, 20, 20);
        Check.Near(20, Vector3.Angle(Vector3.up, actor.Forward()), 0.01f);

        actor.transform.localPosition = X(7);
        actor.transform.localScale = Vector3.one * 2;
        Check.Near(X(4) + Vector3.one, actor.GetPositionState() + actor.GetScaleState());
        Check.Near(X(7) + Vector3.one * 2, actor.GetLocalPosition() + actor.GetLocalScale());
        Check.Near(X(7) + Vector3.one * 2, actor.GetPositionState() + actor.GetScaleState());
    }

    public void ColourGoesToTheMaterialOrTheScreenPictureAsTheKindSays()
    {
        TPActor square = TPObjectFactory.LoadGameObject("Square").AddComponent<TPActor>();
        GUITexture picture = square.gameObject.AddComponent<GUITexture>();
        Color green = square.renderer.material.color;
        square.Target.CaptureRendererColor();
        square.SetAlpha((byte)51);
        Check.Equal(new Color(0, 1, 0, 0.2f), square.renderer.material.color);

        square.SetColorKind(TPColorKind.ColorKindGuiTexture);
        square.SetRGB(new Color(1, 0, 0, 1));
        Check.Equal(new Color(1, 0, 0, 0.2f), picture.color);
        picture.color = green;
        Check.Equal(green, square.GetColor());
        Check.Equal(new Color(0, 1, 0, 0.2f), square.renderer.material.color);

        square.SetColor(0, 0, 1);
        Material paint = TPObjectFactory.LoadGameObject("Square").renderer.material;
        square.SetMaterial(paint);
        Check.True(square.renderer.material.color.Equals(green) && square.GetColorState().b == 1);
        square.SetMaterial(paint, true);
        Check.Equal(green, square.GetColorState());
    }

    public IEnumerator WithARigidBodyItIsTheBodyThatIsMoved()
    {
        yield return UseFrameTime(0.1f);
        actor.SetRigidbody(actor.gameObject.AddComponent<Rigidbody>());
        actor.SetLocalPosition(X(5));
        actor.RotateBy(Vector3.up, 90);
        yield return Steps();
        Check.Near(5, actor.GetRigidbody().transform.position.x);
        Check.Near(Heading(90), actor.Forward(), 1e-3f);
    }

    public IEnumerator CellsAreTweenedAndARestartedHandleWorksAgain()
    {
        yield return UseFrameTime(0.25f);
        var colour = new Color[1];
        Vector3[] point = new Vector3[1], hopper = { Vector3.zero, X(2) };
        Quaternion[] turn = { Quaternion.AngleAxis(10, Vector3.up) };
        TPCode code = CodeOf(actor);
        code.Tick(0.1f);
        code.SetEnabled(false);
        code.Restart();
        code.ScaleToEaseIn(Vector3.one * 9, 1);
        CodeOf(actor).TweenColorCell(colour, new Color(0, 0, 0, 0), new Color(1, 1, 1, 1), 1);
        CodeOf(actor).TweenVectorCell(point, X(2), X(4), 1);
        CodeOf(actor).TweenVectorHop(hopper, 1, X(4), Vector3.up, 1);
        CodeOf(actor).TweenRotationCell(turn, Vector3.up, 60, 1);
        yield return Steps();
        Check.Near(Vector3.one * 2, actor.GetTransformScale(), 1e-3f);
        Check.Near(0.5f, colour[0].a, 1e-3f);
        Check.Near(X(3), point[0], 1e-3f);
        Check.True(Mathf.Abs(hopper[1].x - 3) < 1e-3f && hopper[1].y > 0.7f, "half way, and up");
        Check.Near(Heading(40), turn[0] * Vector3.forward, 1e-3f);
        yield return Steps(3);
        Check.Near(X(4), hopper[1]);
    }

    public IEnumerator ColoursAndScalesReachTheScreenAndCellsTheProgram()
    {
        yield return UseFrameTime(0.25f);
        TPActor square = TPObjectFactory.LoadGameObject("Square").AddComponent<TPActor>();
        square.CaptureState();
        var cell = new float[1];
        CodeOf(square).ColorTo(new Color(1, 0, 0, 1), 1);
        CodeOf(square).ScaleTo(Vector3.one * 5, 1);
        CodeOf(square).TweenFloatCell(cell, 10, 20, 1);
        yield return Steps();
        Check.Equal("YK", TestScreen.GetColorAt(1.4f, 0) + TestScreen.GetColorAt(1.6f, 0));
        Check.Near(15, cell[0], 1e-3f);

        yield return Steps(3);
        yield return CodeOf(square).FadeTo((byte)51, 1);
        Check.Equal(new Color(1, 0, 0, 0.2f), square.renderer.material.color);
    }

    public IEnumerator ADriverAnimatesItsRecordAndNotItsHost()
    {
        yield return UseFrameTime(0.4f);
        var driver = new TPObjectCell2(actor);
        var record = new TPSpriteData(null) { position = X(-10) };
        driver.SetSpriteData(record);
        TPCode code = driver.RunNew(TwoLegs);
        Check.Near(X(-2), record.position, 1e-3f);
        Check.True(driver.IsRunning(code) && driver.DefaultCode == null);

        driver.Stop(code);
        yield return Steps(3);
        Check.Near(X(-2), record.position, 1e-3f);
        driver.DefaultCode.MoveTo(X(3), 0);
        Check.Near(X(3), record.position);
        Check.Near(Vector3.zero, Position);

        driver.SetColor(new Color(1, 0, 0, 1));
        driver.Roll(90);
        Check.Near(Vector3.up * record.red, record.rotation * Vector3.right);
        driver.NewCode().SetEnabled(false);
        driver.Prune();
        Check.True(driver.DefaultCode != null, "a handle for single commands once the last program is pruned");
        code = driver.RunNew(TwoLegs);
        driver.Reset();
        Check.True(!driver.IsRunning(code) && driver.GetPositionState().x == 0);
    }

    static IEnumerator TwoLegs(TPCode code)
    {
        yield return code.MoveTo(X(10), 1);
        yield return code.MoveBy(X(10), 1);
        Note("arrived");
    }

    /// From straight ahead, the turn ends at a heading.
    Coroutine Faces(float heading, Func<TPCode, Coroutine> turn) => StartCoroutine(AwaitTurn(heading, turn));

    IEnumerator AwaitTurn(float heading, Func<TPCode, Coroutine> turn)
    {
        actor.SetLookRotation(Quaternion.identity);
        yield return turn(CodeOf(actor));
        Check.Near(Heading(heading), actor.Forward(), 2e-3f, "the turn to " + heading);
    }

    /// The move takes a second to go ten units ahead, in frames of changing length.
    Coroutine Follows(Func<float, float> curve, Action<TPCode> move) => StartCoroutine(Compare(curve, move));

    IEnumerator Compare(Func<float, float> curve, Action<TPCode> move)
    {
        var random = new System.Random(3);
        yield return UseFrameTime(0.07f);
        actor.SetLocalPosition(Vector3.zero);
        move(CodeOf(actor));
        for (float time = Time.deltaTime; time < 1.5f; time += Time.deltaTime)
        {
            Check.Near(10 * curve(Mathf.Min(time, 1)), Position.z, 1e-3f, "at " + time);
            Time.timeScale = random.Next(1, 30) / 10f;
            yield return Steps();
        }
    }
}
