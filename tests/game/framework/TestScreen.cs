using System.Runtime.CompilerServices;

namespace VexilEngine
{
    /// What the test engine drew. Its camera shows x and y from -2 to 2.
    ///
    /// The resources are the materials "Atlas" (red and green below, blue and white above, times the vertex colour) and
    /// "Magenta", and "Square", a green unit square far to the right.
    public static class TestScreen
    {
        /// The nearest of blacK, Blue, Green, Cyan, Red, Magenta, Yellow and White, as its capital letter.
        [MethodImpl(MethodImplOptions.InternalCall)]
        public static extern string GetColorAt(float x, float y);

        /// The vertex count, a colon, and the index count of each sub-mesh.
        [MethodImpl(MethodImplOptions.InternalCall)]
        public static extern string DescribeMesh(Component owner);

        /// The quarters of the unit square around a point: lower left, lower right, upper left, upper right.
        public static string GetSquareAt(float x, float y)
        {
            return GetColorAt(x - 0.25f, y - 0.25f) + GetColorAt(x + 0.25f, y - 0.25f) +
                   GetColorAt(x - 0.25f, y + 0.25f) + GetColorAt(x + 0.25f, y + 0.25f);
        }
    }
}
