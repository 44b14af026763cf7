using VexilEngine;

public class LinkListTests : ScriptTest
{
    string removed = "";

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
        Check.Equal(forward, backward);
        Check.Equal(count, list.Count());
        return forward.Trim();
    }

    public void SortingKeepsEqualNodesInTheOrderTheyCame()
    {
        TPLinkList list = ListOf("c b1 a b2 d");
        Check.Equal("a b1 b2 c d", Words(list));

        TPNode first = list.head;
        first.data = "c2";
        list.AddSorted(first);
        Check.Equal("b1 b2 c2 c d", Words(list));
    }

    public void SplicingEmptiesTheOtherListWithoutReports()
    {
        TPLinkList list = ListOf("a b"), other = ListOf("x y");
        list.InsertList(other, list.head);
        list.AddList(ListOf("m"));
        list.AddList(list);
        Check.Equal("a x y b m", Words(list));
        Check.Equal("", Words(other));
        Check.Equal("", removed);
    }

    public void NodesGoWhereTheyArePutAndAForeignAnchorPutsNothing()
    {
        TPLinkList list = ListOf("b d"), other = ListOf("x y");
        list.AddFirst(new TPNode("z"));
        list.Insert(list.Find("b"), new TPNode("c"));
        list.Insert(other.head, new TPNode("lost"));
        Check.Equal("z b c d", Words(list));

        list.Resort(list.head);
        other.MoveToListAfter(list, list.head, other.tail);
        Check.Equal("b y c d z", Words(list));
        Check.Equal("x", Words(other));
        Check.True(list.head == list.FindSame(list.head.data), "finding the same");
        Check.Equal(null, list.FindSame(new string('b', 1)));
    }

    public void EveryRemovalIsReportedByTheOwnerButDisposalIsSilent()
    {
        TPLinkList list = ListOf("a b c"), other = ListOf("x y");
        list.Remove(other.Find("y"));
        list.MoveToList(other, list.Find("b"));
        list.Clear();
        Check.Equal("x b", Words(other));
        other.Dispose();
        Check.Equal("ybac", removed);
        Check.Equal("", Words(other));
    }
}
