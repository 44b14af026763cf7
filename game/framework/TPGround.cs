using VexilEngine;

/// Geometry for a game that is played on the plane y = 0.
public static class TPGround
{
    /// Anything shorter points nowhere.
    const float ShortestDirection = 1e-4f;

    public static Vector3 AtHeight(this Vector3 v, float y) => new Vector3(v.x, y, v.z);

    public static Vector3 OnGround(this Vector3 v) => v.AtHeight(0);

    /// A point of the square that reaches `extent` from the origin in x and z.
    public static Vector3 RandomOffset(float extent)
    {
        return new Vector3(Random.Range(-extent, extent), 0, Random.Range(-extent, extent));
    }

    /// A direction without length leaves the rotation as it is.
    public static void Face(this Transform transform, Vector3 direction)
    {
        if (direction.magnitude > ShortestDirection)
            transform.forward = direction;
    }

    /// One frame of turning toward a point; `rate` is the share of the remaining angle covered per second.
    public static void TurnToward(this Transform transform, Vector3 point, float rate)
    {
        Vector3 direction = point - transform.position;
        if (direction.magnitude <= ShortestDirection)
            return;
        Quaternion look = Quaternion.LookRotation(direction);
        transform.rotation = Quaternion.Slerp(transform.rotation, look, Time.deltaTime * rate);
    }

    /// One frame of moving straight ahead.
    public static void Advance(this Transform transform, float speed) =>
        transform.Translate(0, 0, speed * Time.deltaTime);

    /// Puts a shadow or a ground mark below a point. One that the level left out is skipped.
    public static void PlaceUnder(this Transform mark, Vector3 point, float height = 0)
    {
        if (mark != null)
            mark.position = point.AtHeight(height);
    }
}
