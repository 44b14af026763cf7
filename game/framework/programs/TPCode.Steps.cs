using System;
using System.Collections;
using VexilEngine;

/// The step machine that every command shares, and the curves it follows.
public partial class TPCode
{
    enum Ease
    {
        Linear,
        /// Starts at rest: (t / T)^3.
        In,
        /// Comes to rest: 1 - (1 - t / T)^3.
        Out,
    }

    /// What makes one command differ from another. Any of the members may be left out.
    sealed class Command
    {
        /// Tested before each tick; the command ends as soon as it fails.
        public Func<bool> runsWhile;
        /// Runs after each tick; answering false ends the command where it stands.
        public Func<bool> afterTick;
        /// Writes the value of this step, which is the end value once `stepDone` is set.
        public Action write;
        /// Shows the written value on the object.
        public Action apply;
        /// Makes the value reached the start of the next command.
        public Action settle;
    }

    /// Only lets time pass.
    public Coroutine Wait(float seconds) => Play(seconds, new Command());

    Coroutine Play(float duration, Command command) => host.StartCoroutine(Steps(duration, command));

    IEnumerator Steps(float duration, Command command)
    {
        while (enabled && (command.runsWhile == null || command.runsWhile()))
        {
            Tick(duration);
            if (command.afterTick != null && !command.afterTick())
                break;
            command.write?.Invoke();
            if (stepDone)
                break;
            command.apply?.Invoke();
            yield return null;
        }
        command.settle?.Invoke();
        command.apply?.Invoke();
    }

    static float Cube(float x) => x * x * x;

    static float Curve(Ease ease, float fraction)
    {
        switch (ease)
        {
            case Ease.In: return Cube(fraction);
            case Ease.Out: return 1 - Cube(1 - fraction);
            default: return fraction;
        }
    }

    /// How much of the way lies behind after this step, from 0 to 1.
    float Progress(float duration, Ease ease = Ease.Linear)
    {
        return stepDone || duration == 0 ? 1 : Curve(ease, elapsed / duration);
    }

    /// The share of the way that this step covers. The shares of one command add up to 1.
    float Share(float duration, Ease ease = Ease.Linear)
    {
        if (duration == 0)
            return ease == Ease.Linear ? 0 : 1;
        float before = (stepDone ? duration + elapsed : elapsed) - stepTime;
        return Progress(duration, ease) - Curve(ease, before / duration);
    }

    /// What this step adds to a hop that rises by `hop` until half time and then falls back.
    Vector3 HopStep(Vector3 hop, float duration)
    {
        float half = duration * 0.5f;
        if (stepDone || TPTweenMath.IsZero(half))
            return Vector3.zero;
        float share = Cube((elapsed - half) / half) - Cube((elapsed - stepTime - half) / half);
        return Vector3.Lerp(Vector3.zero, elapsed < half ? hop : -hop, share);
    }
}
