namespace Kestrun.Config;

/// <summary>Those of the game's parameters that name rows of tables, for whoever checks them.</summary>
public sealed class ParameterConfig : KxConfig
{
    [RowOf(ResourceDefine.WorldCfg)]
    public int newBiewMapId;
    [RowOf(ResourceDefine.EffectCfg)]
    public int clickGroundEffect;

    /// <summary>One for each kind of entity, joined by "-".</summary>
    [RowOf(ResourceDefine.ModelCfg)]
    public string? defaultModelIDs;
    [RowOf(ResourceDefine.ModelCfg)]
    public int defaultBossID;
    [RowOf(ResourceDefine.ModelCfg)]
    public int defaultMountID;
    [RowOf(ResourceDefine.ModelCfg)]
    public int defaultMagicID;
}
