using System;
using VexilEngine;

/// The commands that scale or colour the object, and those that tween a value kept in an array for the program itself.
public partial class TPCode
{
    public Coroutine ScaleTo(Vector3 scale, float duration) => Scale(scale, Ease.Linear, duration);

    public Coroutine ScaleToEaseIn(Vector3 scale, float duration)
    {
        codeTarget.target.scale = scale;
        bool empty = TPTweenMath.IsZero(Vector3.Distance(scale, codeTarget.start.scale));
        return empty ? Wait(duration) : Scale(scale, Ease.In, duration);
    }

    public Coroutine ColorTo(Color color, float duration)
    {
        codeTarget.MarkColorStart();
        return Play(duration, new Command
        {
            write = () => codeTarget.SetCurrentColor(Between(codeTarget.start.color, color, duration)),
            apply = codeTarget.SetColor,
            settle = codeTarget.MarkColorStart,
        });
    }

    public Coroutine TintTo(Color color, float duration) => ColorTo(color, duration);

    public Coroutine FadeTo(float alpha, float duration)
    {
        Action markAlpha = () => codeTarget.start.color.a = codeTarget.current.color.a;
        markAlpha();
        return Play(duration, new Command
        {
            write = () => codeTarget.current.color.a = Between(codeTarget.start.color.a, alpha, duration),
            apply = codeTarget.SetColor,
            settle = markAlpha,
        });
    }

    public Coroutine FadeTo(byte alpha, float duration) => FadeTo(alpha / 255f, duration);

    public Coroutine TweenColorCell(Color[] cell, Color from, Color to, float duration)
    {
        return Tween(duration, () => cell[0] = Between(from, to, duration));
    }

    public Coroutine TweenFloatCell(float[] cell, float from, float to, float duration)
    {
        return Tween(duration, () => cell[0] = Between(from, to, duration));
    }

    public Coroutine TweenVectorCell(Vector3[] cell, Vector3 from, Vector3 to, float duration)
    {
        return Tween(duration, () => cell[0] = Between(from, to, Ease.Linear, duration));
    }

    public Coroutine TweenVectorHop(Vector3[] cells, int index, Vector3 to, Vector3 hop, float duration)
    {
        Vector3 from = cells[index];
        Vector3 lift = Vector3.zero;
        return Tween(duration, () =>
        {
            lift += HopStep(hop, duration);
            cells[index] = stepDone ? to : Between(from, to, Ease.Linear, duration) + lift;
        });
    }

    public Coroutine TweenRotationCell(Quaternion[] cell, Vector3 axis, float angle, float duration)
    {
        Quaternion turn = TPTweenMath.Normalized(Quaternion.AngleAxis(angle, axis));
        Quaternion from = cell[0];
        return Tween(duration, () => cell[0] = PartOf(turn, duration) * from);
    }

    float Between(float from, float to, float duration) => stepDone ? to : Mathf.Lerp(from, to, Progress(duration));

    Color Between(Color from, Color to, float duration) => stepDone ? to : Color.Lerp(from, to, Progress(duration));

    Vector3 Between(Vector3 from, Vector3 to, Ease ease, float duration)
    {
        return stepDone ? to : Vector3.Lerp(from, to, Progress(duration, ease));
    }

    Coroutine Tween(float duration, Action write) => Play(duration, new Command { write = write });

    Coroutine Scale(Vector3 scale, Ease ease, float duration)
    {
        return Play(duration, new Command
        {
            write = () => codeTarget.current.scale = Between(codeTarget.start.scale, scale, ease, duration),
            apply = codeTarget.SetLocalScale,
            settle = codeTarget.MarkScaleStart,
        });
    }
}
