/// The layers that scripts move objects between. All others are the level data's business.
public static class TPLayers
{
    public const int ChargingGulper = 14;
    public const int WalkingGulper = 19;
}
