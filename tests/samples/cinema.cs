using System.Collections;
using VexilEngine;

public class Cinema : SampleTest
{
    public IEnumerator AFilmIsShownAndTheWeatherRead()
    {
        Renderer screen = GameObject.Find("Screen").renderer;
        Check.True(IsInPicture(screen.transform.position), "the screen is seen");
        yield return Await(() => HashPicture(screen) != 0, "the film begins");
        int picture = HashPicture(screen);
        yield return Await(() => HashPicture(screen) != picture, "the film goes on");
        SetKey("Space", true);
        yield return Frames(3);
        picture = HashPicture(screen);
        yield return Throughout(() => HashPicture(screen) == picture, 0.5f, "Space stops it");

        yield return Await(() => ReadScreen().Contains("Nobody knows the weather."), "the web is out of reach");
        Weather weather = GameObject.Find("Weather").GetComponent<Weather>();
        weather.gameObject.AddComponent<Weather>().address =
            Serve("Vienna, Austria\nSky conditions: clear\nTemperature: 66 F (19 C)\n");
        Destroy(weather);
        yield return Await(() => ReadScreen().StartsWith("Sky conditions: clear\nTemperature: 66 F"), "a clear sky");
        Photograph("cinema");
        yield return null;
    }
}
