using VexilEngine;

/// <summary>The value types evaluate in double precision and round once for each stored result.</summary>
public class ArithmeticTests : ScriptTest
{
    private const int Rounds = 500;

    private readonly System.Random random = new System.Random(7);

    public void LerpRoundsOnce()
    {
        for (int i = 0; i < Rounds; i++)
        {
            float a = Next(), b = Next(), t = (float)random.NextDouble();
            var expected = (float)(a + ((double)b - a) * t);
            Check.Equal(expected, Mathf.Lerp(a, b, t));
            Check.Equal(expected, Vector3.Lerp(Vector3.one * a, Vector3.one * b, t).z);
            Check.Equal(expected, Color.Lerp(new Color(0, 0, 0, a), new Color(0, 0, 0, b), t).a);
        }
        Check.Equal(3f, Mathf.Lerp(1f, 3f, 1.5f));
        Check.Equal(Vector3.up, Vector3.Lerp(Vector3.left, Vector3.up, 1.5f));
        Check.Equal(Color.red, Color.Lerp(Color.red, Color.white, -1f));
    }

    public void QuaternionProductsRoundOnce()
    {
        for (int i = 0; i < Rounds; i++)
        {
            Quaternion p = NextQuaternion(), q = NextQuaternion();
            Check.Equal(
                (float)((double)p.w * q.y + (double)p.y * q.w + (double)p.z * q.x - (double)p.x * q.z), (p * q).y);

            double yy = Twice(q.y, q.y), zz = Twice(q.z, q.z), xy = Twice(q.x, q.y);
            double xz = Twice(q.x, q.z), wy = Twice(q.w, q.y), wz = Twice(q.w, q.z);
            Check.Equal(
                (float)((1 - (yy + zz)) * p.x + (xy - wz) * p.y + (xz + wy) * p.z), (q * new Vector3(p.x, p.y,
                    p.z)).x);
        }
    }

    public void AProductOfRotationsAppliesItsRightFactorFirst()
    {
        float half = Mathf.Sqrt(0.5f);
        Quaternion aboutX = new Quaternion(half, 0, 0, half), aboutY = new Quaternion(0, half, 0, half);
        Check.Near(Vector3.right, aboutY * aboutX * Vector3.up, 1e-6f);
        Check.Near(Vector3.forward, aboutX * aboutY * Vector3.up, 1e-6f);
        Check.Near(90, Quaternion.Angle(Quaternion.identity, aboutX));
        Check.Near(90, new Quaternion(3, 0, 0, 3).eulerAngles.x);
        Check.Equal(0, Quaternion.Angle(Quaternion.identity, new Quaternion(0, 0, 0, -1.0000001f)));
    }

    public void MatrixProductRoundsOnce()
    {
        Matrix4x4 a = NextMatrix(), b = NextMatrix(), product = a * b;
        for (int index = 0; index < 16; index++)
        {
            double sum = 0;
            for (int k = 0; k < 4; k++)
                sum += (double)a[index % 4, k] * b[k, index / 4];
            Check.Equal((float)sum, product[index]);
        }
    }

    public void MatricesAreStoredByColumnAndDivideByW()
    {
        var m = new Matrix4x4 { m00 = 1, m11 = 1, m22 = 1, m03 = 6, m32 = 1 };
        Check.Equal(6, m[12]);
        Check.Equal(new Vector3(4, 2, 1), m.MultiplyPoint(new Vector3(2, 4, 2)));
    }

    public void RectEdgesAreRoundedBeforeTheyAreCompared()
    {
        // In double precision the far edge would lie just beyond 1.
        var rect = new Rect(1e-9f, 0, 1, 1);
        Check.False(rect.Contains(new Vector2(1, 0)));
        Check.False(rect.Contains(new Vector2(0.5f, 1)));
        Check.True(rect.Contains(new Vector2(1e-9f, 0)));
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
