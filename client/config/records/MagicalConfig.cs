namespace Kestrun.Config;

/// <summary>Something that changes how a player looks: a garment, a weapon, wings, a mount.</summary>
public sealed class MagicalConfig : KxConfig
{
    [OwnKey]
    public int id;

    /// <summary>One of <see cref="MagicType"/>.</summary>
    public int showType;

    public int exprType;
    [RowOf(ResourceDefine.PlayerCfg)]
    public int profession;
    [RowOf(ResourceDefine.ModelCfg)]
    public int model1;
    [RowOf(ResourceDefine.ModelCfg)]
    public int model2;
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectId1;
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectId2;
    public int multipleNumber;
    [RowOf(ResourceDefine.ModelCfg)]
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
