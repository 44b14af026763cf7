using NUnit.Framework;
using VexilEngine;

[TestFixture]
public class ScreenEdgesTests
{
    [TestCase(300, 299)]
    [TestCase(299, 300)]
    [TestCase(-300, 299)]
    public void AMarkerInACornerStaysBelowALoweredTop(float x, float z)
    {
        var edges = new TPScreenEdges { top = 266 };
        Assert.AreEqual(266, edges.PlaceFor(new Vector3(x, 0, z)).y);
    }
}
