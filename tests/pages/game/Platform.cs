using System;
using VexilEngine;

public class Platform : MonoBehaviour
{
    public Vector3 way = new Vector3(4, 0, 0);

    private Vector3 home;
    private float time;

    private void Start()
    {
        home = transform.position;
    }

    private void FixedUpdate()
    {
        time += Time.deltaTime;
        float share = (1 - (float)Math.Cos(time)) / 2;          // It starts gently, or its load would slide.
        gameObject.rigidbody.MovePosition(home + share * way);
    }
}
