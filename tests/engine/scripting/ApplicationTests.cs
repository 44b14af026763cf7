using System;
using System.Collections.Generic;
using System.IO;
using System.Runtime.Serialization.Formatters.Binary;
using VexilEngine;

public class ApplicationTests : ScriptTest
{
    public void TheLogCallbackHearsEveryKindOfEntry()
    {
        string heard = Overhear(() =>
        {
            Debug.Log(null);
            Debug.LogWarning(1);
            Debug.LogError("bad");
            gameObject.AddComponent<Thrower>().gameObject.SendMessage("Update");
            Console.Write("not an entry");
        });
        Check.True(heard.StartsWith("Log Null|Warning 1|Error bad|Exception NullReferenceException"), heard);
        Check.False(heard.Contains("not an entry"));
    }

    public void CallsToAWebPageAreWrittenAsItsScriptAndOnlyLogged()
    {
        string heard = Overhear(() =>
        {
            Application.ExternalCall("show", null, "a\"b", 1.5f, 'c', new[] { 1, 2 });
            Application.ExternalEval("go()");
        });
        Check.Equal("Log External Call: show(null, \"a\\\"b\", 1.5, \"c\", [1, 2]);|Log External Call: go();|", heard);
    }

    public void AMissingPreferenceReadsAsTheDefaultEvenIfThatIsNull()
    {
        Check.True(PlayerPrefs.GetString("missing", null) == null && PlayerPrefs.GetString("missing") == "");
        Check.Equal("Bob", PlayerPrefs.GetString("missing", "Bob"));
        Check.Equal(5.5f, PlayerPrefs.GetInt("missing", 5) + PlayerPrefs.GetFloat("missing", 0.5f));
        PlayerPrefs.SetInt("stored", 7);
        Check.Equal("7", PlayerPrefs.GetString("stored", null));
        PlayerPrefs.SetString("stored", "");
        Check.Equal("", PlayerPrefs.GetString("stored", "Bob"));
        PlayerPrefs.DeleteKey("stored");
        Check.False(PlayerPrefs.HasKey("stored"));
    }

    public void AQueueInASavedGameCanBeReadAgain()
    {
        var file = new MemoryStream();
        new BinaryFormatter().Serialize(file, new Queue<string>(new[] { "wolves", "ogres" }));
        file.Position = 0;
        Check.Equal("wolves", ((Queue<string>)new BinaryFormatter().Deserialize(file)).Dequeue());
    }

    public void ThePlayerNamesItsVersionAndPlatform()
    {
        Check.Equal("9.4.0k2 8", $"{Application.vexilVersion} {Application.platform}");
        Check.True(Application.isPlayer && !Application.isWebPlayer);
        Check.True(Application.GetNumericVexilVersion("9.4.0k2") > Application.GetNumericVexilVersion("9.3.9k2"));
    }
}
