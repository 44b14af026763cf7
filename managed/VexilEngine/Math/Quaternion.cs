using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A rotation. Angles are in degrees, and Euler angles apply in the order z, x, y.</summary>
    public struct Quaternion
    {
        public float x;
        public float y;
        public float z;
        public float w;

        public Quaternion(float x, float y, float z, float w)
        {
            this.x = x;
            this.y = y;
            this.z = z;
            this.w = w;
        }

        public static Quaternion identity => new Quaternion(0f, 0f, 0f, 1f);

        /// <summary>Each from 0 to 360.</summary>
        public Vector3 eulerAngles => INTERNAL_CALL_Internal_ToEulerRad(ref this) * Mathf.Rad2Deg;

        private Vector4 Components => new Vector4(x, y, z, w);

        public static Quaternion Euler(float x, float y, float z) => Euler(new Vector3(x, y, z));

        public static Quaternion Euler(Vector3 euler)
        {
            Vector3 radians = euler * Mathf.Deg2Rad;
            return INTERNAL_CALL_Internal_FromEulerRad(ref radians);
        }

        public static Quaternion AngleAxis(float angle, Vector3 axis) => INTERNAL_CALL_AngleAxis(angle, ref axis);

        /// <summary>The shortest turn from one direction to another.</summary>
        public static Quaternion FromToRotation(Vector3 from, Vector3 to) =>
            INTERNAL_CALL_FromToRotation(ref from, ref to);

        public static Quaternion LookRotation(Vector3 forward) => LookRotation(forward, Vector3.up);

        /// <summary>Points z along <paramref name="forward"/> and y towards <paramref name="up"/>.</summary>
        public static Quaternion LookRotation(Vector3 forward, Vector3 up) =>
            INTERNAL_CALL_LookRotation(ref forward, ref up);

        /// <summary>Turns at an even rate as t goes from 0 to 1; t is clamped.</summary>
        public static Quaternion Slerp(Quaternion from, Quaternion to, float t) =>
            INTERNAL_CALL_Slerp(ref from, ref to, t);

        public static Quaternion Inverse(Quaternion rotation) => INTERNAL_CALL_Inverse(ref rotation);

        public static float Dot(Quaternion a, Quaternion b) => Vector4.Dot(a.Components, b.Components);

        public static float Angle(Quaternion a, Quaternion b) =>
            Mathf.Acos(Mathf.Min(Mathf.Abs(Dot(a, b)), 1f)) * 2f * Mathf.Rad2Deg;

        /// <summary>The rotation that applies <paramref name="rhs"/> first.</summary>
        public static Quaternion operator *(Quaternion lhs, Quaternion rhs) =>
            new Quaternion(
                lhs.w * rhs.x + lhs.x * rhs.w + lhs.y * rhs.z - lhs.z * rhs.y,
                lhs.w * rhs.y + lhs.y * rhs.w + lhs.z * rhs.x - lhs.x * rhs.z,
                lhs.w * rhs.z + lhs.z * rhs.w + lhs.x * rhs.y - lhs.y * rhs.x,
                lhs.w * rhs.w - lhs.x * rhs.x - lhs.y * rhs.y - lhs.z * rhs.z);

        public static Vector3 operator *(Quaternion q, Vector3 p)
        {
            float x2 = q.x * 2f, y2 = q.y * 2f, z2 = q.z * 2f;
            float xx = q.x * x2, yy = q.y * y2, zz = q.z * z2;
            float xy = q.x * y2, xz = q.x * z2, yz = q.y * z2;
            float wx = q.w * x2, wy = q.w * y2, wz = q.w * z2;
            return new Vector3(
                (1f - (yy + zz)) * p.x + (xy - wz) * p.y + (xz + wy) * p.z,
                (xy + wz) * p.x + (1f - (xx + zz)) * p.y + (yz - wx) * p.z,
                (xz - wy) * p.x + (yz + wx) * p.y + (1f - (xx + yy)) * p.z);
        }

        public override bool Equals(object other) => other is Quaternion q && Components.Equals(q.Components);

        public override int GetHashCode() => Components.GetHashCode();

        public override string ToString() => Components.ToString();

        [MethodImpl(InternalCall)]
        private static extern Quaternion INTERNAL_CALL_AngleAxis(float angle, ref Vector3 axis);

        [MethodImpl(InternalCall)]
        private static extern Quaternion INTERNAL_CALL_FromToRotation(ref Vector3 from, ref Vector3 to);

        [MethodImpl(InternalCall)]
        private static extern Quaternion INTERNAL_CALL_LookRotation(ref Vector3 forward, ref Vector3 up);

        [MethodImpl(InternalCall)]
        private static extern Quaternion INTERNAL_CALL_Slerp(ref Quaternion from, ref Quaternion to, float t);

        [MethodImpl(InternalCall)]
        private static extern Quaternion INTERNAL_CALL_Inverse(ref Quaternion rotation);

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_Internal_ToEulerRad(ref Quaternion rotation);

        [MethodImpl(InternalCall)]
        private static extern Quaternion INTERNAL_CALL_Internal_FromEulerRad(ref Vector3 euler);
    }
}
