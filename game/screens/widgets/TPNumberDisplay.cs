using System.Collections;
using VexilEngine;

/// Five record rows that drop into view one after the other. The level supplies their texts.
public class TPNumberDisplay : MonoBehaviour
{
    const int RowCount = 5;
    const int SlideSteps = 801;
    /// In pixels.
    const float SlideStep = 0.3f;
    static readonly Vector2 BarSize = new Vector2(120, 25);

    public GUITexture[] rowBars;
    public GUIText[] rowTexts;

    /// The stored records, the best first.
    public readonly int[] values = new int[RowCount];

    /// The index at which the last game's score was entered, or -1.
    public int EnteredRank { get; private set; } = -1;

    IEnumerator Start()
    {
        for (int i = 0; i < RowCount; i++)
            values[i] = PlayerPrefs.GetInt(TPSaveKeys.RecordScore(i + 1));
        if (TPGameState.newResult)
            EnterScore();
        TPGameState.newResult = false;

        for (int i = RowCount - 1; i >= 0; i--)
        {
            Rect inset = rowBars[i].pixelInset;
            rowBars[i].pixelInset = new Rect(inset.x, inset.y, BarSize.x, BarSize.y);
            StartCoroutine(TPScreenMotion.SlideRow(rowBars[i], rowTexts[i], SlideSteps, SlideStep));
            yield return new WaitForSeconds(0.3f);
        }
    }

    void EnterScore()
    {
        if (TPGameState.score <= values[RowCount - 1])
            return;
        EnteredRank = TPRecordTable.Insert(values, TPGameState.score);
        for (int i = EnteredRank; i < RowCount; i++)
            PlayerPrefs.SetInt(TPSaveKeys.RecordScore(i + 1), values[i]);
    }
}
