namespace Kestrun.Config;

/// <summary>
/// The effects of a buff. If a fighter gets the same buff repeatedly, the buff can have several layers. Each layer has
/// its own effects.
/// </summary>
public sealed class BuffEffectConfig : KxListConfig<BuffLayerEffectConfig>
{
    public readonly Dictionary<int, List<BuffLayerEffectConfig>> mEffectDic = [];

    public List<BuffLayerEffectConfig>? GetLayerConfig(int layer) => mEffectDic.GetValueOrDefault(layer);

    protected override void AddRow(BuffLayerEffectConfig row)
    {
        if (!mEffectDic.TryGetValue(row.layer, out List<BuffLayerEffectConfig>? effects))
        {
            effects = [];
            mEffectDic.Add(row.layer, effects);
        }

        effects.Add(row);
    }
}

public sealed class BuffLayerEffectConfig
{
    public int buffEffectId;
    public int layer;
    [Needed(Where = nameof(effectType), Is = BuffEffectType.SpeedUpCD)]
    public float heartbeat;

    /// <summary>The type of the effect, which is one of the constants in <see cref="BuffEffectType"/>.</summary>
    public int effectType;

    [Needed(Where = nameof(effectType), Is = BuffEffectType.SpeedUpCD)]
    [Needed(Where = nameof(effectType), Is = BuffEffectType.PropChange)]
    [Needed(Where = nameof(effectType), Is = BuffEffectType.PropChangeRevert)]
    [FormulaOf(Where = nameof(effectType), Is = BuffEffectType.PropChange, IsAssignment = true)]
    [FormulaOf(Where = nameof(effectType), Is = BuffEffectType.PropChangeRevert, IsAssignment = true)]
    [RowOf(ResourceDefine.MonsterCfg, Where = nameof(effectType), Is = BuffEffectType.CosPlay)]
    [RowOf(ResourceDefine.MonsterCfg, Where = nameof(effectType), Is = BuffEffectType.CosPlayProp)]
    [RowOf(ResourceDefine.BuffCfg, Where = nameof(effectType), Is = BuffEffectType.RemoveBuffID)]
    [RowOf(ResourceDefine.BuffCfg, Where = nameof(effectType), Is = BuffEffectType.DefBuffID)]
    [RowOf(ResourceDefine.ExpreCfg, Where = nameof(effectType), Is = BuffEffectType.ChangeSkill)]
    [RowOf(ResourceDefine.ExpreCfg, Where = nameof(effectType), Is = BuffEffectType.AddSkillPower)]
    [RowOf(ResourceDefine.ExpreCfg, Where = nameof(effectType), Is = BuffEffectType.ClearCD)]
    public string? effectValue1;

    [RowOf(ResourceDefine.ExpreCfg, Where = nameof(effectType), Is = BuffEffectType.ChangeSkill)]
    public string? effectValue2;
}

[Given]
public static class BuffEffectType
{
    public const int None = 0;
    public const int PropChange = 1;
    public const int PropChangeRevert = 2;
    public const int FireExpChange = 3;
    public const int FightExpChange = 4;
    public const int Stun = 5;
    public const int RemoveBuff = 6;
    public const int DefBuff = 7;
    public const int Endure = 8;
    public const int Invincible = 9;
    public const int CosPlay = 10;
    public const int CosPlayProp = 11;
    public const int Hide = 12;
    public const int ChangeSkill = 13;
    public const int SpeedUpCD = 14;
    public const int ClearCD = 15;
    public const int Frozen = 16;
    public const int AddSkillPower = 17;
    public const int LockMove = 18;
    public const int ForbidSprint = 19;
    public const int RemoveBuffID = 20;
    public const int DefBuffID = 21;
    public const int AddTypeSkillPower = 22;
}
