using System;

/// Hands out small ids and takes them back, one bit per id. It grows by 32 ids at a time, and only when none is free.
public sealed class TPBitSet
{
    const int IdsPerWord = 32;
    const uint AllFree = uint.MaxValue;

    /// A set bit is a free id.
    uint[] words = new uint[0];
    /// The words whose ids exist; any further ones are a reserve.
    int usedWords;
    int freeCount;
    /// A used word with a free id, while there is one. Ids come from it until it runs empty.
    int hint;

    public int AllocatedCount() => IdsPerWord * usedWords - freeCount;

    public int Capacity() => IdsPerWord * words.Length;

    public int Allocate()
    {
        if (freeCount == 0)
            UseWords(usedWords + 1);
        int id = IdsPerWord * hint;
        while (!IsFree(id))
            id++;
        Take(id);
        return id;
    }

    /// False when the id was not allocated.
    public bool Free(int id)
    {
        if (id < 0 || WordOf(id) >= usedWords || IsFree(id))
            return false;
        words[WordOf(id)] |= BitOf(id);
        if (freeCount == 0)
            hint = WordOf(id);
        freeCount++;
        return true;
    }

    /// Allocates a given id; false when it was allocated already.
    public bool Take(int id)
    {
        if (id < 0)
            throw new ArgumentOutOfRangeException(nameof(id));
        if (WordOf(id) >= usedWords)
            UseWords(WordOf(id) + 1);
        if (!IsFree(id))
            return false;
        words[WordOf(id)] &= ~BitOf(id);
        freeCount--;
        if (words[hint] == 0)
            FindFreeWord();
        return true;
    }

    /// Allocates every id of a range, whether free or not.
    public bool TakeRange(int start, int count)
    {
        for (int id = start; id < start + count; id++)
            Take(id);
        if (count > 0)
            Recount();
        return true;
    }

    /// Drops the words at the top whose ids are all free; false when there were none.
    public bool Trim()
    {
        int kept = words.Length;
        while (kept > 0 && words[kept - 1] == AllFree)
            kept--;
        if (kept == words.Length)
            return false;
        Resize(kept);
        usedWords = kept;
        Recount();
        return true;
    }

    /// Frees everything and reserves room for a number of ids.
    public void Reset(int reservedIds)
    {
        Resize(0);
        Resize((reservedIds + IdsPerWord - 1) / IdsPerWord);
        usedWords = freeCount = hint = 0;
    }

    static int WordOf(int id) => id / IdsPerWord;

    static uint BitOf(int id) => 1u << (id % IdsPerWord);

    static int CountBits(uint word)
    {
        int count = 0;
        for (; word != 0; word &= word - 1)
            count++;
        return count;
    }

    bool IsFree(int id) => (words[WordOf(id)] & BitOf(id)) != 0;

    void Resize(int wordCount)
    {
        int oldCount = words.Length;
        Array.Resize(ref words, wordCount);
        for (int i = oldCount; i < wordCount; i++)
            words[i] = AllFree;
    }

    void UseWords(int wordCount)
    {
        if (wordCount > words.Length)
            Resize(wordCount);
        usedWords = wordCount;
        Recount();
    }

    /// Counts the free ids and points the hint at the last word that has one.
    void Recount()
    {
        freeCount = hint = 0;
        for (int i = 0; i < usedWords; i++)
        {
            freeCount += CountBits(words[i]);
            if (words[i] != 0)
                hint = i;
        }
    }

    void FindFreeWord()
    {
        hint = 0;
        while (freeCount > 0 && words[hint] == 0)
            hint++;
    }
}
