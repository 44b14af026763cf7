using System.Collections;
using System.Globalization;
using VexilEngine;

/// The records of the difficulty just played, which drop in when the game is over. A score that ranks is stored, sent
/// to the leaderboard and stamped with a star.
public class TPRecordPanel : MonoBehaviour
{
    const long EasyLeaderboard = 7001;
    const long NormalLeaderboard = 7002;
    const long HardLeaderboard = 7003;

    // In pixels.
    const float SlideStep = 3.6f;
    const float RowHeight = 27;
    const float StampShift = 2;
    /// Where the stamp starts for the first row, before it shrinks into place.
    static readonly Rect StampStart = new Rect(-10, 200, 136, 132);
    static readonly Color HighlightColour = new Color(0.75f, 0.75f, 0.3f, 1);

    public TPRecordTable table;
    /// The score just reached, which the table has only if it ranks. It takes the place of the display's.
    public GUIText scoreText;
    /// Easy, normal and hard.
    public Texture2D[] headerPictures;
    /// The stamp.
    public GUITexture marker;
    public AudioClip recordSound;

    void Awake() => useGUILayout = false;

    IEnumerator Start()
    {
        scoreText.text = TPGameState.score.ToString(CultureInfo.InvariantCulture);
        scoreText.enabled = true;
        TPGameMode mode = TPFrontEndMenu.gameMode;
        int[] records = TPRecordTable.Load(mode);
        table.Show(records);
        if (mode != TPGameMode.None)
            table.header.texture = headerPictures[mode - TPGameMode.Easy];
        table.header.enabled = true;
        table.rowPictures.SetEnabled(true);
        table.rowTexts.SetEnabled(true);

        // Stored before the rows move, so that leaving at once loses no record.
        int index = TPRecordTable.Insert(records, TPGameState.score);
        if (index >= 0 && mode != TPGameMode.None)
            SaveRecords(mode, records);

        yield return StartCoroutine(table.SlideRows(this, SlideStep));
        StartCoroutine(table.SlideHeader(SlideStep));
        if (index < 0)
            yield break;

        table.Show(records);
        table.rowPictures[index].color = HighlightColour;
        yield return new WaitForSeconds(1);
        ZoomMarker(index);
    }

    static void SaveRecords(TPGameMode mode, int[] records)
    {
        Parlane.SubmitHighScore(TPGameState.score, mode.Choose(EasyLeaderboard, NormalLeaderboard, HardLeaderboard));
        TPRecordTable.Save(mode, records);
    }

    void ZoomMarker(int index)
    {
        TPSoundBank.Play(recordSound);
        marker.pixelInset = StampStart;
        marker.MoveBy(0, -RowHeight * index);
        marker.color = TPPictures.Opacity(0);
        marker.enabled = true;
        this.Frames(20, () => marker.Grow(-StampShift));
        this.Frames(40, () => marker.AddAlpha(0.0125f));
    }
}
