using System;

public delegate void TPNodeRemoved(TPLinkList list, TPNode node);

/// Negative when `a` belongs before `b`, zero when they are equal, positive when it belongs after.
public delegate int TPNodeCompare(TPNode a, TPNode b);

/// A doubly linked list that can keep its nodes in order and reports every removal.
/// Null arguments change nothing. A node added while it is in another list is removed from that one first.
public sealed class TPLinkList : IDisposable
{
    public TPNodeRemoved onRemove;
    /// The order kept by `AddSorted` and `Resort`.
    public TPNodeCompare compare;

    int count;

    public TPNode head { get; private set; }
    public TPNode tail { get; private set; }

    public int Count() => count;

    public void AddFirst(TPNode node)
    {
        if (Adopt(node))
            LinkAfter(null, node);
    }

    public void AddLast(TPNode node)
    {
        if (Adopt(node))
            LinkAfter(tail, node);
    }

    /// Places the node after every node equal to it; one that is in the list already only moves to its place.
    public void AddSorted(TPNode node)
    {
        AddLast(node);
        Resort(node);
    }

    public void Insert(TPNode after, TPNode node)
    {
        if (Owns(after) && Adopt(node))
            LinkAfter(after, node);
    }

    /// Moves one node to its place, never past an equal one. The others are taken to be in order.
    public void Resort(TPNode node)
    {
        if (compare == null || !Owns(node))
            return;
        TPNode before = node.prev;
        while (before != null && compare(before, node) > 0)
            before = before.prev;
        if (before == node.prev)
        {
            for (TPNode later = node.next; later != null && compare(later, node) < 0; later = later.next)
                before = later;
        }
        Unlink(node);
        LinkAfter(before, node);
    }

    /// Moves all nodes of another list to the end of this one, without reporting or sorting them.
    public void AddList(TPLinkList other) => Splice(other, tail);

    public void InsertList(TPLinkList other, TPNode after)
    {
        if (Owns(after))
            Splice(other, after);
    }

    /// A node of another list is removed from that list instead.
    public void Remove(TPNode node)
    {
        if (!Owns(node))
        {
            node?.Release();
            return;
        }
        Disown(node);
        onRemove?.Invoke(this, node);
    }

    public void Clear()
    {
        while (head != null)
            Remove(head);
    }

    /// Frees every node without reporting it.
    public void Dispose()
    {
        while (head != null)
            Disown(head);
    }

    public void MoveToList(TPLinkList other, TPNode node)
    {
        if (other == null)
            return;
        Remove(node);
        other.AddLast(node);
    }

    public void MoveToListAfter(TPLinkList other, TPNode after, TPNode node)
    {
        if (other == null || after == null)
            return;
        Remove(node);
        other.Insert(after, node);
    }

    /// The first node whose payload equals the value.
    public TPNode Find(object value) => FindFirst(data => Equals(value, data));

    /// The first node whose payload is this very object.
    public TPNode FindSame(object value) => FindFirst(data => ReferenceEquals(value, data));

    TPNode FindFirst(Predicate<object> matches)
    {
        TPNode node = head;
        while (node != null && !matches(node.data))
            node = node.next;
        return node;
    }

    bool Owns(TPNode node) => node != null && node.list == this;

    /// Becomes the node's owner; false when there is nothing to link.
    bool Adopt(TPNode node)
    {
        if (node == null || node.list == this)
            return false;
        node.Release();
        node.list = this;
        count++;
        return true;
    }

    void Disown(TPNode node)
    {
        Unlink(node);
        node.list = null;
        count--;
    }

    void Splice(TPLinkList other, TPNode after)
    {
        if (other == null || other == this)
            return;
        while (other.head != null)
        {
            TPNode node = other.head;
            other.Disown(node);
            Adopt(node);
            LinkAfter(after, node);
            after = node;
        }
    }

    /// A null `before` makes the node the head.
    void LinkAfter(TPNode before, TPNode node)
    {
        TPNode after = before != null ? before.next : head;
        Join(before, node);
        Join(node, after);
    }

    void Unlink(TPNode node)
    {
        Join(node.prev, node.next);
        node.prev = node.next = null;
    }

    /// Makes two nodes neighbours; null stands for the end of the list.
    void Join(TPNode first, TPNode second)
    {
        if (first != null)
            first.next = second;
        else
            head = second;

        if (second != null)
            second.prev = first;
        else
            tail = first;
    }
}
