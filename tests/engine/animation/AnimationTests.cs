using System;
using System.Collections;
using VexilEngine;

public class AnimationTests : ScriptTest
{
    private static Animation Figure => GameObject.Find("Puppet").animation;

    public IEnumerator HandlersGetTheArgumentOfTheirTypeAndOneFailureStopsNoOther()
    {
        Puppet puppet = Figure.gameObject.AddComponent<Puppet>();
        ExpectLog("Failed to call AnimationEvent OnDouble of class Puppet.");
        ExpectLog("stage fright");
        Check.True(Figure.Play("Talk"));
        yield return Frames(8);
        CheckNotes("nothing 4 3 hello PingPong Walk null AnimationEvent waited");

        gameObject.SampleAnimation(puppet.clip, 2.25f);
        Check.Near(Vector3.right * 0.25f, transform.position);
    }

    public IEnumerator AStateIsOneObjectForAsLongAsItLives()
    {
        Animation figure = Figure;
        AnimationState walk = figure["Walk"];
        Check.True(ReferenceEquals(walk, figure.GetStateAtIndex(0)) && figure["Fly"] == null);
        Check.Throws<VexilException>(() => figure.GetStateAtIndex(2), "Animation State out of bounds!");

        foreach (AnimationState state in figure)
            state.speed = 2;
        figure.Play("Walk");
        yield return Frames(11);
        Check.Near(0.4f, figure.transform.position.x);

        GC.Collect();
        DestroyImmediate(figure);
        Check.True(walk == null);
        Check.Throws<NullReferenceException>(() => walk.speed = 1);
    }

    public void CurvesSortTheirKeysAndCheckIndices()
    {
        var curve = new AnimationCurve(new Keyframe(1, 1, 0, 0), new Keyframe(0, 0, 0, 0));
        Check.Equal(1f, curve[1].time);
        Check.Equal(WrapMode.ClampForever, curve.postWrapMode);
        curve.postWrapMode = WrapMode.PingPong;
        Check.Near(0.84375f, curve.Evaluate(1.25f));
        curve.preWrapMode = WrapMode.Loop;
        Check.Near(0.84375f, curve.Evaluate(-0.25f));
        Check.Near(0.84375f, AnimationCurve.EaseInOut(1, 0, 5, 1).Evaluate(4));

        Check.Equal(2, curve.AddKey(3, 5));
        curve.RemoveKey(0);
        Check.Equal(2f, curve.keys[1].inSlope);
        Check.Throws<IndexOutOfRangeException>(() => curve.SmoothTangents(2, 0));
        Check.Throws<IndexOutOfRangeException>(() => new AnimationCurve().MoveKey(0, new Keyframe()));
    }

    public void ACopyOfAScriptHasItsOwnCopyOfACurve()
    {
        Puppet source = Spawn<Puppet>();
        source.curve = AnimationCurve.Linear(0, 0, 2, 8);
        var copy = (Puppet)Instantiate(source);
        source.curve.RemoveKey(1);
        Check.Equal(0f, source.curve.Evaluate(0.5f));
        Check.Near(2, copy.curve.Evaluate(0.5f));
    }
}
