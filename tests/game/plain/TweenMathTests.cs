using NUnit.Framework;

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
    public void MotionFormulasInvertEachOther()
    {
        Assert.AreEqual(3, TPTweenMath.AccelerationFor(TPTweenMath.Distance(2, 3, 4), 2, 4));
        Assert.AreEqual(5, TPTweenMath.CubicFactorFor(TPTweenMath.CubicDistance(5, 2), 2));
        Assert.AreEqual(0, TPTweenMath.SpeedFor(10, 0));
    }
}
