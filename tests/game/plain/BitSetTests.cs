using System.Collections.Generic;
using NUnit.Framework;

[TestFixture]
public class BitSetTests
{
    [Test]
    public void HandsOutIdsFromTheWordThatWasFreedFirst()
    {
        var ids = new TPBitSet();
        for (int id = 0; id < 64; id++)
            Assert.AreEqual(id, ids.Allocate());
        ids.Free(40);
        ids.Free(5);
        Assert.AreEqual(new[] { 40, 5, 64 }, new[] { ids.Allocate(), ids.Allocate(), ids.Allocate() });
    }

    [Test]
    public void TrimDropsOnlyWhollyFreeTopWords()
    {
        var ids = new TPBitSet();
        ids.TakeRange(5, 3);
        ids.Take(70);
        Assert.IsFalse(ids.Trim());
        Assert.AreEqual(96, ids.Capacity());

        ids.Free(70);
        Assert.IsTrue(ids.Trim());
        Assert.AreEqual(32, ids.Capacity());
        Assert.AreEqual(3, ids.AllocatedCount());
    }

    [Test]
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
                    Assert.IsTrue(id < capacity || taken.Count == capacity, "grew although an id was free");
                    taken.Add(id, true);
                    break;
                case 1:
                    Assert.AreEqual(!taken.ContainsKey(id), ids.Take(id));
                    taken[id] = true;
                    break;
                case 2:
                    ids.Trim();
                    break;
                default:
                    Assert.AreEqual(taken.Remove(id), ids.Free(id));
                    break;
            }
            Assert.AreEqual(taken.Count, ids.AllocatedCount());
        }
    }
}
