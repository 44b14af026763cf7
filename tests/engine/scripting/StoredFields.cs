using System;
using System.Collections.Generic;
using VexilEngine;

// Scripts for the tests of stored fields.

public class StoredBase : MonoBehaviour
{
    public int inherited = 1;
    private int privateInBase = 99;
}

[SerializePrivateVariables]
public class StoredLayout : StoredBase
{
    public enum Small : byte { Three = 3 }

    public enum Odd : short { One = 1 }

    public static int notStatic = 99;
    public readonly int notReadOnly = 99;
    [NonSerialized] public int notMarked = 99;
    public long notLong = 99;
    public double[] notDoubles = { 99 };
    public Dictionary<int, int> notOtherGenerics = new Dictionary<int, int>();
    public Keyframe notOtherStructs;
    public Odd notOddEnums = Odd.One;

    private bool flag = true;
    public int number = 2;
    public Small small = Small.Three;
    public bool[] flags = { true, false, true, false, true };
    public List<Vector3> points = new List<Vector3>(8) { Vector3.zero, Vector3.zero, Vector3.forward };
    public Matrix4x4 matrix = new Matrix4x4 { m01 = 1 };
    public string text = "abcde";
    public string missing;
}

[Serializable]
public class Ping
{
    public int value = 1;
    public Ping notOwnClass;
    public Pong pong;
}

[Serializable]
public class Pong
{
    public Ping ping;
}

public class Till : MonoBehaviour
{
    public List<int> coins = new List<int>();
}

public class EndlessNesting : MonoBehaviour
{
    public Ping ping;
}

[Serializable]
public class Cargo
{
    public string label;
    public Transform anchor;
}

public class Hold : MonoBehaviour
{
    [SerializeField] internal double weight;
    public Color tint;
    public LayerMask layers;
    public string[] names;
    public List<Hold> peers;
    public Cargo single;
    public List<Cargo> cargo;
    public GameObject outside;
}

[Serializable]
public class Token
{
    public long notStored;
}

[Serializable]
public class Purse
{
    public Token token;
    public bool isOpen;
}

public class Pocket : MonoBehaviour
{
    public Token[] tokens;
}

public class Bag : MonoBehaviour
{
    public Purse[] purses;
}

[Serializable]
public class Cell
{
    public Maze exit;
    public List<Cell> near = new List<Cell>();
}

/// A hall whose cells all know each other, and a corridor that leads from there to the exit. Its last cell but one has a
/// side door, without which the exit would be too far.
public class Maze : MonoBehaviour
{
    public List<Cell> entrances = new List<Cell>();

    public Maze()
    {
        for (int i = 0; i < 7; i++) entrances.Add(new Cell());
        foreach (Cell cell in entrances) cell.near.AddRange(entrances);

        var sideDoor = new Cell { near = { new Cell { exit = this } } };
        Cell corridor = sideDoor;
        for (int i = 0; i < 6; i++) corridor = new Cell { near = { corridor } };
        entrances[0].near.Add(corridor);
        entrances.Add(sideDoor);
    }
}

[Serializable]
public class Harpoon : Cargo
{
    public int barbs = 1;
    public Transform rope;
}

[Serializable]
public class Room
{
    public string name;
    public List<Room> doors = new List<Room>();
}

public class Ship : MonoBehaviour
{
    public Ship leader;
    public Cargo inHand = new Cargo();
    public List<Cargo> hold = new List<Cargo>();
    public Room[] rooms;

    public Ship()
    {
        leader = this;
        hold.Add(inHand);
    }
}

/// Its cannon aims with what the fields hold at first. Both sights are one at first.
public class Gunboat : MonoBehaviour
{
    [Serializable]
    public class Sight
    {
        public int angle = 1;
        [NonSerialized] public string maker = "none";
    }

    public Sight sight = new Sight { maker = "Lens" };
    public Sight spare;
    public List<int> ranges = new List<int> { 5 };
    public Sight[] more;

    private readonly Action aim;

    public Gunboat()
    {
        spare = sight;
        more = new[] { sight, new Sight() };
        Sight passedOn = sight;
        List<int> list = ranges;
        aim = () => list.Add(++passedOn.angle);
    }

    public void Aim() => aim();
}

public class Sailor : MonoBehaviour
{
    public enum Rank { Cook, Mate }

    public int berth;
    public Rank rank;
    public Transform hammock;
    public Cargo[] chests;
}

public class SailorWithOtherCode : MonoBehaviour
{
    public int berth;
    public int rank;
    public GameObject hammock;
    public List<Cargo> chests;
    private int yarns;

    private void Update() => yarns++;
}

public class SailorInOtherOrder : MonoBehaviour
{
    public Sailor.Rank rank;
    public int berth;
    public Transform hammock;
    public Cargo[] chests;
}

public class SailorWithOtherNumbers : MonoBehaviour
{
    public float berth;
    public Sailor.Rank rank;
    public Transform hammock;
    public Cargo[] chests;
}

public class SailorWithOtherCargo : MonoBehaviour
{
    [Serializable]
    public class Cargo
    {
        public string label;
        public int weight;
    }

    public int berth;
    public Sailor.Rank rank;
    public Transform hammock;
    public Cargo[] chests;
}

public class StoredFieldTests : ScriptTest
{
    public void ArraysOfTheShortestElementsSurviveAtTheVeryEnd()
    {
        Pocket pocket = Spawn<Pocket>();
        pocket.tokens = new Token[8];
        Check.Equal(8, ((Pocket)Instantiate(pocket)).tokens.Length);

        Bag bag = Spawn<Bag>();
        bag.purses = new Purse[8];
        Check.Equal(8, ((Bag)Instantiate(bag)).purses.Length);
    }

    public void ACloneGetsEveryFieldAndItsOwnReferences()
    {
        Hold source = Spawn<Hold>(), child = Spawn<Hold>(source.transform);
        source.weight = 0.1;
        source.tint = Color.red;
        source.layers.value = 5;
        source.names = new[] { "π", null };
        source.peers = new List<Hold> { child, null, source };
        source.cargo = new List<Cargo> { new Cargo { label = "ore", anchor = child.transform }, null };
        source.single = new Cargo();
        source.outside = gameObject;

        var clone = (Hold)Instantiate(source);
        Transform clonedChild = clone.transform.GetChild(0);
        Check.True(clone.weight == 0.1 && clone.tint.Equals(Color.red) && clone.layers.value == 5);
        Check.Equal("π,", string.Join(",", clone.names));
        Check.True(clone.peers[0].transform == clonedChild && clone.peers[1] == null && clone.peers[2] == clone);
        Check.True(clone.cargo.Count == 2 && clone.cargo[0].label == "ore" && clone.cargo[0].anchor == clonedChild);
        Check.True(clone.single != null && clone.single != source.single && clone.outside == gameObject);
    }
    public void ACloneHoldsObjectsOfTheSameClassesThatKnowEachOtherInTheSameWay()
    {
        Ship source = Spawn<Ship>();
        Transform mast = Spawn<Hold>(source.transform).transform;
        source.inHand = new Harpoon { label = "long", barbs = 7, rope = mast };
        source.hold = new List<Cargo> { new Cargo { label = "ore" }, source.inHand };
        // All rooms have doors to all others, so that there are millions of ways through them.
        source.rooms = new Room[12];
        for (int i = 0; i < source.rooms.Length; i++)
            source.rooms[i] = new Room { name = i.ToString() };
        foreach (Room room in source.rooms)
            room.doors.AddRange(source.rooms);

        var clone = (Ship)Instantiate(source);
        var harpoon = (Harpoon)clone.inHand;
        Check.True(harpoon != source.inHand && harpoon.label == "long" && harpoon.barbs == 7);
        Check.True(harpoon.rope == clone.transform.GetChild(0) && ((Harpoon)source.inHand).rope == mast);
        Check.True(clone.hold.Count == 2 && clone.hold[0].label == "ore" && clone.hold[1] == harpoon);
        Check.True(clone.rooms[3] != source.rooms[3] && clone.rooms[3].name == "3");
        Check.True(clone.rooms[3].doors.Count == 12 && clone.rooms[3].doors[5] == clone.rooms[5]);
    }

    public void ACloneFillsWhatItsConstructorHasPassedOn()
    {
        Gunboat source = Spawn<Gunboat>();
        source.sight = new Gunboat.Sight { angle = 30 };
        source.ranges = new List<int> { 9 };
        var clone = (Gunboat)Instantiate(source);
        clone.Aim();
        Check.True(clone.sight.angle == 31 && clone.sight.maker == "Lens" && clone.ranges[1] == 31);
        Check.True(clone.spare.angle == 1 && clone.more[0] == clone.spare && source.sight.angle == 30);
    }

    public void ACloneKeepsNothingOfWhatItsOwnConstructorHasMade()
    {
        Ship source = Spawn<Ship>();
        source.leader = null;
        source.inHand = new Cargo { label = "net" };
        var clone = (Ship)Instantiate(source);
        Check.True(clone.leader == null && clone.inHand.label == "net" && clone.hold[0].label != "net");
    }
}
