using VexilEngine;

// A figure that moves its legs, and looks to where it goes. All pictures look to the right.
public class Figure : MonoBehaviour
{
    private const float picturesPerSecond = 10;

    protected void Show(params Texture2D[] pictures)
    {
        Texture2D picture = pictures[(int)(picturesPerSecond * Time.time) % pictures.Length];
        transform.Find("Picture").renderer.material.SetTexture("_MainTex", picture);
    }

    protected void LookTo(float way)
    {
        if (way != 0)
            transform.localScale = new Vector3(way < 0 ? -1 : 1, 1, 1);
    }
}
