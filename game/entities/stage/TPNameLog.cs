using VexilEngine;

/// An aid for level authors: logs everything that enters its trigger.
public class TPNameLog : MonoBehaviour
{
    int contactCount;

    void OnTriggerEnter(Collider other) => Debug.Log(name + " | " + other.name + " | " + ++contactCount);
}
