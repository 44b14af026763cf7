using System;
using System.Collections;
using VexilEngine;

// Tells who sits under the open sky what the weather is like. The address is that of a station's latest report.
public class Weather : MonoBehaviour
{
    public string address;

    private static readonly string[] wanted = { "Sky conditions", "Temperature" };

    private string text = "How is the weather?";

    private IEnumerator Start()
    {
        WWW report = Web.Fetch(address);
        yield return report;
        try
        {
            text = Choose(Web.Take(report));
        }
        catch (Exception trouble)
        {
            text = "Nobody knows the weather.\n" + trouble.Message;
        }
    }

    // A line is such as "Temperature: 39 F (4 C)".
    private static string Choose(string report)
    {
        string chosen = "";
        foreach (string line in report.Split('\n'))
            if (Array.Exists(wanted, line.StartsWith))
                chosen += line + "\n";
        return chosen;
    }

    private void OnGUI()
    {
        GUI.Box(new Rect(10, 10, 190, 38), "");
        GUI.Label(new Rect(18, 12, 180, 36), text);
    }
}
