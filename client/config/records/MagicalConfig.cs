namespace Kestrun.Config;

/// <summary>Something that changes how a player looks: a garment, a weapon, wings, a mount.</summary>
public sealed class MagicalConfig : KxConfig
{
    public int id;

    /// <summary>One of <see cref="MagicType"/>.</summary>
    public int showType;

    public int exprType;
    public int profession;
    public int model1;
    public int model2;
    public int effectId1;
    public int effectId2;
    public int multipleNumber;
    public int[]? passengerModel;
}

public static class MagicType
{
    public const int FASHION = 10;
    public const int WEAPON = 11;
    public const int MAGIC = 12;
    public const int FOOT_ARR = 13;
    public const int GOD = 14;
    public const int FOOT = 15;
    public const int WING = 16;
    public const int PET = 20;
    public const int RIDE = 21;
    public const int DEFENSE = 22;
    public const int GUARD = 98;
}
