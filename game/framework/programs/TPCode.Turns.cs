using System;
using System.Collections;
using VexilEngine;

/// The commands that turn the object. Angles are in degrees, durations in seconds.
///
/// "Rotate" and "roll" change the rotation; "turn" and "face" change the look rotation, which shows only in look mode.
public partial class TPCode
{
    delegate void PointTurn(Vector3 point, float maxAngle, ref Quaternion rotation);

    public Coroutine RotateBy(Vector3 axis, float angle, float duration)
    {
        Quaternion turn = TPTweenMath.Normalized(Quaternion.AngleAxis(angle, axis));
        return PlayRotation(duration, () => PartOf(turn, duration) * codeTarget.start.rotation);
    }

    public Coroutine RollBy(float angle, float duration) => RotateBy(Vector3.forward, angle, duration);

    public Coroutine RotateTo(Vector3 axis, float angle, float duration)
    {
        return RotateTo(Quaternion.AngleAxis(angle, axis), duration);
    }

    public Coroutine RollTo(float angle, float duration) => RotateTo(Vector3.forward, angle, duration);

    public Coroutine RotateTo(Quaternion rotation, float duration)
    {
        return PlayRotation(duration, () => Between(codeTarget.start.rotation, rotation, duration));
    }

    public Coroutine TurnBy(Vector3 axis, float angle, float duration)
    {
        Quaternion turn = TPTweenMath.Normalized(Quaternion.AngleAxis(angle, axis));
        return PlayLook(duration, () => TPTweenMath.Normalized(PartOf(turn, duration) * codeTarget.start.lookRotation));
    }

    public Coroutine FaceTo(Quaternion look, float duration)
    {
        return PlayLook(duration, () => Between(codeTarget.start.lookRotation, look, duration));
    }

    public Coroutine FaceDirection(Vector3 direction, float duration)
    {
        return FaceTo(Quaternion.LookRotation(direction), duration);
    }

    public Coroutine FacePoint(Vector3 point, float duration)
    {
        return FaceDirection(point - codeTarget.GetWorldPosition(), duration);
    }

    public Coroutine FaceRandom(Vector3 direction, float cone, float duration)
    {
        return FaceTo(TPTweenMath.RandomConeRotation(direction, cone), duration);
    }

    public Coroutine FaceRandom(Vector3 direction, float minAngle, float maxAngle, float duration)
    {
        return FaceTo(TPTweenMath.RandomConeRotation(direction, minAngle, maxAngle), duration);
    }

    /// Keeps turning toward a point, by at most `maxAngle` over the whole duration.
    public Coroutine TurnTowardPoint(Vector3 point, float maxAngle, float duration)
    {
        return PlayLook(duration, () => Steered(TurnToward, point, maxAngle, duration));
    }

    public Coroutine TurnTowardPointLevel(Vector3 point, float maxAngle, float duration)
    {
        return TurnTowardPointLevelYaw(point, maxAngle, 0, duration);
    }

    public Coroutine TurnTowardPointLevelYaw(Vector3 point, float maxAngle, float yaw, float duration)
    {
        PointTurn turn = LevelTurn(yaw);
        return PlayLook(duration, () => Steered(turn, point, maxAngle, duration));
    }

    public Coroutine TurnTowardObject(TPObjectSuper other, float maxAngle, float duration)
    {
        return host.StartCoroutine(TrackObject(TurnToward, other, maxAngle, duration));
    }

    public Coroutine TurnTowardObjectLevel(TPObjectSuper other, float maxAngle, float duration)
    {
        return TurnTowardObjectLevelYaw(other, maxAngle, 0, duration);
    }

    public Coroutine TurnTowardObjectLevelYaw(TPObjectSuper other, float maxAngle, float yaw, float duration)
    {
        return host.StartCoroutine(TrackObject(LevelTurn(yaw), other, maxAngle, duration));
    }

    Quaternion Between(Quaternion from, Quaternion to, float duration)
    {
        return stepDone ? to : Quaternion.Slerp(from, to, Progress(duration));
    }

    Quaternion PartOf(Quaternion turn, float duration) => Between(Quaternion.identity, turn, duration);

    PointTurn LevelTurn(float yaw)
    {
        return (Vector3 point, float maxAngle, ref Quaternion rotation) =>
            TurnTowardLevelYaw(point, maxAngle, yaw, ref rotation);
    }

    /// The look rotation after this step's share of `maxAngle` has been spent on turning toward the point.
    Quaternion Steered(PointTurn turn, Vector3 point, float maxAngle, float duration)
    {
        Quaternion look = codeTarget.current.lookRotation;
        turn(point, Mathf.Lerp(0, maxAngle, Share(duration)), ref look);
        return look;
    }

    Coroutine PlayRotation(float duration, Func<Quaternion> value)
    {
        return Play(duration, new Command
        {
            write = () => TPTweenMath.SetRotation(ref codeTarget.current, value()),
            apply = codeTarget.SetLocalRotation,
            settle = codeTarget.MarkRotationStart,
        });
    }

    Coroutine PlayLook(float duration, Func<Quaternion> value) => Play(duration, LookCommand(value));

    Command LookCommand(Func<Quaternion> value)
    {
        return new Command
        {
            write = () => codeTarget.current.lookRotation = value(),
            apply = codeTarget.ApplyLook,
            settle = codeTarget.MarkLookStart,
        };
    }

    /// While the object is missing the command holds its rotation, and its clock runs at half speed.
    IEnumerator TrackObject(PointTurn turn, TPObjectSuper other, float maxAngle, float duration)
    {
        Func<Quaternion> look = () => other != null
            ? Steered(turn, other.GetWorldPosition(), maxAngle, duration)
            : codeTarget.current.lookRotation;
        IEnumerator steps = Steps(duration, LookCommand(look));
        while (steps.MoveNext())
        {
            bool missing = other == null;
            yield return null;
            if (missing)
                yield return null;
        }
    }
}
