using VexilEngine;

/// The handle of one running program: whose coroutines it uses, what it animates, and its clock.
///
/// Each command (see the other parts of this class) runs as a coroutine of the host, and the program yields it to wait
/// for its end. The time left over when a command ends is carried into the next one, so a chain of short commands
/// loses nothing to frame boundaries.
public partial class TPCode : ITPAnimated
{
    /// A frame longer than this, in seconds, is a stall and does not count at all.
    const float StallTime = 2;
    const float LongestFrameTime = 1;

    static float frameTime;
    static int frameNumber = -1;

    /// Whatever the starter of the program wants to hand to it.
    public object parameter;

    readonly MonoBehaviour host;
    readonly TPCodeTarget codeTarget;
    /// Seconds into the running command; right after a command has ended, the excess carried into the next.
    float elapsed;
    /// Seconds by which the last tick advanced the clock.
    float stepTime;
    /// The last tick reached its duration.
    bool stepDone;
    bool enabled;

    /// A handle without a host stays disabled.
    public TPCode(MonoBehaviour host, TPCodeTarget codeTarget)
    {
        this.codeTarget = codeTarget;
        if (host != null)
        {
            this.host = host;
            enabled = true;
        }
    }

    /// Takes the target over: from now on it reports to its callbacks instead of touching a transform.
    public TPCode(TPCodeTarget codeTarget)
    {
        this.codeTarget = codeTarget;
        if (codeTarget != null)
        {
            host = codeTarget.GetHost();
            codeTarget.code = this;
            enabled = true;
        }
    }

    /// Shares the host and the target of another handle, with a clock of its own.
    public TPCode(TPCode other)
    {
        enabled = true;
        if (other != null)
        {
            host = other.host;
            codeTarget = other.codeTarget;
        }
    }

    public TPCodeTarget Target => codeTarget;

    public MonoBehaviour GetHost() => host;

    public bool GetEnabled() => enabled;

    /// Disabling ends every command of this handle at its next step.
    public void SetEnabled(bool value) => enabled = value;

    public void Restart()
    {
        enabled = true;
        ResetClock();
    }

    public void ResetClock()
    {
        stepDone = false;
        stepTime = 0;
        elapsed = 0;
    }

    /// Reads the frame time, once per frame for all programs together.
    public void UpdateFrameTime()
    {
        if (frameNumber != Time.frameCount)
        {
            frameNumber = Time.frameCount;
            frameTime = Time.deltaTime > StallTime ? 0 : Mathf.Min(Time.deltaTime, LongestFrameTime);
        }
        stepTime = stepDone ? stepTime + frameTime : frameTime;
    }

    public float DeltaTime()
    {
        UpdateFrameTime();
        return stepTime;
    }

    /// Advances the clock by one step and says whether `duration` seconds have been reached.
    public bool Tick(float duration)
    {
        UpdateFrameTime();
        if (stepDone)
            stepTime = elapsed;
        else
            elapsed += stepTime;

        stepDone = elapsed >= duration;
        if (stepDone)
            elapsed -= duration;
        return stepDone;
    }

    public virtual void SetLookMode(bool on) => codeTarget.SetLookMode(on);

    /// Turns `rotation` toward a world point by at most `maxAngle` degrees. Applies nothing.
    public void TurnToward(Vector3 point, float maxAngle, ref Quaternion rotation)
    {
        TurnAlong(point - codeTarget.GetWorldPosition(), maxAngle, Quaternion.identity, ref rotation);
    }

    /// The same in the horizontal plane.
    public void TurnTowardLevel(Vector3 point, float maxAngle, ref Quaternion rotation)
    {
        TurnTowardLevelYaw(point, maxAngle, 0, ref rotation);
    }

    /// The same in the horizontal plane, aiming `yaw` degrees past the point.
    public void TurnTowardLevelYaw(Vector3 point, float maxAngle, float yaw, ref Quaternion rotation)
    {
        Vector3 direction = point - codeTarget.GetWorldPosition();
        direction.y = 0;
        TurnAlong(direction, maxAngle, Quaternion.AngleAxis(yaw, Vector3.up), ref rotation);
    }

    static void TurnAlong(Vector3 direction, float maxAngle, Quaternion offset, ref Quaternion rotation)
    {
        if (!(maxAngle > 0) || TPTweenMath.IsZero(direction))
            return;
        Quaternion look = Quaternion.LookRotation(direction) * offset;
        float angle = Quaternion.Angle(look, rotation);
        float step = Mathf.Min(maxAngle, angle);
        if (!TPTweenMath.IsZero(step))
            rotation = Quaternion.Slerp(rotation, look, step / angle);
    }
}
