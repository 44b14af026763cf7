using VexilEngine;

public class TweenMathTests : ScriptTest
{
    public void OnlyTheSmallestNumbersCountAsZero()
    {
        foreach (float x in new[] { 0, float.NaN, -float.Epsilon })
            Check.True(TPTweenMath.IsZero(x), x + " as zero");
        Check.False(TPTweenMath.IsZero(2 * float.Epsilon));
    }

    public void OctantAngleGoesOnceAround()
    {
        // A direction, and its angle.
        foreach (Vector3 each in new[]
                 {
                     new Vector3(0, 0, 0), new Vector3(2, 1, 22.5f), new Vector3(0, 1, 90), new Vector3(-1, 1, 135),
                     new Vector3(-1, -2, 247.5f), new Vector3(1, -1, 315),
                 })
            Check.Equal(each.z, TPTweenMath.OctantAngle(each.x, each.y));
    }

    public void SnappingClearsNaNAndNormalisingSparesZero()
    {
        var vector = new Vector3(float.NaN, 2, float.Epsilon);
        TPTweenMath.SnapZero(ref vector);
        Check.Equal(new Vector3(0, 2, 0), vector);
        var matrix = new Matrix4x4();
        matrix[15] = float.NaN;
        TPTweenMath.SnapZero(ref matrix);
        Check.Equal(0, matrix[15]);

        Vector2 flat = new Vector2(3, -4), zero = new Vector2(0, 0);
        TPTweenMath.Normalize2(ref flat);
        TPTweenMath.Normalize2(ref zero);
        Check.Equal(new[] { new Vector2(0.6f, -0.8f), new Vector2(0, 0) }, new[] { flat, zero });
        Check.Equal(new[] { 1, 0, -1 }, System.Array.ConvertAll(new[] { 2, 0, float.NaN }, TPTweenMath.Sign));
    }

    public void RandomPointsKeepToTheirBoxOrSegment()
    {
        for (int draw = 0; draw < 100; draw++)
        {
            Vector2 flat = TPTweenMath.RandomVector2(new Vector2(1, -4), new Vector2(2, -3));
            Vector3 boxed = TPTweenMath.RandomVector3(new Vector3(1, 0, -1));
            Vector3 between = TPTweenMath.RandomOnSegment(new Vector3(1, 2, 0), new Vector3(2, 4, 0));
            foreach (float share in new[] { flat.x - 1, flat.y + 4, boxed.x, -boxed.z, between.x - 1 })
                Check.True(share >= 0 && share <= 1, share + " within 0 and 1");
            Check.Near(2 * between.x, between.y, 1e-5f);
            int whole = TPTweenMath.RandomInt(-2, 0);
            Check.True(whole == -2 || whole == -1, whole + " below the limit");
        }
    }

    public void MotionFormulasInvertEachOther()
    {
        Check.Equal(3, TPTweenMath.AccelerationFor(TPTweenMath.Distance(2, 3, 4), 2, 4));
        Check.Equal(5, TPTweenMath.CubicFactorFor(TPTweenMath.CubicDistance(5, 2), 2));
        Check.Equal(0, TPTweenMath.SpeedFor(10, 0));
    }
}
