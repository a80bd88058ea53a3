namespace Kestrun.Config;

public sealed class BehitEffectConfig : KxConfig
{
    public int id;
    [RowOf(ResourceDefine.EffectCfg)]
    public int effectId;
    public ModelMaterialType targetMaterialType;
    [RowOf(ResourceDefine.EffectCfg)]
    public int[]? makeEffectId;
}

public enum ModelMaterialType
{
    Default = 0,
    Body = 1,
    Rock = 2,
    Metal = 3,
    Wood = 4,
}
