using System;
using NUnit.Framework;

namespace VexilEngine.Tests
{
    [TestFixture]
    public class ValueTypeTests
    {
        private static readonly float NegativeZero = (float)BitConverter.Int64BitsToDouble(long.MinValue);

        [TestCase(1e-6f, 0f)]
        [TestCase(2e-5f, 1f)]
        [TestCase(float.NaN, 0f)]
        public void OnlyVectorsWithADirectionNormalize(float length, float expected)
        {
            Assert.AreEqual(new Vector3(expected, 0, 0), new Vector3(length, 0, 0).normalized);
            var v = new Vector4(0, 0, 0, length);
            v.Normalize();
            Assert.AreEqual(new Vector4(0, 0, 0, expected), v);
        }

        [Test]
        public void OperatorsAreApproximateButEqualsIsExact()
        {
            Vector2 near = new Vector2(7e-6f, 0), undefined = new Vector2(float.NaN, 0);
            Assert.IsTrue(near == Vector2.zero);
            Assert.IsFalse(near.Equals(Vector2.zero));
            Assert.IsFalse(undefined == Vector2.zero || undefined != Vector2.zero);
            Assert.IsTrue(undefined.Equals(undefined));
        }

        [Test]
        public void HashesComeFromRawBits()
        {
            Assert.AreEqual(int.MinValue, new Vector3(NegativeZero, 0, 0).GetHashCode());
            Assert.AreEqual(0x3F800000 ^ (0x40400000 << 2) ^ (0x40000000 >> 2), new Rect(1, 2, 3, 0).GetHashCode());
            Assert.AreEqual(1 ^ (2 << 2) ^ (0x3F800000 >> 3),
                new BoneWeight { boneIndex0 = 1, boneIndex1 = 2, weight3 = 1 }.GetHashCode());
        }

        [Test]
        public void IndexersCheckTheirRange()
        {
            Assert.Throws<IndexOutOfRangeException>(() => Vector3.zero[-1].ToString());
            Assert.Throws<IndexOutOfRangeException>(() => Vector2.zero[2].ToString());
            Assert.Throws<IndexOutOfRangeException>(() => Matrix4x4.identity[16].ToString());
        }

        [Test]
        public void ColorsAreClampedAndRoundedDownToBytes()
        {
            Assert.AreEqual(new Color32(127, 255, 254, 0), (Color32)new Color(0.5f, 1f, 0.999f, -3f));
            Assert.AreEqual(new Color32(255, 0, 0, 255), (Color32)new Color(2f, float.NaN, 0f));
        }

        [Test]
        public void MovingOneEdgeOfARectKeepsTheOpposite() =>
            Assert.AreEqual(new Rect(15, 5, 20, 2), new Rect(5, 5, 30, 30) { xMin = 15, yMax = 7 });

        [Test]
        public void ScalarFunctionsKeepTheirCornerCases()
        {
            Assert.AreEqual(10, Mathf.Clamp(5, 10, 0));
            Assert.AreEqual(1, Mathf.Min(float.NaN, 1));
            Assert.IsNaN(Mathf.Max(1, float.NaN));
            Assert.AreEqual(new[] { 2f, 4f }, new[] { Mathf.Round(2.5f), Mathf.Round(3.5f) });
            Assert.AreEqual(float.NegativeInfinity, 1 / Mathf.Abs(NegativeZero));
            Assert.AreEqual(90, Vector3.Angle(Vector3.zero, Vector3.right), 1e-4);
        }

        [Test, SetCulture("de-DE")]
        public void TextsIgnoreTheCulture()
        {
            Assert.AreEqual("(1.5, 0.0, -2.0)", new Vector3(1.5f, 0, -2).ToString());
            Assert.AreEqual("null, \"a\\\"b\", 1.5, [1, \"c\"]",
                PageScript.ListOf(new object[] { null, "a\"b", 1.5f, new object[] { 1, 'c' } }));
        }
    }
}
