using System;
using System.Collections;
using System.Globalization;
using VexilEngine;

/// Nine rows that show the best scores of one difficulty, the best on top.
[Serializable]
public class TPRecordTable
{
    public const int RowCount = 9;
    /// How many steps a row takes to slide in or out.
    public const int SlideSteps = 81;
    /// Seconds from one row's start to the next one's.
    const float RowDelay = 0.06f;

    public GUITexture header;
    public GUITexture[] rowPictures;
    public GUIText[] rowTexts;

    /// All zeros without a difficulty.
    public static int[] Load(TPGameMode mode)
    {
        var records = new int[RowCount];
        for (int i = 0; mode != TPGameMode.None && i < RowCount; i++)
            records[i] = PlayerPrefs.GetInt(TPSaveKeys.ModeRecord(mode, i + 1));
        return records;
    }

    public static void Save(TPGameMode mode, int[] records)
    {
        for (int i = 0; i < RowCount; i++)
            PlayerPrefs.SetInt(TPSaveKeys.ModeRecord(mode, i + 1), records[i]);
    }

    /// Enters a score above all that it equals or beats; the last record drops out. Answers its index, or -1. Nothing
    /// is no record, not even in an empty table.
    public static int Insert(int[] records, int score)
    {
        for (int index = 0; score > 0 && index < records.Length; index++)
        {
            if (score < records[index])
                continue;
            Array.Copy(records, index, records, index + 1, records.Length - 1 - index);
            records[index] = score;
            return index;
        }
        return -1;
    }

    /// A place that nobody has taken yet shows a dash.
    public void Show(int[] records)
    {
        for (int i = 0; i < RowCount; i++)
            rowTexts[i].text = records[i] > 0 ? records[i].ToString(CultureInfo.InvariantCulture) : "-";
    }

    /// Sets the rows sliding one after the other, the lowest first. `step` is in pixels downward.
    public IEnumerator SlideRows(MonoBehaviour host, float step)
    {
        for (int i = RowCount - 1; i >= 0; i--)
        {
            host.StartCoroutine(TPScreenMotion.SlideRow(rowPictures[i], rowTexts[i], SlideSteps, step));
            yield return new WaitForSeconds(RowDelay);
        }
    }

    public IEnumerator SlideHeader(float step) => TPScreenMotion.SlideRow(header, null, SlideSteps, step);
}
