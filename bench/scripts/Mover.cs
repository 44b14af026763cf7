using VexilEngine;

public class Mover : MonoBehaviour
{
    private void Update() => transform.localPosition += new Vector3(0.01f, 0f, 0f);
}
