using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A point or direction in space: x to the right, y up, z forward.</summary>
    public struct Vector3
    {
        /// <summary>A vector no longer than this has no direction.</summary>
        internal const float Epsilon = 1e-5f;

        private const string InvalidIndex = "Invalid Vector3 index!";

        public float x;
        public float y;
        public float z;

        [MethodImpl(AggressiveInlining)]
        public Vector3(float x, float y, float z)
        {
            this.x = x;
            this.y = y;
            this.z = z;
        }

        public static Vector3 zero => new Vector3(0f, 0f, 0f);

        public static Vector3 one => new Vector3(1f, 1f, 1f);

        public static Vector3 forward => new Vector3(0f, 0f, 1f);

        public static Vector3 up => new Vector3(0f, 1f, 0f);

        public static Vector3 down => new Vector3(0f, -1f, 0f);

        public static Vector3 left => new Vector3(-1f, 0f, 0f);

        public static Vector3 right => new Vector3(1f, 0f, 0f);

        public float magnitude => Mathf.Sqrt(x * x + y * y + z * z);

        public float squaredMagnitude => x * x + y * y + z * z;

        public Vector3 normalized => Normalize(this);

        public float this[int index]
        {
            get
            {
                switch (index)
                {
                    case 0: return x;
                    case 1: return y;
                    case 2: return z;
                    default: throw new IndexOutOfRangeException(InvalidIndex);
                }
            }
            set
            {
                switch (index)
                {
                    case 0: x = value; break;
                    case 1: y = value; break;
                    case 2: z = value; break;
                    default: throw new IndexOutOfRangeException(InvalidIndex);
                }
            }
        }

        public static float Magnitude(Vector3 v) => v.magnitude;

        public static float SquaredMagnitude(Vector3 v) => v.squaredMagnitude;

        public static float Distance(Vector3 a, Vector3 b) => (a - b).magnitude;

        public static float Dot(Vector3 a, Vector3 b) => a.x * b.x + a.y * b.y + a.z * b.z;

        public static Vector3 Cross(Vector3 a, Vector3 b) =>
            new Vector3(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);

        /// <summary>The unit vector in the same direction; zero for a vector too short to have one.</summary>
        public static Vector3 Normalize(Vector3 v)
        {
            float length = v.magnitude;
            return length > Epsilon ? v / length : zero;
        }

        public void Normalize() => this = Normalize(this);

        /// <summary>In degrees, from 0 to 180.</summary>
        public static float Angle(Vector3 from, Vector3 to) =>
            Mathf.Acos(Mathf.Clamp(Dot(from.normalized, to.normalized), -1f, 1f)) * Mathf.Rad2Deg;

        /// <summary>From a to b as t goes from 0 to 1; t is clamped.</summary>
        public static Vector3 Lerp(Vector3 a, Vector3 b, float t)
        {
            t = Mathf.Clamp01(t);
            return new Vector3(a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t, a.z + (b.z - a.z) * t);
        }

        /// <summary>Turns at an even rate and changes the length linearly; t is clamped.</summary>
        public static Vector3 Slerp(Vector3 from, Vector3 to, float t) => INTERNAL_CALL_Slerp(ref from, ref to, t);

        [MethodImpl(AggressiveInlining)]
        public static Vector3 operator +(Vector3 a, Vector3 b) => new Vector3(a.x + b.x, a.y + b.y, a.z + b.z);

        [MethodImpl(AggressiveInlining)]
        public static Vector3 operator -(Vector3 a, Vector3 b) => new Vector3(a.x - b.x, a.y - b.y, a.z - b.z);

        [MethodImpl(AggressiveInlining)]
        public static Vector3 operator -(Vector3 v) => new Vector3(-v.x, -v.y, -v.z);

        [MethodImpl(AggressiveInlining)]
        public static Vector3 operator *(Vector3 v, float d) => new Vector3(v.x * d, v.y * d, v.z * d);

        [MethodImpl(AggressiveInlining)]
        public static Vector3 operator *(float d, Vector3 v) => v * d;

        [MethodImpl(AggressiveInlining)]
        public static Vector3 operator /(Vector3 v, float d) => new Vector3(v.x / d, v.y / d, v.z / d);

        public override bool Equals(object other) =>
            other is Vector3 v && x.Equals(v.x) && y.Equals(v.y) && z.Equals(v.z);

        public override int GetHashCode() => Hash.Of(x, y, z);

        public override string ToString() => FormattableString.Invariant($"({x:F1}, {y:F1}, {z:F1})");

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_Slerp(ref Vector3 from, ref Vector3 to, float t);
    }
}
