using NUnit.Framework;

namespace VexilEngine.Tests
{
    /// <summary>The value types evaluate in double precision and round once for each stored result.</summary>
    [TestFixture]
    public class ArithmeticTests
    {
        private const int Rounds = 500;

        private readonly System.Random random = new System.Random(7);

        [Test]
        public void LerpRoundsOnce()
        {
            for (int i = 0; i < Rounds; i++)
            {
                float a = Next(), b = Next(), t = (float)random.NextDouble();
                var expected = (float)(a + ((double)b - a) * t);
                Assert.AreEqual(expected, Mathf.Lerp(a, b, t));
                Assert.AreEqual(expected, Vector3.Lerp(Vector3.one * a, Vector3.one * b, t).z);
                Assert.AreEqual(expected, Color.Lerp(new Color(0, 0, 0, a), new Color(0, 0, 0, b), t).a);
            }
            Assert.AreEqual(Vector3.up, Vector3.Lerp(Vector3.left, Vector3.up, 1.5f));
            Assert.AreEqual(Color.red, Color.Lerp(Color.red, Color.white, -1f));
        }

        [Test]
        public void QuaternionProductsRoundOnce()
        {
            for (int i = 0; i < Rounds; i++)
            {
                Quaternion p = NextQuaternion(), q = NextQuaternion();
                Assert.AreEqual(
                    (float)((double)p.w * q.y + (double)p.y * q.w + (double)p.z * q.x - (double)p.x * q.z), (p * q).y);

                double yy = Twice(q.y, q.y), zz = Twice(q.z, q.z), xy = Twice(q.x, q.y);
                double xz = Twice(q.x, q.z), wy = Twice(q.w, q.y), wz = Twice(q.w, q.z);
                Assert.AreEqual(
                    (float)((1 - (yy + zz)) * p.x + (xy - wz) * p.y + (xz + wy) * p.z), (q * new Vector3(p.x, p.y,
                        p.z)).x);
            }
        }

        [Test]
        public void AProductOfRotationsAppliesItsRightFactorFirst()
        {
            float half = Mathf.Sqrt(0.5f);
            Quaternion aboutX = new Quaternion(half, 0, 0, half), aboutY = new Quaternion(0, half, 0, half);
            Assert.Less(Vector3.Distance(aboutY * aboutX * Vector3.up, Vector3.right), 1e-6);
            Assert.Less(Vector3.Distance(aboutX * aboutY * Vector3.up, Vector3.forward), 1e-6);
            Assert.AreEqual(90, Quaternion.Angle(Quaternion.identity, aboutX), 1e-4);
            Assert.AreEqual(0, Quaternion.Angle(Quaternion.identity, new Quaternion(0, 0, 0, -1.0000001f)));
        }

        [Test]
        public void MatrixProductRoundsOnce()
        {
            Matrix4x4 a = NextMatrix(), b = NextMatrix(), product = a * b;
            for (int index = 0; index < 16; index++)
            {
                double sum = 0;
                for (int k = 0; k < 4; k++)
                    sum += (double)a[index % 4, k] * b[k, index / 4];
                Assert.AreEqual((float)sum, product[index]);
            }
        }

        [Test]
        public void MatricesAreStoredByColumnAndDivideByW()
        {
            var m = new Matrix4x4 { m00 = 1, m11 = 1, m22 = 1, m03 = 6, m32 = 1 };
            Assert.AreEqual(6, m[12]);
            Assert.AreEqual(new Vector3(4, 2, 1), m.MultiplyPoint(new Vector3(2, 4, 2)));
        }

        [Test]
        public void RectEdgesAreRoundedBeforeTheyAreCompared()
        {
            // In double precision the far edge would lie just beyond 1.
            var rect = new Rect(1e-9f, 0, 1, 1);
            Assert.IsFalse(rect.Contains(new Vector2(1, 0)));
            Assert.IsTrue(rect.Contains(new Vector2(1e-9f, 0)));
        }

        private static double Twice(float a, float b) => (float)(a * (2.0 * b));

        private float Next() => (float)(random.NextDouble() * 20 - 10);

        private Quaternion NextQuaternion() => new Quaternion(Next(), Next(), Next(), Next());

        private Matrix4x4 NextMatrix()
        {
            object boxed = new Matrix4x4();
            foreach (var field in typeof(Matrix4x4).GetFields())
                field.SetValue(boxed, Next());
            return (Matrix4x4)boxed;
        }
    }
}
