using VexilEngine;

/// A behaviour that does nothing, for a level to put where a script expects something it can switch on and off.
public class TPEmptyBehaviour : MonoBehaviour
{
}
