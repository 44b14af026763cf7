using System.Collections;
using VexilEngine;

public class ToysTest : SampleTest
{
    public IEnumerator AWeightThatIsPulledBackAndLetGoKnocksSkittlesDown()
    {
        yield return Seconds(0.5f);
        Check.True(ReadScreen().Contains("0 of 7 down"), "all stand");

        Vector2 weight = Camera.main.WorldToScreenPoint(GameObject.Find("Weight").transform.position);
        Press(0, weight.x, weight.y);
        yield return Frames(2);
        Move(0, weight.x - 130, weight.y + 20);
        yield return Seconds(0.7f);
        Release(0);
        yield return Until(() => ReadScreen().Contains("1 of 7 down"), 5, "a skittle falls");
        Photograph("toys");
        yield return null;
    }
}
