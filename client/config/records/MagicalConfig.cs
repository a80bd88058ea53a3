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
    [RowOf(ResourceDefine.ModelCfg, HasGaps = true)]
    public int[]? passengerModel;

    /// <summary>What it adds to its wearer's attack and life, and by how many percent faster this comes back in peace.</summary>
    public int moreAttack;
    public int moreLife;
    public int moreRecovery;
}

/// <summary>
/// Where something is worn: one thing at a time for each of these. Those without a note show their effects, and follow their
/// owner if the column "exprType" says so.
/// </summary>
public static class MagicType
{
    /// <summary>The models are head and body.</summary>
    public const int FASHION = 10;
    /// <summary>The models are those in the left and the right hand.</summary>
    public const int WEAPON = 11;
    public const int MAGIC = 12;
    public const int FOOT_ARR = 13;
    public const int GOD = 14;
    public const int FOOT = 15;
    public const int WING = 16;
    /// <summary>What a pet looks like.</summary>
    public const int PET = 20;
    public const int RIDE = 21;
    /// <summary>Stays beside its owner rather than behind him.</summary>
    public const int DEFENSE = 22;
    /// <summary>The same, at a distance of its own: the parameter "guardFollow".</summary>
    public const int GUARD = 98;
}
