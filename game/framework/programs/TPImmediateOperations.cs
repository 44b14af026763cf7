using VexilEngine;

/// Changes that take effect at once. Each also becomes the start of the next timed command. Angles are in degrees.
public static class TPImmediateOperations
{
    public static void SetLocalPosition(this ITPAnimated self, Vector3 position)
    {
        self.Target.StorePosition(position);
        self.Target.SetLocalPosition();
    }

    public static void Translate(this ITPAnimated self, Vector3 offset)
    {
        self.SetLocalPosition(self.GetPositionState() + offset);
    }

    public static void MoveForwardNow(this ITPAnimated self, float distance)
    {
        self.Translate(self.GetLookForward() * distance);
    }

    /// Jumps to a position; a move that is under way keeps its path, shifted.
    public static void RelocateTo(this ITPAnimated self, Vector3 position) => self.Target.RelocateTo(position);

    public static void ShiftBy(this ITPAnimated self, Vector3 offset) => self.Target.ShiftBy(offset);

    public static void SetLocalScale(this ITPAnimated self, Vector3 scale)
    {
        self.Target.StoreScale(scale);
        self.Target.SetLocalScale();
    }

    public static void SetLocalScale(this ITPAnimated self, float scale) => self.SetLocalScale(Vector3.one * scale);

    public static void SetLocalRotation(this ITPAnimated self, Quaternion rotation)
    {
        self.Target.StoreRotation(TPTweenMath.Normalized(rotation));
        self.Target.SetLocalRotation();
    }

    public static void SetLocalRotation(this ITPAnimated self, Vector3 axis, float angle)
    {
        self.SetLocalRotation(Quaternion.AngleAxis(angle, axis));
    }

    /// Turns in the parent's frame.
    public static void Rotate(this ITPAnimated self, Quaternion turn)
    {
        self.SetLocalRotation(TPTweenMath.Normalized(turn) * self.GetRotationState());
    }

    public static void Rotate(this ITPAnimated self, Vector3 axis, float angle)
    {
        self.Rotate(Quaternion.AngleAxis(angle, axis));
    }

    public static void Roll(this ITPAnimated self, float angle) => self.Rotate(Vector3.forward, angle);

    public static void SetRoll(this ITPAnimated self, float angle) => self.SetLocalRotation(Vector3.forward, angle);

    public static void SetLookRotation(this ITPAnimated self, Quaternion look)
    {
        self.Target.StoreLookRotation(look);
        self.Target.ApplyLook();
    }

    public static void TurnLookBy(this ITPAnimated self, Vector3 axis, float angle)
    {
        TPTweenMath.TurnLook(ref self.Target.current, TPTweenMath.Normalized(Quaternion.AngleAxis(angle, axis)));
        self.Target.MarkLookStart();
        self.Target.SetLocalRotation();
    }

    public static void LookAlong(this ITPAnimated self, Vector3 direction)
    {
        self.SetLookRotation(Quaternion.LookRotation(direction));
    }

    public static void LookAlongRandom(this ITPAnimated self, Vector3 direction, float cone)
    {
        self.SetLookRotation(TPTweenMath.RandomConeRotation(direction, cone));
    }

    public static void LookAlongRandom(this ITPAnimated self, Vector3 direction, float minAngle, float maxAngle)
    {
        self.SetLookRotation(TPTweenMath.RandomConeRotation(direction, minAngle, maxAngle));
    }

    public static void LookAtPoint(this ITPAnimated self, Vector3 point)
    {
        self.LookAlong(point - self.Target.GetWorldPosition());
    }

    public static void SetColor(this ITPAnimated self, Color color)
    {
        self.Target.StoreColor(color);
        self.Target.SetColor();
    }

    /// Keeps the alpha.
    public static void SetColor(this ITPAnimated self, float red, float green, float blue)
    {
        self.SetColor(new Color(red, green, blue, self.GetAlphaState()));
    }

    public static void SetRGB(this ITPAnimated self, Color color) => self.SetColor(color.r, color.g, color.b);

    public static void SetAlpha(this ITPAnimated self, float alpha)
    {
        self.Target.StoreAlpha(alpha);
        self.Target.SetColor();
    }

    public static void SetAlpha(this ITPAnimated self, byte alpha) => self.SetAlpha(alpha / 255f);

    // The "state" readers answer from the current snapshot, without asking the engine.
    public static Vector3 GetPositionState(this ITPAnimated self) => self.Target.current.position;
    public static Vector3 GetScaleState(this ITPAnimated self) => self.Target.current.scale;
    public static Quaternion GetRotationState(this ITPAnimated self) => self.Target.current.rotation;
    public static Color GetColorState(this ITPAnimated self) => self.Target.current.color;
    public static float GetAlphaState(this ITPAnimated self) => self.Target.current.color.a;
    public static Vector3 GetLookForward(this ITPAnimated self) => self.Target.GetLookForward();

    // These capture: they read the object and bring the snapshots up to date.
    public static Vector3 GetLocalPosition(this ITPAnimated self) => self.Target.GetLocalPosition();
    public static Vector3 GetLocalScale(this ITPAnimated self) => self.Target.GetLocalScale();
    public static Quaternion GetLocalRotation(this ITPAnimated self) => self.Target.GetLocalRotation();
    public static Color GetColor(this ITPAnimated self) => self.Target.GetColor();
    public static void CaptureState(this ITPAnimated self) => self.Target.CaptureAll();

    public static Rigidbody GetRigidbody(this ITPAnimated self) => self.Target.GetRigidbody();
    public static void SetRigidbody(this ITPAnimated self, Rigidbody body) => self.Target.SetRigidbody(body);
    public static void SetDestroyOnDisable(this ITPAnimated self, bool on) => self.Target.destroyOnDisable = on;
    public static void SetNotifyOnDisable(this ITPAnimated self, bool on) => self.Target.notifyOnDisable = on;
}
