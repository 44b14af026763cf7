using VexilEngine;

public class ScreenEdgesTests : ScriptTest
{
    public void AMarkerInACornerStaysBelowALoweredTop()
    {
        var edges = new TPScreenEdges { top = 266 };
        foreach (var place in new[] { new Vector3(300, 0, 299), new Vector3(299, 0, 300), new Vector3(-300, 0, 299) })
            Check.Equal(266, edges.PlaceFor(place).y);
    }

    public void NoMarkerReachesTheRowsOfTheDisplay()
    {
        var edges = new TPScreenEdges();
        for (int degrees = 0; degrees < 360; degrees += 5)
        {
            Vector2 place = edges.PlaceFor(Quaternion.Euler(0, degrees, 0) * Vector3.forward);
            bool isClear = place.x >= 0 && place.x + 20 <= 480 && place.y >= 36 && place.y + 20 <= 296;
            Check.True(isClear, "at " + degrees + " degrees it is clear of them");
        }
    }
}
