using VexilEngine;

/// A set of like objects that stand in the level from the start and are used in turn. An object is in play exactly
/// while its script is enabled.
public sealed class TPObjectRing<T> where T : Behaviour
{
    readonly T[] members;

    /// For a level that has no such objects.
    public TPObjectRing()
    {
        members = new T[0];
    }

    /// Finds the objects named by the prefix and a slot number.
    public TPObjectRing(string prefix, int count)
    {
        members = new T[count];
        for (int slot = 0; slot < count; slot++)
            members[slot] = TPScene.Find<T>(TPSaveKeys.Indexed(prefix, slot));
    }

    public int Count => members.Length;

    /// The slot whose turn it is.
    public int NextSlot { get; private set; }

    public int ActiveCount
    {
        get
        {
            int count = 0;
            foreach (T member in members)
                count += member.enabled ? 1 : 0;
            return count;
        }
    }

    /// The first that is not in play; null when all of them are.
    public T FirstFree => System.Array.Find(members, candidate => !candidate.enabled);

    public T this[int slot] => members[slot];

    /// Puts the next object into play. When it is still busy, it is simply moved.
    public T Launch(Vector3 position)
    {
        T member = members[NextSlot];
        NextSlot = (NextSlot + 1) % Count;
        return Place(member, position);
    }

    public T Launch(Vector3 position, Vector3 direction)
    {
        members[NextSlot].transform.Face(direction);
        return Launch(position);
    }

    /// Puts the first object that is not in play into play; null when all of them are.
    public T LaunchFree(Vector3 position)
    {
        T member = FirstFree;
        return member != null ? Place(member, position) : null;
    }

    public void ForEachActive(System.Action<T> action)
    {
        foreach (T member in members)
        {
            if (member != null && member.enabled)
                action(member);
        }
    }

    public void DisableAll() => ForEachActive(member => member.enabled = false);

    static T Place(T member, Vector3 position)
    {
        member.transform.position = position;
        member.enabled = true;
        return member;
    }
}
