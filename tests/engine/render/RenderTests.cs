using System;
using System.Collections;
using VexilEngine;

public class RenderTests : ScriptTest
{
    public void APrimitiveHasARendererAndAColliderThatFitsIt()
    {
        GameObject cube = GameObject.CreatePrimitive(PrimitiveType.Cube);
        Check.Equal("Cube", cube.name);
        Check.True(cube.renderer.enabled);
        Check.True(cube.collider is BoxCollider);
        Check.Equal(0.5f, cube.AddComponent<SphereCollider>().radius);
        foreach (PrimitiveType type in Enum.GetValues(typeof(PrimitiveType)))
            Check.True(GameObject.CreatePrimitive(type).collider, type.ToString());
    }

    public void TheMainCameraProjectsWithItsFieldOfView()
    {
        var point = new Vector3(2, 0, 4);
        Check.True(Camera.main.WorldToScreenPoint(point).x > 110);
        Camera.main.fieldOfView = 90;
        Check.Equal(90f, Camera.main.fieldOfView);
        Check.Near(new Vector3(96, 64, 4), Camera.main.WorldToScreenPoint(point));
        Check.Near(-4, Camera.main.WorldToScreenPoint(-point).z);       // By this, scripts know what is behind it.
        Camera.main.enabled = false;
        Check.True(Camera.main == null);
    }

    public IEnumerator TheMainCameraOfADoomedPlayerCanBeFoundAndSaved()
    {
        Camera camera = Camera.main;
        var player = new GameObject("Player");
        camera.transform.parent = player.transform;
        Destroy(player);
        Camera.main.transform.parent = null;
        yield return Frames(2);
        Check.True(!player && Camera.main == camera);

        Destroy(camera.gameObject);
        Camera next = Spawn<Camera>();
        next.gameObject.tag = "MainCamera";
        Check.True(Camera.main == next, "the one that stays comes first");
    }

    public void ARendererCopiesItsMaterialOnce()
    {
        Renderer first = Spawn<MeshRenderer>(), second = Spawn<MeshRenderer>();
        Check.True(first.material == first.material);
        first.material.color = Color.red;
        second.materials = new[] { first.material, null };
        Check.True(second.material != first.material);
        Check.Equal(Color.red, second.material.color, "it is the first of several");
        first.material.color = Color.black;
        second.material = first.material;
        Check.Equal(Color.black, second.material.color, "also when it is set");
        Material glow = second.material;
        second.materials = new Material[0];
        Check.True(second.material != glow, "a shorter list takes the last ones away");
        Check.Throws<NullReferenceException>(() => second.materials = null, "material array is null");
    }

    public void CopiesKeepTheColorThatTheirOriginalHad()
    {
        Renderer brush = Spawn<MeshRenderer>();
        brush.material.color = Color.red;
        Renderer first = (Renderer)Instantiate(brush), second = (Renderer)Instantiate(first);
        brush.material.color = Color.black;
        var third = (Renderer)Instantiate(brush);
        DestroyImmediate(brush.material);

        Check.Equal(Color.red, first.material.color);
        first.material.color = Color.white;
        Check.Equal(Color.red, second.material.color);
        Check.Equal(Color.black, third.material.color);
    }

    public void ALineRefusesPointsBeyondItsCount()
    {
        LineRenderer line = Spawn<LineRenderer>();
        line.SetVertexCount(3);
        line.SetPosition(2, Vector3.one);
        ExpectLog("LineRenderer.SetPosition index out of bounds!");
        line.SetPosition(3, Vector3.one);
    }

    public IEnumerator ASkinnedMeshFollowsItsBoneIntoViewOnlyIfItUpdatesOffScreen()
    {
        GameObject puppet = GameObject.Find("Puppet");
        puppet.AddComponent<Drawer>().enabled = false;
        GameObject.Find("Bone").transform.position = Vector3.forward * 5;
        yield return Frames(2);
        CheckNotes("");

        ((SkinnedMeshRenderer)puppet.renderer).updateWhenOffscreen = true;
        yield return Frames(2);
        CheckNotes("visible");
    }

    public IEnumerator ScriptsTakePartInRenderingWhileEnabled()
    {
        GameObject cube = GameObject.CreatePrimitive(PrimitiveType.Cube);
        cube.transform.position = Vector3.forward * 5;
        Behaviour drawer = cube.AddComponent<Drawer>();
        Behaviour filter = Camera.main.gameObject.AddComponent<Filter>();
        yield return null;
        CheckNotes("visible draw filter:128");

        drawer.enabled = false;
        yield return null;
        CheckNotes("filter:128");
        filter.enabled = false;
        yield return null;
        CheckNotes("");
    }

    public IEnumerator AFilterMayBringItsOwnCamera()
    {
        Spawn<SelfMadeFilter>();
        yield return null;
        CheckNotes("filter:128");
    }
}

public class SelfMadeFilter : Filter
{
    private void OnEnable() => gameObject.AddComponent<Camera>();
}

public class Drawer : MonoBehaviour
{
    private void OnBecameVisible() => ScriptTest.Note("visible");

    private void OnRenderObject() => ScriptTest.Note("draw");
}

public class Filter : MonoBehaviour
{
    private void OnRenderImage(RenderTexture source, RenderTexture destination) =>
        ScriptTest.Note($"filter:{source.width}{destination}");
}
