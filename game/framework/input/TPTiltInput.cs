using VexilEngine;

/// Averages each frame's accelerometer samples into the angles, in degrees, at which the device is held.
public class TPTiltInput : MonoBehaviour
{
    const float DegreesPerRadian = 57.29578f;

    /// `tilt` is measured from a reference angle instead of from level.
    public bool calibrated;

    float reference;

    /// The direction of this frame's acceleration.
    public Vector3 sample { get; private set; }
    // Its elevation toward each axis, from -90 to 90.
    public float angleRight => Elevation(Vector3.right);
    public float angleUp => Elevation(Vector3.up);
    public float angleForward => Elevation(Vector3.forward);
    public float tilt { get; private set; }

    public void SetReference(float angle) => reference = angle;

    /// Takes the way the device is held now as level.
    public void Calibrate() => reference = TPDeviceSettings.tiltNeutral = angleRight;

    void Start()
    {
        if (TPDeviceSettings.tiltInput != null)
            Destroy(TPDeviceSettings.tiltInput.gameObject);
        TPDeviceSettings.tiltInput = this;
        reference = calibrated ? TPDeviceSettings.tiltNeutral : 0;
    }

    void Update()
    {
        Vector3 sum = Vector3.zero;
        float duration = 0;
        for (int i = 0; i < Input.accelerationEventCount; i++)
        {
            AccelerationEvent reading = Input.GetAccelerationEvent(i);
            sum += reading.acceleration * reading.deltaTime;
            duration += reading.deltaTime;
        }
        sample = (TPTweenMath.IsZero(duration) ? Input.acceleration : sum / duration).normalized;

        tilt = angleRight;
        if (calibrated)
            tilt = TPDeviceSettings.invertTilt ? reference - tilt : tilt - reference;
    }

    float Elevation(Vector3 axis) =>
        90 - Mathf.Acos(Mathf.Clamp(Vector3.Dot(sample, axis), -1f, 1f)) * DegreesPerRadian;
}
