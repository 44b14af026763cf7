using System;

namespace VexilEngine
{
    /// <summary>
    /// A rectangle given by a corner and a size. Setting one edge leaves the opposite edge where it is.
    /// </summary>
    public struct Rect
    {
        public float x;
        public float y;
        public float width;
        public float height;

        public Rect(float x, float y, float width, float height)
        {
            this.x = x;
            this.y = y;
            this.width = width;
            this.height = height;
        }

        public Rect(Rect source) => this = source;

        public float xMin
        {
            get => x;
            set
            {
                float farEdge = xMax;
                x = value;
                width = farEdge - x;
            }
        }

        public float yMin
        {
            get => y;
            set
            {
                float farEdge = yMax;
                y = value;
                height = farEdge - y;
            }
        }

        public float xMax
        {
            get => width + x;
            set => width = value - x;
        }

        public float yMax
        {
            get => height + y;
            set => height = value - y;
        }

        private Vector4 Components => new Vector4(x, width, y, height);

        /// <summary>The near edges belong to the rectangle; the far ones do not.</summary>
        public bool Contains(Vector2 point) => point.x >= xMin && point.x < xMax && point.y >= yMin && point.y < yMax;

        public static bool operator !=(Rect a, Rect b) =>
            a.x != b.x || a.y != b.y || a.width != b.width || a.height != b.height;

        public static bool operator ==(Rect a, Rect b) => !(a != b);

        public override bool Equals(object other) => other is Rect r && Components.Equals(r.Components);

        public override int GetHashCode() => Components.GetHashCode();

        public override string ToString() =>
            FormattableString.Invariant($"(x:{x:F2}, y:{y:F2}, width:{width:F2}, height:{height:F2})");
    }
}
