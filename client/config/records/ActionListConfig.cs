namespace Kestrun.Config;

/// <summary>All actions of a model, by name. An action says what happens while the model plays a motion.</summary>
[RowOf(ResourceDefine.ModelCfg)]
public sealed class ActionListConfig : KxListConfig<ActionConfig>
{
    public readonly Dictionary<string, ActionConfig> actionDic = [];

    public ActionConfig? GetActionCfg(string name) => actionDic.GetValueOrDefault(name);

    protected override void AddRow(ActionConfig row)
    {
        if (string.IsNullOrEmpty(row.name))
            return;
        if (!actionDic.TryAdd(row.name, row))
            LogHelper.Warning($"frame_action: a model has the action {row.name} twice; the first one counts");
    }
}

/// <summary>An action: the hits, sounds, effects and other events that happen while a model plays a motion.</summary>
public sealed class ActionConfig : KxConfig
{
    public string? name;
    public int loops;
    /// <summary>
    /// True if the action hits each target only once. Otherwise each of its check boxes can hit the target again.
    /// </summary>
    public bool isCheckOneTime;
    public CheckBoxStruct[]? checkBox;
    public AudioStruct[]? audios;
    public HitBoxStruct[]? hitBox;
    public ShakeStruct[]? screenVibration;
    public BlurStruct[]? radialBlur;
    public FlickWhiteStruct[]? flickWhite;
    public EffectStruct[]? actionEffect;
    public OffsetStruct[]? offset;
    public WeaponHideStruct[]? weaponHide;
    public BulletStruct[]? bullet;
}
