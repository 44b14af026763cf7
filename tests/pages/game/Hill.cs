using System;
using VexilEngine;

// A hill of squares, each of two triangles, on which one can stand.
public class Hill : MonoBehaviour
{
    private const int size = 20;

    private static Vector3 GetPoint(int x, int z)
    {
        return new Vector3(x, (float)(Math.Sin(0.3 * x) + Math.Sin(0.2 * z)), z);
    }

    private void Start()
    {
        int[] x = {0, 0, 1, 0, 1, 1}, z = {0, 1, 1, 0, 1, 0};       // Clockwise, as seen from above.
        var corners = new Vector3[6 * size * size];
        var colors = new Color[corners.Length];
        var triangles = new int[corners.Length];
        for (int i = 0; i < corners.Length; i++)
        {
            corners[i] = GetPoint(i / 6 % size + x[i % 6], i / 6 / size + z[i % 6]);
            colors[i] = Color.Lerp(new Color(0.2f, 0.4f, 0.2f), new Color(0.6f, 0.8f, 0.4f), corners[i].y);
            triangles[i] = i;
        }
        Mesh mesh = GetComponent<MeshFilter>().mesh;
        mesh.Clear();
        mesh.vertices = corners;
        mesh.colors = colors;
        mesh.triangles = triangles;
        gameObject.AddComponent("MeshCollider");
    }
}
