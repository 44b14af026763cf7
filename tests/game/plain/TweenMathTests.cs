using NUnit.Framework;
using VexilEngine;

[TestFixture]
public class TweenMathTests
{
    [TestCase(0f, true)]
    [TestCase(float.NaN, true)]
    [TestCase(-float.Epsilon, true)]
    [TestCase(2 * float.Epsilon, false)]
    public void OnlyTheSmallestNumbersCountAsZero(float x, bool zero) => Assert.AreEqual(zero, TPTweenMath.IsZero(x));

    [TestCase(0, 0, 0)]
    [TestCase(2, 1, 22.5f)]
    [TestCase(0, 1, 90)]
    [TestCase(-1, 1, 135)]
    [TestCase(-1, -2, 247.5f)]
    [TestCase(1, -1, 315)]
    public void OctantAngleGoesOnceAround(float x, float y, float angle) =>
        Assert.AreEqual(angle, TPTweenMath.OctantAngle(x, y));

    [Test]
    public void SnappingClearsNaNAndNormalisingSparesZero()
    {
        var vector = new Vector3(float.NaN, 2, float.Epsilon);
        TPTweenMath.SnapZero(ref vector);
        Assert.AreEqual(new Vector3(0, 2, 0), vector);
        var matrix = new Matrix4x4();
        matrix[15] = float.NaN;
        TPTweenMath.SnapZero(ref matrix);
        Assert.AreEqual(0, matrix[15]);

        Vector2 flat = new Vector2(3, -4), zero = new Vector2(0, 0);
        TPTweenMath.Normalize2(ref flat);
        TPTweenMath.Normalize2(ref zero);
        Assert.AreEqual(new[] { new Vector2(0.6f, -0.8f), new Vector2(0, 0) }, new[] { flat, zero });
        Assert.AreEqual(new[] { 1, 0, -1 }, System.Array.ConvertAll(new[] { 2, 0, float.NaN }, TPTweenMath.Sign));
    }

    [Test]
    public void RandomPointsKeepToTheirBoxOrSegment()
    {
        for (int draw = 0; draw < 100; draw++)
        {
            Vector2 flat = TPTweenMath.RandomVector2(new Vector2(1, -4), new Vector2(2, -3));
            Vector3 boxed = TPTweenMath.RandomVector3(new Vector3(1, 0, -1));
            Vector3 between = TPTweenMath.RandomOnSegment(new Vector3(1, 2, 0), new Vector3(2, 4, 0));
            Assert.That(new[] { flat.x - 1, flat.y + 4, boxed.x, -boxed.z, between.x - 1 }, Is.All.InRange(0f, 1f));
            Assert.AreEqual(2 * between.x, between.y, 1e-5f);
            Assert.That(TPTweenMath.RandomInt(-2, 0), Is.InRange(-2, -1));
        }
    }

    [Test]
    public void MotionFormulasInvertEachOther()
    {
        Assert.AreEqual(3, TPTweenMath.AccelerationFor(TPTweenMath.Distance(2, 3, 4), 2, 4));
        Assert.AreEqual(5, TPTweenMath.CubicFactorFor(TPTweenMath.CubicDistance(5, 2), 2));
        Assert.AreEqual(0, TPTweenMath.SpeedFor(10, 0));
    }
}
