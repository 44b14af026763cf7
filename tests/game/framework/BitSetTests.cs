using System.Collections.Generic;

public class BitSetTests : ScriptTest
{
    public void HandsOutIdsFromTheWordThatWasFreedFirst()
    {
        var ids = new TPBitSet();
        for (int id = 0; id < 64; id++)
            Check.Equal(id, ids.Allocate());
        ids.Free(40);
        ids.Free(5);
        Check.Equal(new[] { 40, 5, 64 }, new[] { ids.Allocate(), ids.Allocate(), ids.Allocate() });
    }

    public void TrimDropsOnlyWhollyFreeTopWords()
    {
        var ids = new TPBitSet();
        ids.TakeRange(5, 3);
        ids.Take(70);
        Check.False(ids.Trim());
        Check.Equal(96, ids.Capacity());

        ids.Free(70);
        Check.True(ids.Trim());
        Check.Equal(32, ids.Capacity());
        Check.Equal(3, ids.AllocatedCount());
    }

    public void AgreesWithAPlainSetUnderRandomUse()
    {
        var random = new System.Random(7);
        var ids = new TPBitSet();
        var taken = new Dictionary<int, bool>();
        ids.Reset(70);
        for (int step = 0; step < 20000; step++)
        {
            int id = random.Next(200);
            switch (random.Next(8))
            {
                case 0:
                    int capacity = ids.Capacity();
                    id = ids.Allocate();
                    Check.True(id < capacity || taken.Count == capacity, "growing only when full");
                    taken.Add(id, true);
                    break;
                case 1:
                    Check.Equal(!taken.ContainsKey(id), ids.Take(id));
                    taken[id] = true;
                    break;
                case 2:
                    ids.Trim();
                    break;
                default:
                    Check.Equal(taken.Remove(id), ids.Free(id));
                    break;
            }
            Check.Equal(taken.Count, ids.AllocatedCount());
        }
    }
}
