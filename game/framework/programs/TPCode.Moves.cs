using System;
using VexilEngine;

/// The commands that change the local position. Durations are in seconds.
///
/// The "by" moves add their share to the position at every step, so those that run at the same time add up.
public partial class TPCode
{
    /// With a duration of 0 this places the object at once, and later moves start from there.
    public Coroutine MoveTo(Vector3 position, float duration) => MoveToHop(position, Vector3.zero, duration);

    /// Makes the next move start where the host stands now. Needed whenever its transform may have been moved directly.
    public Coroutine StartHere() => MoveTo(host.transform.localPosition, 0);

    public Coroutine MoveToEaseIn(Vector3 position, float duration) => MoveToEased(position, Ease.In, duration);

    public Coroutine MoveToEaseOut(Vector3 position, float duration) => MoveToEased(position, Ease.Out, duration);

    public Coroutine MoveToHop(Vector3 position, Vector3 hop, float duration)
    {
        return Play(duration, Approach(position, hop, Ease.Linear, duration));
    }

    public Coroutine MoveToObject(TPObjectSuper other, float duration) => MoveToObject(other, Vector3.zero, duration);

    public Coroutine MoveToObject(TPObjectSuper other, Vector3 offset, float duration)
    {
        return Follow(() => other != null, () => other.GetWorldPosition() + offset, Vector3.zero, duration);
    }

    public Coroutine FollowDriver(TPObjectCell2 driver, float duration)
    {
        return FollowDriverOffsetHop(driver, Vector3.zero, Vector3.zero, duration);
    }

    public Coroutine FollowDriverOffset(TPObjectCell2 driver, Vector3 offset, float duration)
    {
        return FollowDriverOffsetHop(driver, offset, Vector3.zero, duration);
    }

    public Coroutine FollowDriverHop(TPObjectCell2 driver, Vector3 hop, float duration)
    {
        return FollowDriverOffsetHop(driver, Vector3.zero, hop, duration);
    }

    public Coroutine FollowDriverOffsetHop(TPObjectCell2 driver, Vector3 offset, Vector3 hop, float duration)
    {
        return Follow(() => driver != null, () => driver.GetPosition() + offset, hop, duration);
    }

    /// Moves to a position, and asks `test` at every step spent within range of `cell` whether to go on.
    public Coroutine MoveToUntil(Vector3 position, TPObjectCell2 cell, TPObjectCellTest test, float squaredRange,
                                 float duration)
    {
        return MoveToUntilHop(position, cell, test, squaredRange, Vector3.zero, duration);
    }

    public Coroutine MoveToUntilHop(Vector3 position, TPObjectCell2 cell, TPObjectCellTest test, float squaredRange,
                                    Vector3 hop, float duration)
    {
        Command command = Approach(position, hop, Ease.Linear, duration);
        command.afterTick = () => cell == null || GoesOn(cell.GetPositionState(), squaredRange, test, ref cell);
        return Play(duration, command);
    }

    public Coroutine FollowUntilHop(TPObjectCell2 cell, TPObjectCellTest test, float squaredRange, Vector3 hop,
                                    float duration)
    {
        Command command = Approach(codeTarget.current.position, hop, Ease.Linear, duration);
        command.afterTick = () =>
        {
            if (cell == null)
                return true;
            codeTarget.target.position = cell.GetPosition();
            return GoesOn(codeTarget.target.position, squaredRange, test, ref cell);
        };
        return Play(duration, command);
    }

    /// With a duration of 0 this moves nothing.
    public Coroutine MoveBy(Vector3 offset, float duration) => Shift(offset, Vector3.zero, Ease.Linear, duration);

    public Coroutine MoveByEaseIn(Vector3 offset, float duration) => Shift(offset, Vector3.zero, Ease.In, duration);

    public Coroutine MoveByEaseOut(Vector3 offset, float duration) => Shift(offset, Vector3.zero, Ease.Out, duration);

    public Coroutine MoveByHop(Vector3 offset, Vector3 hop, float duration) =>
        Shift(offset, hop, Ease.Linear, duration);

    /// A throw: a slowing rise, a steady drift and a quickening fall, all at once and each on a clock of its own.
    public Coroutine MoveInArc(Vector3 drift, float rise, float fall, float duration)
    {
        new TPCode(this).MoveByEaseOut(Vector3.up * rise, duration);
        new TPCode(this).MoveBy(drift, duration);
        return new TPCode(this).MoveByEaseIn(Vector3.down * fall, duration);
    }

    /// Moves along the look rotation, which may turn meanwhile.
    public Coroutine MoveForward(float distance, float duration) => Advance(distance, Ease.Linear, duration);

    public Coroutine MoveForwardEaseIn(float distance, float duration) => Advance(distance, Ease.In, duration);

    public Coroutine MoveForwardEaseOut(float distance, float duration) => Advance(distance, Ease.Out, duration);

    Command PositionCommand(Action write)
    {
        return new Command
        {
            write = write,
            apply = codeTarget.SetLocalPosition,
            settle = codeTarget.MarkPositionStart,
        };
    }

    /// A move from the start snapshot to the target snapshot, which may itself move on the way.
    Command Approach(Vector3 destination, Vector3 hop, Ease ease, float duration)
    {
        codeTarget.target.position = destination;
        Vector3 lift = Vector3.zero;
        return PositionCommand(() =>
        {
            lift += HopStep(hop, duration);
            Vector3 goal = codeTarget.target.position;
            codeTarget.current.position =
                stepDone ? goal : Vector3.Lerp(codeTarget.start.position, goal, Progress(duration, ease)) + lift;
        });
    }

    Coroutine MoveToEased(Vector3 position, Ease ease, float duration)
    {
        Command command = Approach(position, Vector3.zero, ease, duration);
        bool empty = TPTweenMath.IsZero(Vector3.Distance(position, codeTarget.start.position));
        return empty ? Wait(duration) : Play(duration, command);
    }

    Coroutine Follow(Func<bool> exists, Func<Vector3> destination, Vector3 hop, float duration)
    {
        Command command = Approach(codeTarget.target.position, hop, Ease.Linear, duration);
        command.runsWhile = exists;
        command.afterTick = () =>
        {
            codeTarget.target.position = destination();
            return true;
        };
        return Play(duration, command);
    }

    bool GoesOn(Vector3 point, float squaredRange, TPObjectCellTest test, ref TPObjectCell2 cell)
    {
        bool inRange = (point - codeTarget.current.position).squaredMagnitude <= squaredRange;
        return test == null || !inRange || test(this, ref cell);
    }

    Coroutine Shift(Vector3 offset, Vector3 hop, Ease ease, float duration)
    {
        if (ease != Ease.Linear && TPTweenMath.IsZero(offset.magnitude))
            return Wait(duration);
        return Play(duration, PositionCommand(() =>
        {
            Vector3 step = Vector3.Lerp(Vector3.zero, offset, Share(duration, ease)) + HopStep(hop, duration);
            codeTarget.StorePosition(codeTarget.start.position + step);
        }));
    }

    Coroutine Advance(float distance, Ease ease, float duration)
    {
        if (ease != Ease.Linear && TPTweenMath.IsZero(distance))
            return Wait(duration);
        return Play(duration,
                    PositionCommand(() => codeTarget.MoveForward(Mathf.Lerp(0, distance, Share(duration, ease)))));
    }
}
