using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A matrix that acts on column vectors. mRC is row R, column C; storage is column by column.</summary>
    public struct Matrix4x4
    {
        private const int Size = 4;

        public float m00, m10, m20, m30;
        public float m01, m11, m21, m31;
        public float m02, m12, m22, m32;
        public float m03, m13, m23, m33;

        public static Matrix4x4 identity => new Matrix4x4 { m00 = 1f, m11 = 1f, m22 = 1f, m33 = 1f };

        /// <summary>All zeros for a singular matrix.</summary>
        public Matrix4x4 inverse => INTERNAL_CALL_Inverse(ref this);

        public float this[int row, int column] => this[row + column * Size];

        public unsafe float this[int index]
        {
            get
            {
                fixed (float* elements = &m00)
                    return elements[Checked(index)];
            }
            set
            {
                fixed (float* elements = &m00)
                    elements[Checked(index)] = value;
            }
        }

        private static int Checked(int index) =>
            index >= 0 && index < Size * Size ? index : throw new IndexOutOfRangeException("Invalid matrix index!");

        public static Matrix4x4 Inverse(Matrix4x4 m) => m.inverse;

        /// <summary>Scales, then rotates, then translates.</summary>
        public static Matrix4x4 TRS(Vector3 pos, Quaternion q, Vector3 s) => INTERNAL_CALL_TRS(ref pos, ref q, ref s);

        public Vector4 GetColumn(int i) => new Vector4(this[0, i], this[1, i], this[2, i], this[3, i]);

        /// <summary>Transforms a point, with the perspective division.</summary>
        public Vector3 MultiplyPoint(Vector3 v)
        {
            var point = new Vector3(
                m00 * v.x + m01 * v.y + m02 * v.z + m03,
                m10 * v.x + m11 * v.y + m12 * v.z + m13,
                m20 * v.x + m21 * v.y + m22 * v.z + m23);
            float w = m30 * v.x + m31 * v.y + m32 * v.z + m33;
            return point * (1f / w);
        }

        public static unsafe Matrix4x4 operator *(Matrix4x4 lhs, Matrix4x4 rhs)
        {
            var product = new Matrix4x4();
            float* elements = &product.m00;
            for (int column = 0; column < Size; column++)
            {
                for (int row = 0; row < Size; row++)
                    elements[row + column * Size] = Vector4.Dot(lhs.GetRow(row), rhs.GetColumn(column));
            }
            return product;
        }

        public override bool Equals(object other) =>
            other is Matrix4x4 m && GetColumn(0).Equals(m.GetColumn(0)) && GetColumn(1).Equals(m.GetColumn(1))
            && GetColumn(2).Equals(m.GetColumn(2)) && GetColumn(3).Equals(m.GetColumn(3));

        public override int GetHashCode() => Hash.Combine(HashOf(0), HashOf(1), HashOf(2), HashOf(3));

        public override string ToString() => RowText(0) + RowText(1) + RowText(2) + RowText(3);

        private Vector4 GetRow(int i) => new Vector4(this[i, 0], this[i, 1], this[i, 2], this[i, 3]);

        private int HashOf(int column) => GetColumn(column).GetHashCode();

        private string RowText(int i) =>
            FormattableString.Invariant($"{this[i, 0]:F5}\t{this[i, 1]:F5}\t{this[i, 2]:F5}\t{this[i, 3]:F5}\n");

        [MethodImpl(InternalCall)]
        private static extern Matrix4x4 INTERNAL_CALL_Inverse(ref Matrix4x4 m);

        [MethodImpl(InternalCall)]
        private static extern Matrix4x4 INTERNAL_CALL_TRS(ref Vector3 pos, ref Quaternion q, ref Vector3 s);
    }
}
