using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Which changed properties a set hands to the scripts.</summary>
public enum PropNotifyType
{
    NEVER = 0,
    ALL = 1,
    /// <summary>Those that the parameter "entityPropNotify" names for the kind of entity.</summary>
    PART = 2,
}

/// <summary>An attack that counted when it was made.</summary>
public readonly record struct CacheSkillData(
    long hitID, long behitID, int skillID, int skillLvl, int seed, float hurtRate);

/// <summary>The properties of an entity, by name. One that nobody has set yet is made at the first question.</summary>
public sealed partial class PropData() : KxData(DataDefine.Prop, true, false)
{
    private readonly Dictionary<string, PropBaseData> mPropDic = [];
    private readonly List<CacheSkillData> mCacheList = [];

    public override void OnCreate()
    {
        base.OnCreate();
        Link(PropDefine.hp, PropDefine.hpMax);
        Link(PropDefine.shield, PropDefine.shieldMax);
    }

    public override void Destroy()
    {
        mCacheList.Clear();
        mPropDic.Clear();
        mAysnList.Clear();
        base.Destroy();
    }

    /// <summary>Its properties have told of their changes already, and there are many.</summary>
    public override void Loop() => OnNotify();

    /// <returns>None only for an empty name.</returns>
    public PropBaseData? GetProp(string? name)
    {
        if (string.IsNullOrEmpty(name))
            return null;
        if (!mPropDic.TryGetValue(name, out PropBaseData? prop))
        {
            mPropDic.Add(name, prop = new PropBaseData(name, scene.GetRow<PropsTypeConfig>(ResourceDefine.PropsType, name)));
            AddData(prop);
        }
        return prop;
    }

    /// <summary>What another property limits stays below it.</summary>
    /// <returns>None when there is no value.</returns>
    public PropBaseData? SetProp(string name, object? value)
    {
        if (value is null || GetProp(name) is not { } prop)
            return null;
        if (prop.maxRelativeKey.Length > 0)
        {
            long cap = GetLongTotal(prop.maxRelativeKey);
            prop.value = value;
            prop.value = Math.Min(prop.GetLongValue(), cap);
        }
        else
            prop.value = value;
        if (prop.isNeedAysn)
            SetAsyn();
        return prop;
    }

    /// <summary>The server tells of somebody's life, with all that his buffs do to it.</summary>
    public void Hear(string name, object value)
    {
        ClearVar(name);
        SetProp(name, value)!.isTold = true;
    }

    /// <summary>
    /// From its first word on the server tells of each change. Buffs make none here, then: whether that word holds them already nobody
    /// could say, for they and their heartbeats come before it or after it.
    /// </summary>
    public bool IsTold(string name) => parent is EntityData { isLed: true } entity && entity.coreProp.GetProp(name) is { isTold: true };

    /// <summary>Takes over many properties. Life comes last, so that it meets its new maximum.</summary>
    public void Parse(Dictionary<string, object?>? props)
    {
        if (props is null)
            return;
        object? hp = null, shield = null;
        foreach (var (name, value) in props)
        {
            if (value is null)
                LogHelper.Error($"key = {name} is null");
            else if (name == PropDefine.hp)
                hp = value;
            else if (name == PropDefine.shield)
                shield = value;
            else
                SetProp(name, value);
        }
        SetProp(PropDefine.shield, shield);
        SetProp(PropDefine.hp, hp);
    }

    public int GetIntProp(string name, bool withVariation) =>
        GetProp(name) is { } prop ? withVariation ? prop.GetIntTotal() : prop.GetIntValue() : 0;

    public float GetFloatProp(string name, bool withVariation) =>
        GetProp(name) is { } prop ? withVariation ? prop.GetFloatTotal() : prop.GetFloatValue() : 0;

    public long GetLongProp(string name) => GetProp(name)?.GetLongValue() ?? 0;

    /// <summary>With variation, and never below 0: for maxima, which buffs may change.</summary>
    public long GetLongTotal(string name) => Math.Max(0, GetProp(name)?.GetLongTotal() ?? 0);

    public bool GetBoolProp(string name) => GetProp(name)?.GetBoolValue() ?? false;
    public string GetStringProp(string name) => GetProp(name)?.GetStringValue() ?? "";

    [Given] public float GetVar(string name) => GetProp(name)?.variation ?? 0;

    public void ClearVar(string name)
    {
        if (GetProp(name) is { } prop)
            prop.variation = 0;
    }

    /// <summary>
    /// Adds to what is there of life or shield; to all other properties as a variation. A higher maximum fills up what
    /// it limits. Who is alive doesn't die of it when that is over. Nothing that is added raises the dead.
    /// </summary>
    /// <returns>The change that was really made.</returns>
    public float AddVar(string name, float value)
    {
        if (GetProp(name) is not { } prop)
            return 0;
        value = MathF.Ceiling(value);
        long step = (long)value;
        if (prop.maxRelativeKey.Length > 0)
        {
            long before = prop.GetLongValue();
            if (before == 0 && name == PropDefine.hp)
                return 0;
            long after = Math.Max(0, Math.Min(before + step, GetLongTotal(prop.maxRelativeKey)));
            prop.value = after;
            return after - before;
        }

        prop.variation += value;
        if (prop.minRelativeKey.Length > 0 && GetProp(prop.minRelativeKey) is { } limited)
        {
            bool isLife = name == PropDefine.hpMax;
            long before = limited.GetLongValue(), gain = !isLife && step >= 1 ? 2 * step : step;
            long after = isLife ? Math.Max(before + gain, 1) : before + gain;
            if (!isLife || before > 0)
                limited.value = Math.Max(0, Math.Min(after, GetLongTotal(name)));
        }
        return value;
    }

    [Given]
    public void AddAttack(long hitId, long behitId, int skillId, int skillLvl, int seed, float hurtRate)
    {
        mCacheList.Add(new(hitId, behitId, skillId, skillLvl, seed, hurtRate));
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"[ cache ] {hitId} attack {behitId},skill = {skillId}");
    }

    public override string ToStr() => $"\t{id} 's prop";

    private void Link(string limited, string maximum)
    {
        SetProp(limited, 0);
        SetProp(maximum, 0);
        GetProp(limited)!.maxRelativeKey = maximum;
        GetProp(maximum)!.minRelativeKey = limited;
    }
}
