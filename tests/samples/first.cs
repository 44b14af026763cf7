using System.Collections;
using VexilEngine;

public class First : SampleTest
{
    public IEnumerator ACrateFallsOntoTheFloor()
    {
        Transform crate = GameObject.Find("Crate").transform;
        Check.True(crate.position.y > 4, "a crate high up");
        yield return Seconds(2);
        yield return Throughout(() => Mathf.Abs(crate.position.y - 0.5f) < 0.06f && IsInPicture(crate.position), 1,
                                "the crate lies in the picture");
        Photograph("first");
        yield return null;
    }
}
