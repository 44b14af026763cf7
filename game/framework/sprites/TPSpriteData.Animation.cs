using System;
using VexilEngine;

/// Told when a sprite's animation ends or completes rounds; `count` is how many one step completed.
public delegate void TPSpriteAnimationHandler(int count);

/// Frame animation. The play operations answer false, and stop, when there is no such animation. Without a mode or a
/// speed they keep the last one.
public sealed partial class TPSpriteData
{
    /// A frame longer than this, in seconds, is a stall and does not count at all.
    const float StallTime = 1;
    const float LongestFrameTime = 0.5f;

    enum Direction { None, Forward, Backward }

    public TPSpriteAnimationHandler onAnimationEvent;

    TPSpritePlayMode playMode;
    /// None once the animation has ended.
    Direction playDirection;
    float playSpeed;
    /// Seconds per frame at the present speed.
    float frameDuration;
    /// Seconds spent on the present frame.
    float animationTime;

    public TPSpriteAnimationSet animationSet { get; private set; }
    public TPSpriteAnimation animation { get; private set; }
    public int frameIndex { get; private set; }

    static float FrameDelta => Time.deltaTime > StallTime ? 0 : Mathf.Min(Time.deltaTime, LongestFrameTime);
    bool Loops => (playMode & TPSpritePlayMode.Loop) != 0;
    TPSpritePlayMode Order => playMode & TPSpritePlayMode.PingPong;
    int LastFrame => animation.FrameCount - 1;

    public void SetAnimationSet(TPSpriteAnimationSet set)
    {
        animationSet = set;
        if (animation == null)
            UseDefaultAnimation();
    }

    public void UseDefaultAnimation()
    {
        if (animationSet != null)
            animation = animationSet.defaultAnimation;
    }

    public bool PlayDefault(TPSpritePlayMode? mode = null, float? speed = null)
    {
        return Start(animationSet?.defaultAnimation, mode, speed);
    }

    /// The sign of the speed is ignored; at 0 the first frame stays.
    public bool Play(string name, TPSpritePlayMode? mode = null, float? speed = null)
    {
        return Start(animationSet?.Find(name), mode, speed);
    }

    public void Stop()
    {
        playDirection = Direction.None;
        playMode = TPSpritePlayMode.Idle;
    }

    /// Playing goes on from there. An index beyond the frames is ignored.
    public void SetFrame(int index)
    {
        if (animation == null || index < 0 || index > LastFrame)
            return;
        frameIndex = index;
        if (manager != null)
            manager.SetCell(this, animation.frames[index]);
    }

    public void RestartAnimation()
    {
        if (animation == null)
            return;
        bool reversed = Order == TPSpritePlayMode.Reverse;
        playDirection = reversed ? Direction.Backward : Direction.Forward;
        frameDuration = TPTweenMath.IsZero(playSpeed) ? float.MaxValue : animation.frameTime / Math.Abs(playSpeed);
        SetFrame(reversed ? LastFrame : 0);
    }

    /// Moves on by a number of frames, in the direction of play.
    public void StepFrames(int count)
    {
        if (count <= 0 || playDirection == Direction.None || animation == null || animation.FrameCount == 0)
            return;
        int frame = playDirection == Direction.Forward ? frameIndex + count : frameIndex - count;
        int? rounds = null;
        if (frame > LastFrame || frame < 0)
        {
            if (!Loops)
                rounds = Finish(ref frame);
            else
                rounds = Order == TPSpritePlayMode.PingPong ? Bounce(ref frame) : Wrap(ref frame);
        }
        if (frame != frameIndex)
            SetFrame(frame);
        if (rounds.HasValue)
            onAnimationEvent?.Invoke(rounds.Value);
    }

    /// Once per frame, while the sprite is shown.
    internal void UpdateAnimation()
    {
        if (playMode == TPSpritePlayMode.Idle || animation?.frames == null)
            return;
        if (frameDuration > 0)
        {
            animationTime += FrameDelta;
            int frames = (int)(animationTime / frameDuration);
            animationTime %= frameDuration;
            StepFrames(frames);
        }
        else
        {
            animationTime = 0;
            StepFrames(1);
        }
    }

    bool Start(TPSpriteAnimation chosen, TPSpritePlayMode? mode, float? speed)
    {
        if (chosen == null)
        {
            Stop();
            return false;
        }
        animation = chosen;
        playMode = mode ?? (playMode == TPSpritePlayMode.Idle ? TPSpritePlayMode.Forward : playMode);
        playSpeed = speed ?? playSpeed;
        RestartAnimation();
        return true;
    }

    // Each of these brings a frame beyond the ends back, and answers the rounds to report, if any.

    int? Finish(ref int frame)
    {
        if (frame > LastFrame && Order == TPSpritePlayMode.PingPong)
        {
            frame = 2 * LastFrame - frame;
            playDirection = Direction.Backward;
            if (frame >= 0)
                return null;
        }
        frame = frame < 0 ? 0 : LastFrame;
        playDirection = Direction.None;
        return 1;
    }

    int? Wrap(ref int frame)
    {
        int length = animation.FrameCount;
        int rounds = Math.Abs(frame) / length;
        frame = (frame % length + length) % length;
        return rounds;
    }

    int? Bounce(ref int frame)
    {
        // Running past the first frame completes a round and goes on like a run from there.
        int rounds = frame < 0 ? 1 : 0;
        int distance = Math.Abs(frame);
        int legs = distance / Math.Max(LastFrame, 1);
        int rest = distance % Math.Max(LastFrame, 1);
        bool returning = legs % 2 == 1 && LastFrame > 0;

        frame = returning ? LastFrame - rest : rest;
        playDirection = returning ? Direction.Backward : Direction.Forward;
        rounds += legs / 2;
        return rounds > 0 ? rounds : (int?)null;
    }
}
