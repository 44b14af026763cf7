using VexilEngine;

/// The arithmetic behind programs: zero tests, quaternion upkeep, random directions and formulas of motion.
/// Angles are in degrees. The random operations draw from `TPObjectFactory.random`.
public static class TPTweenMath
{
    /// The number of distinct values that a random float can take.
    const int RandomSteps = 8388607;

    /// True for zero, the smallest subnormal numbers and NaN.
    public static bool IsZero(float x) => !(x < -float.Epsilon || x > float.Epsilon);

    public static bool IsZero(float x, float y) => IsZero(x) && IsZero(y);

    public static bool IsZero(Vector3 v) => IsZero(v.x, v.y) && IsZero(v.z);

    public static bool NearlyEqual(Vector3 a, Vector3 b) => IsZero(a - b);

    public static void SnapZero(ref Vector4 v) => v = new Vector4(Snap(v.x), Snap(v.y), Snap(v.z), Snap(v.w));

    public static void SnapZero(ref Vector3 v) => v = new Vector3(Snap(v.x), Snap(v.y), Snap(v.z));

    public static void SnapZero(ref Matrix4x4 matrix)
    {
        for (int i = 0; i < 16; i++)
            matrix[i] = Snap(matrix[i]);
    }

    /// NaN counts as negative.
    public static int Sign(float x)
    {
        if (x == 0)
            return 0;
        return x > 0 ? 1 : -1;
    }

    public static void Normalize2(ref Vector2 v)
    {
        float length = v.magnitude;
        if (length != 0)
            v = new Vector2(v.x / length, v.y / length);
    }

    public static Vector4 ToVector4(Quaternion q) => new Vector4(q.x, q.y, q.z, q.w);

    public static Quaternion ToQuaternion(Vector4 v) => new Quaternion(v.x, v.y, v.z, v.w);

    public static Quaternion Normalized(Quaternion q)
    {
        Vector4 v = ToVector4(q);
        v.Normalize();
        return ToQuaternion(v);
    }

    public static void Normalize(ref Quaternion q) => q = Normalized(q);

    public static void SetRotation(ref TPObjectVar state, Quaternion q) => state.rotation = Normalized(q);

    public static void Turn(ref TPObjectVar state, Quaternion q) => SetRotation(ref state, q * state.rotation);

    public static void SetLookRotation(ref TPObjectVar state, Quaternion q) => state.lookRotation = Normalized(q);

    public static void TurnLook(ref TPObjectVar state, Quaternion q) =>
        SetLookRotation(ref state, q * state.lookRotation);

    // Upper bounds are exclusive.
    public static int RandomInt(int max) => TPObjectFactory.random.Next(max);

    public static int RandomInt(int min, int max) => min + RandomInt(max - min);

    public static float RandomFloat(float max) => RandomFloat(0, max);

    public static float RandomFloat(float min, float max)
    {
        return (float)(RandomInt(RandomSteps) * ((double)max - min) / RandomSteps + min);
    }

    public static Vector2 RandomVector2(Vector2 min, Vector2 max)
    {
        return new Vector2(RandomFloat(min.x, max.x), RandomFloat(min.y, max.y));
    }

    public static Vector3 RandomVector3(Vector3 min, Vector3 max)
    {
        return new Vector3(RandomFloat(min.x, max.x), RandomFloat(min.y, max.y), RandomFloat(min.z, max.z));
    }

    public static Vector3 RandomVector3(Vector3 extent) => RandomVector3(Vector3.zero, extent);

    public static Vector3 RandomOnSegment(Vector3 a, Vector3 b) => Vector3.Lerp(a, b, RandomFloat(1));

    public static Vector3 RandomConeDirection(Vector3 direction, float maxAngle)
    {
        return RandomConeDirection(direction, 0, maxAngle);
    }

    /// The tilt is uniform in degrees, not over the area of the cone.
    public static Vector3 RandomConeDirection(Vector3 direction, float minAngle, float maxAngle)
    {
        Vector3 axis = RandomTiltAxis(direction);
        return Quaternion.AngleAxis(RandomFloat(minAngle, maxAngle), axis) * direction;
    }

    /// Tilts by exactly `angle`, to a random side.
    public static Vector3 TiltDirection(Vector3 direction, float angle)
    {
        return Quaternion.AngleAxis(angle, RandomTiltAxis(direction)) * direction;
    }

    public static Quaternion RandomConeRotation(Vector3 direction, float maxAngle)
    {
        return RandomConeRotation(direction, 0, maxAngle);
    }

    public static Quaternion RandomConeRotation(Vector3 direction, float minAngle, float maxAngle)
    {
        return Quaternion.LookRotation(RandomConeDirection(direction, minAngle, maxAngle));
    }

    public static Quaternion TiltRotation(Vector3 direction, float angle)
    {
        return Quaternion.LookRotation(TiltDirection(direction, angle));
    }

    public static Vector3 RandomPerpendicular(Vector3 direction, float minAngle, float maxAngle)
    {
        Quaternion roll = Quaternion.AngleAxis(RandomFloat(minAngle, maxAngle), Vector3.forward);
        return Quaternion.LookRotation(direction) * (roll * Vector3.up);
    }

    /// A cheap angle of (x, y) from 0 to below 360: exact every 45 degrees and linear in the slope between.
    public static float OctantAngle(float x, float y)
    {
        if (IsZero(x, y))
            return 0;
        float across = Mathf.Abs(x);
        float up = Mathf.Abs(y);
        float angle = across >= up ? 45 * up / across : 90 - 45 * across / up;
        if (x < 0)
            angle = 180 - angle;
        return y < 0 ? 360 - angle : angle;
    }

    public static float Distance(float speed, float acceleration, float time)
    {
        return speed * time + 0.5f * acceleration * time * time;
    }

    public static float AccelerationFor(float distance, float speed, float time)
    {
        return IsZero(time) ? 0 : 2 * (distance - speed * time) / (time * time);
    }

    /// The starting speed of a motion that slows down evenly to rest.
    public static float SpeedFor(float distance, float time) => IsZero(time) ? 0 : 2 * distance / time;

    public static float CubicDistance(float factor, float time) => 0.5f * factor * time * time * time;

    public static float CubicFactorFor(float distance, float time)
    {
        return IsZero(time) ? 0 : 2 * distance / (time * time * time);
    }

    static float Snap(float x) => IsZero(x) ? 0 : x;

    static Vector3 RandomTiltAxis(Vector3 direction)
    {
        return Quaternion.AngleAxis(RandomFloat(360), direction) * (Quaternion.LookRotation(direction) * Vector3.up);
    }
}
