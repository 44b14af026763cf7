using System;

namespace VexilEngine
{
    /// <summary>A point or direction in the plane.</summary>
    public struct Vector2
    {
        private const float SquaredEqualityDistance = 9.99999944e-11f;

        public float x;
        public float y;

        public Vector2(float x, float y)
        {
            this.x = x;
            this.y = y;
        }

        public static Vector2 zero => new Vector2(0f, 0f);

        public float magnitude => Mathf.Sqrt(x * x + y * y);

        public float squaredMagnitude => x * x + y * y;

        public float this[int index]
        {
            get => Checked(index) == 0 ? x : y;
            set
            {
                if (Checked(index) == 0)
                    x = value;
                else
                    y = value;
            }
        }

        public static float SquaredMagnitude(Vector2 v) => v.squaredMagnitude;

        public static Vector2 operator +(Vector2 a, Vector2 b) => new Vector2(a.x + b.x, a.y + b.y);

        public static Vector2 operator -(Vector2 a, Vector2 b) => new Vector2(a.x - b.x, a.y - b.y);

        public static Vector2 operator -(Vector2 v) => new Vector2(-v.x, -v.y);

        public static Vector2 operator *(Vector2 v, float d) => new Vector2(v.x * d, v.y * d);

        /// <summary>True for points that all but coincide; <see cref="Equals"/> is exact.</summary>
        public static bool operator ==(Vector2 a, Vector2 b) => SquaredMagnitude(a - b) < SquaredEqualityDistance;

        public static bool operator !=(Vector2 a, Vector2 b) => SquaredMagnitude(a - b) >= SquaredEqualityDistance;

        public static implicit operator Vector2(Vector3 v) => new Vector2(v.x, v.y);

        public static implicit operator Vector3(Vector2 v) => new Vector3(v.x, v.y, 0f);

        public override bool Equals(object other) => other is Vector2 v && x.Equals(v.x) && y.Equals(v.y);

        public override int GetHashCode() => Hash.Of(x, y);

        public override string ToString() => FormattableString.Invariant($"({x:F1}, {y:F1})");

        private static int Checked(int index)
        {
            if (index < 0 || index > 1)
                throw new IndexOutOfRangeException("Invalid Vector2 index!");
            return index;
        }
    }
}
