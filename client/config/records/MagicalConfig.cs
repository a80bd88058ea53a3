namespace Kestrun.Config;

/// <summary>An item that changes how a player looks: clothes, a weapon, wings, a mount.</summary>
public sealed class MagicalConfig : KxConfig
{
    [OwnKey]
    public int id;

    /// <summary>The slot for the item, which is one of the constants in <see cref="MagicType"/>.</summary>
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

    // Bonuses for the player who wears the item: more attack, more health, and the percentage by which the player's
    // health recovers faster outside fights.
    public int moreAttack;
    public int moreLife;
    public int moreRecovery;
}

/// <summary>
/// The slots for items that change how a player looks. A player wears one item in each slot. An item in a slot without
/// a comment can have a model that follows the player, depending on the column "exprType".
/// </summary>
public static class MagicType
{
    /// <summary>The item's two models are the head and the body.</summary>
    public const int FASHION = 10;
    /// <summary>The item's two models are for the left and the right hand.</summary>
    public const int WEAPON = 11;
    public const int MAGIC = 12;
    public const int FOOT_ARR = 13;
    public const int GOD = 14;
    public const int FOOT = 15;
    public const int WING = 16;
    /// <summary>The item changes how the player's pet looks.</summary>
    public const int PET = 20;
    /// <summary>The item is a mount that the player can ride.</summary>
    public const int RIDE = 21;
    /// <summary>The item's model stays beside its owner instead of behind.</summary>
    public const int DEFENSE = 22;
    /// <summary>
    /// The item's model stays beside its owner too, but at the distance of the parameter "guardFollow".
    /// </summary>
    public const int GUARD = 98;
}
