using VexilEngine;

/// Keeps its object turned toward another.
public class TPSpinner : MonoBehaviour
{
    public Transform target;

    void Update() => transform.LookAt(target);
}
