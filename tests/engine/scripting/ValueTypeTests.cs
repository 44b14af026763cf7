using System;
using System.Collections.Generic;
using VexilEngine;

public class ValueTypeTests : ScriptTest
{
    private static readonly float NegativeZero = (float)BitConverter.Int64BitsToDouble(long.MinValue);

    public void OnlyVectorsWithADirectionNormalize()
    {
        foreach (float length in new[] { 1e-6f, 2e-5f, float.NaN })
        {
            float expected = length > 1e-5f ? 1 : 0;
            Check.Equal(new Vector3(expected, 0, 0), new Vector3(length, 0, 0).normalized);
            var v = new Vector4(0, 0, 0, length);
            v.Normalize();
            Check.Equal(new Vector4(0, 0, 0, expected), v);
        }
    }

    public void OperatorsAreApproximateButEqualsIsExact()
    {
        Vector2 near = new Vector2(0, 7e-6f), undefined = new Vector2(float.NaN, 0);
        Check.True(near == Vector2.zero);
        Check.False(near.Equals(Vector2.zero));
        Check.Equal(new Vector3(0, 7e-6f, 0), (Vector3)near);
        Check.False(undefined == Vector2.zero || undefined != Vector2.zero);
        Check.True(undefined.Equals(undefined));

        // One member is enough to tell two apart.
        Rect area = new Rect(1, 2, 3, 4), raised = new Rect(1, 0, 3, 4), wider = new Rect(1, 2, 5, 4);
        Check.True(area != raised && area != wider && !(area == raised));
    }

    public void HashesComeFromTheBitsOfWhatIsEqual()
    {
        var board = new Dictionary<Vector3, string> { [new Vector3(-1, 0, 0)] = "left" };
        Check.True(board.ContainsKey(-Vector3.right));
        Check.Equal(Color.black.GetHashCode(), new Color(NegativeZero, 0, 0).GetHashCode());
        float undefined = Mathf.Sqrt(-1);
        Check.Equal(new Vector3(0, 0, undefined).GetHashCode(), new Vector3(0, 0, -undefined).GetHashCode());
        Check.Equal(0x3F800000 ^ (0x40400000 << 2) ^ (0x40000000 >> 2), new Rect(1, 2, 3, 0).GetHashCode());
        Check.Equal(1 ^ (2 << 2) ^ (0x3F800000 >> 3),
            new BoneWeight { boneIndex0 = 1, boneIndex1 = 2, weight3 = 1 }.GetHashCode());
    }

    public void GenericCodeReadsSmallPairsInsideOtherStructures()
    {
        var frontier = new Frontier<(int, int)>();
        frontier.Add((2, 3), 1.5f);
        Check.Equal((2, 3), frontier.GetNearest());
        var owners = new Dictionary<(int, (float, Space)), string> { [(1, (0.5f, Space.Self))] = "hero" };
        Check.True(owners.ContainsKey((1, (0.5f, Space.Self))));
    }

    public void IndexersCheckTheirRange()
    {
        Check.Throws<IndexOutOfRangeException>(() => Vector3.zero[-1].ToString());
        Check.Throws<IndexOutOfRangeException>(() => Vector2.zero[2].ToString());
        Check.Throws<IndexOutOfRangeException>(() => Matrix4x4.identity[16].ToString());
    }

    public void ColorsAreClampedAndRoundedDownToBytes()
    {
        Check.Equal(new Color32(127, 255, 254, 0), (Color32)new Color(0.5f, 1f, 0.999f, -3f));
        Check.Equal(new Color32(255, 0, 0, 255), (Color32)new Color(2f, float.NaN, 0f));
        Check.Equal(new Color32(255, 255, 255, 127), (Color32)(Color.white - new Color(0f, 0f, 0f, 0.5f)));
    }

    public void MovingOneEdgeOfARectKeepsTheOpposite() =>
        Check.Equal(new Rect(15, 7, 25, 13), new Rect(5, 5, 30, 30) { xMax = 40, yMax = 20, xMin = 15, yMin = 7 });

    public void ScalarFunctionsKeepTheirCornerCases()
    {
        Check.Equal(10, Mathf.Clamp(5, 10, 0));
        Check.Equal(1, Mathf.Min(float.NaN, 1));
        Check.Equal(float.NaN, Mathf.Max(1, float.NaN));
        Check.Equal(new[] { 2f, 4f }, new[] { Mathf.Round(2.5f), Mathf.Round(3.5f) });
        Check.Equal(float.NegativeInfinity, 1 / Mathf.Abs(NegativeZero));
        Check.Near(90, Vector3.Angle(Vector3.zero, Vector3.right));
        // Rounding makes some of these more than parallel.
        for (var way = new Vector3(1, 2, 3); way.x < 20; way.x++)
            Check.Near(0, Vector3.Angle(way, way * 3), 0.1f);
    }

    public void VectorsKeepTheRulesOfGeometry()
    {
        Check.Equal(new Vector3(-3, 6, -3), Vector3.Cross(new Vector3(1, 2, 3), new Vector3(4, 5, 6)));
        Check.Equal(new Vector2(-3, 4), -new Vector2(3, -4));
        Check.Equal(5f, new Vector2(3, -4).magnitude);
    }

    public void TextsIgnoreTheCulture() => InCulture("de-DE", () =>
    {
        Check.Equal("(1.5, 0.0, -2.0)", new Vector3(1.5f, 0, -2).ToString());
        Check.Equal("null, \"a\\\"b\", 1.5, [1, \"c\"]",
            PageScript.ListOf(new object[] { null, "a\"b", 1.5f, new object[] { 1, 'c' } }));
    });

    public void CollectionsTakeStructuresOfManyKinds() => Collect<int>(4);

    /// <summary>Of 121 kinds, of which each keeps some 70 trampolines.</summary>
    private static void Collect<T>(int depth)
    {
        var list = new List<T> { default(T), default(T) };
        list.Sort();
        list.Sort((a, b) => 0);
        Check.Equal(0, list.IndexOf(list[1]));
        Check.Equal(2, list.ConvertAll(item => new[] { item }).Count);
        if (depth == 0)
            return;
        Collect<(T, byte)>(depth - 1);
        Collect<(T, double)>(depth - 1);
        Collect<(string, T)>(depth - 1);
    }

    private class Frontier<T>
    {
        private readonly List<KeyValuePair<float, T>> cells = new List<KeyValuePair<float, T>>();

        public void Add(T cell, float distance) => cells.Add(new KeyValuePair<float, T>(distance, cell));

        public T GetNearest() => cells[0].Value;
    }
}
