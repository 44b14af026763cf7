using VexilEngine;

public class DeviceTests : ScriptTest
{
    public void TurningTheScreenSwapsItsSidesAtOnce()
    {
        Check.Equal("480 320", $"{Screen.width} {Screen.height}");
        iPhoneSettings.screenOrientation = ScreenOrientation.Portrait;
        Check.Equal("320 480", $"{Screen.width} {Screen.height}");
    }

    public void WithoutASensorTheDeviceLiesAtRest()
    {
        Check.Near(new Vector3(0, 0, -1), Input.acceleration);
        Check.Equal(1, Input.accelerationEvents.Length);
        Check.Throws<VexilException>(() => Input.GetAccelerationEvent(-1));
        Check.Throws<VexilException>(() => Input.GetTouch(0));
        Check.Throws<VexilException>(() => Input.GetTouch(int.MinValue));
    }
}
