using System;

namespace VexilEngine
{
    /// <summary>Four numbers.</summary>
    public struct Vector4
    {
        public float x;
        public float y;
        public float z;
        public float w;

        public Vector4(float x, float y, float z, float w)
        {
            this.x = x;
            this.y = y;
            this.z = z;
            this.w = w;
        }

        public static Vector4 zero => new Vector4(0f, 0f, 0f, 0f);

        public static float Dot(Vector4 a, Vector4 b) => a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;

        public static float Magnitude(Vector4 v) => Mathf.Sqrt(Dot(v, v));

        /// <summary>Scales to unit length; a vector too short for that becomes zero.</summary>
        public void Normalize()
        {
            float length = Magnitude(this);
            this = length > Vector3.Epsilon ? this / length : zero;
        }

        public static Vector4 operator -(Vector4 a, Vector4 b) =>
            new Vector4(a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w);

        public static Vector4 operator /(Vector4 v, float d) => new Vector4(v.x / d, v.y / d, v.z / d, v.w / d);

        public override bool Equals(object other) =>
            other is Vector4 v && x.Equals(v.x) && y.Equals(v.y) && z.Equals(v.z) && w.Equals(v.w);

        public override int GetHashCode() => Hash.Of(x, y, z, w);

        public override string ToString() => FormattableString.Invariant($"({x:F1}, {y:F1}, {z:F1}, {w:F1})");
    }
}
