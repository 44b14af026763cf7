using VexilEngine;

public class ScreenEdgesTests : ScriptTest
{
    public void AMarkerInACornerStaysBelowALoweredTop()
    {
        var edges = new TPScreenEdges { top = 266 };
        foreach (var place in new[] { new Vector3(300, 0, 299), new Vector3(299, 0, 300), new Vector3(-300, 0, 299) })
            Check.Equal(266, edges.PlaceFor(place).y);
    }
}
