using NUnit.Framework;

[TestFixture]
public class LinkListTests
{
    string removed;

    [SetUp]
    public void ForgetRemovals() => removed = "";

    /// One node per word, ordered by its first letter.
    TPLinkList ListOf(string words)
    {
        var list = new TPLinkList
        {
            compare = (a, b) => ((string)a.data)[0] - ((string)b.data)[0],
            onRemove = (owner, node) => removed += node.data,
        };
        foreach (string word in words.Split(' '))
            list.AddSorted(new TPNode(word));
        return list;
    }

    /// Reads the list backwards as well, so that every test checks both links and the count.
    static string Words(TPLinkList list)
    {
        string forward = "", backward = "";
        int count = 0;
        for (TPNode node = list.head; node != null; node = node.next, count++)
            forward += " " + node.data;
        for (TPNode node = list.tail; node != null; node = node.prev)
            backward = " " + node.data + backward;
        Assert.AreEqual(forward, backward);
        Assert.AreEqual(count, list.Count());
        return forward.Trim();
    }

    [Test]
    public void SortingKeepsEqualNodesInTheOrderTheyCame()
    {
        TPLinkList list = ListOf("c b1 a b2 d");
        Assert.AreEqual("a b1 b2 c d", Words(list));

        TPNode first = list.head;
        first.data = "c2";
        list.AddSorted(first);
        Assert.AreEqual("b1 b2 c2 c d", Words(list));
    }

    [Test]
    public void SplicingEmptiesTheOtherListWithoutReports()
    {
        TPLinkList list = ListOf("a b"), other = ListOf("x y");
        list.InsertList(other, list.head);
        list.AddList(ListOf("m"));
        list.AddList(list);
        Assert.AreEqual("a x y b m", Words(list));
        Assert.AreEqual("", Words(other));
        Assert.AreEqual("", removed);
    }

    [Test]
    public void NodesGoWhereTheyArePutAndAForeignAnchorPutsNothing()
    {
        TPLinkList list = ListOf("b d"), other = ListOf("x y");
        list.AddFirst(new TPNode("z"));
        list.Insert(list.Find("b"), new TPNode("c"));
        list.Insert(other.head, new TPNode("lost"));
        Assert.AreEqual("z b c d", Words(list));

        list.Resort(list.head);
        other.MoveToListAfter(list, list.head, other.tail);
        Assert.AreEqual("b y c d z", Words(list));
        Assert.AreEqual("x", Words(other));
        Assert.AreSame(list.head, list.FindSame(list.head.data));
        Assert.IsNull(list.FindSame(new string('b', 1)));
    }

    [Test]
    public void EveryRemovalIsReportedByTheOwnerButDisposalIsSilent()
    {
        TPLinkList list = ListOf("a b c"), other = ListOf("x y");
        list.Remove(other.Find("y"));
        list.MoveToList(other, list.Find("b"));
        list.Clear();
        Assert.AreEqual("x b", Words(other));
        other.Dispose();
        Assert.AreEqual("ybac", removed);
        Assert.AreEqual("", Words(other));
    }
}
