using System.Collections;
using System.IO;
using System.Threading;
using VexilEngine;

public class ApplicationTests : ScriptTest
{
    public void ScriptsLearnWhereTheyRun()
    {
        Check.Equal("0 1 False", $"{Application.loadedLevel} {Application.levelCount} {Application.isLoadingLevel}");
        Check.True(File.Exists(Path.Combine(Application.dataPath, "mainData")), Application.dataPath);
        Check.True(Directory.Exists(Application.persistentDataPath), Application.persistentDataPath);
        Check.True(Directory.Exists(Application.temporaryCachePath), Application.temporaryCachePath);
        Check.True(Application.persistentDataPath != Application.temporaryCachePath);
        foreach (bool runs in new[] { true, false })
        {
            Application.runInBackground = runs;
            Check.Equal(runs, Application.runInBackground);
        }
    }

    public IEnumerator AScreenshotIsSavedOnceTheFrameIsDrawn()
    {
        string path = Path.Combine(Application.persistentDataPath, "shot.png");
        Application.CaptureScreenshot("shot.png");
        Check.True(!File.Exists(path));
        yield return Frames(2);
        byte[] png = File.ReadAllBytes(path);
        Check.Equal("480 320", $"{png[18] << 8 | png[19]} {png[22] << 8 | png[23]}");
    }

    public void OnlyAThreadedLogCallbackHearsOtherThreads()
    {
        Application.RegisterLogCallback((message, stack, type) => Note(message));
        LogFromAnotherThread("unheard");
        Application.RegisterLogCallbackThreaded((message, stack, type) => Note(message));
        LogFromAnotherThread("heard");
        Application.RegisterLogCallback(null);
        CheckNotes("heard");
    }

    private static void LogFromAnotherThread(string message)
    {
        var thread = new Thread(() => Debug.Log(message));
        thread.Start();
        thread.Join();
    }
}
