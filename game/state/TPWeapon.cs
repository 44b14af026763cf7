/// The hero's three weapons.
public enum TPWeapon
{
    /// Both guns straight ahead.
    Twin = 1,
    /// The same guns, held apart.
    Spread = 2,
    /// Charges that grow when they are hit again.
    Lob = 3,
}
