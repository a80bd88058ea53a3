using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Which changed properties are sent to the scripts.</summary>
public enum PropNotifyType
{
    NEVER = 0,
    ALL = 1,
    /// <summary>Only the properties that the parameter "entityPropNotify" lists for the type of entity.</summary>
    PART = 2,
}

/// <summary>An attack, with the values that it had when it was made.</summary>
public readonly record struct CacheSkillData(
    long hitID, long behitID, int skillID, int skillLvl, int seed, float hurtRate);

/// <summary>The properties of an entity, by name. A property is created when it is needed for the first time.</summary>
public sealed partial class PropData() : KxData(DataDefine.Prop, isAtOnce: true, isUpNotify: false)
{
    private readonly Dictionary<string, PropBaseData> mPropDic = [];
    private readonly List<CacheSkillData> mCacheList = [];

    public override void OnCreate()
    {
        base.OnCreate();
        LinkMaximum(PropDefine.hp, PropDefine.hpMax);
        LinkMaximum(PropDefine.shield, PropDefine.shieldMax);
    }

    public override void Destroy()
    {
        mCacheList.Clear();
        mPropDic.Clear();
        mAysnList.Clear();
        base.Destroy();
    }

    /// <summary>
    /// Calls only the handlers of this node. There are many properties, and each has already called its own handlers.
    /// </summary>
    public override void Loop() => OnNotify();

    /// <summary>Returns a property, and creates it if it doesn't exist yet.</summary>
    /// <returns>The property, or null if the name is empty.</returns>
    public PropBaseData? GetProp(string? name)
    {
        if (string.IsNullOrEmpty(name))
            return null;
        if (!mPropDic.TryGetValue(name, out PropBaseData? prop))
        {
            prop = new PropBaseData(name, scene.GetRow<PropsTypeConfig>(ResourceDefine.PropsType, name));
            mPropDic.Add(name, prop);
            AddData(prop);
        }
        return prop;
    }

    /// <summary>Sets a property. Health and shield are limited to their maximum.</summary>
    /// <returns>The property, or null if the value is null.</returns>
    public PropBaseData? SetProp(string name, object? value)
    {
        if (value is null || GetProp(name) is not { } prop)
            return null;
        if (prop.maxRelativeKey.Length > 0)
        {
            long maximum = GetLongWithVariation(prop.maxRelativeKey);
            // The first assignment converts the value to a number, which the second one limits.
            prop.value = value;
            prop.value = Math.Min(prop.GetLongValue(), maximum);
        }
        else
            prop.value = value;
        if (prop.isNeedAysn)
            SetAsyn();
        return prop;
    }

    /// <summary>Sets the health or the shield to a value from the server, which includes the effects of all buffs.</summary>
    public void SetServerProp(string name, object value)
    {
        ClearVar(name);
        SetProp(name, value)!.isSetByServer = true;
    }

    /// <summary>
    /// Returns whether the server sends every change of a property. Buffs must then leave the property alone, because
    /// the server's value may already include their changes.
    /// </summary>
    public bool IsSetByServer(string name) =>
        parent is EntityData { isComputedByServer: true } entity && entity.coreProp.GetProp(name) is { isSetByServer: true };

    /// <summary>Sets several properties.</summary>
    public void Parse(Dictionary<string, object?>? props)
    {
        if (props is null)
            return;
        // Set the health and the shield last, because the other properties may contain a new maximum for them.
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

    public int GetIntProp(string name, bool withVariation)
    {
        PropBaseData? prop = GetProp(name);
        if (prop is null)
            return 0;
        return withVariation ? prop.GetIntWithVariation() : prop.GetIntValue();
    }

    public float GetFloatProp(string name, bool withVariation)
    {
        PropBaseData? prop = GetProp(name);
        if (prop is null)
            return 0;
        return withVariation ? prop.GetFloatWithVariation() : prop.GetFloatValue();
    }

    public long GetLongProp(string name) => GetProp(name)?.GetLongValue() ?? 0;

    /// <summary>
    /// Returns the value plus the variation, but never less than 0. Used for maximum values, which buffs can change.
    /// </summary>
    public long GetLongWithVariation(string name) => Math.Max(0, GetProp(name)?.GetLongWithVariation() ?? 0);

    public bool GetBoolProp(string name) => GetProp(name)?.GetBoolValue() ?? false;
    public string GetStringProp(string name) => GetProp(name)?.GetStringValue() ?? "";

    [Given] public float GetVar(string name) => GetProp(name)?.variation ?? 0;

    public void ClearVar(string name)
    {
        if (GetProp(name) is { } prop)
            prop.variation = 0;
    }

    /// <summary>
    /// Adds a value to a property: directly to health or shield, and to the variation of any other property. If the
    /// property is a maximum, the value that it limits changes, too. A lower maximum never kills a fighter, and a dead
    /// fighter stays dead.
    /// </summary>
    /// <returns>The actual change.</returns>
    public float AddVar(string name, float value)
    {
        if (GetProp(name) is not { } prop)
            return 0;
        value = MathF.Ceiling(value);
        long change = (long)value;
        // Only health and shield have a maximum.
        string maximumName = prop.maxRelativeKey;
        if (maximumName.Length > 0)
            return AddToLimitedValue(prop, change);

        prop.variation += value;
        // If this property is itself the maximum of health or shield, that value changes, too.
        string limitedName = prop.minRelativeKey;
        if (limitedName.Length > 0 && GetProp(limitedName) is { } limited)
            AdaptToMaximum(limited, name, change);
        return value;
    }

    /// <summary>Changes the health or the shield within its limits.</summary>
    /// <returns>The actual change.</returns>
    private long AddToLimitedValue(PropBaseData prop, long change)
    {
        long before = prop.GetLongValue();
        if (before == 0 && prop.name == PropDefine.hp)
            return 0;
        long after = Math.Max(0, Math.Min(before + change, GetLongWithVariation(prop.maxRelativeKey)));
        prop.value = after;
        return after - before;
    }

    /// <summary>Changes the health or the shield because its maximum has changed.</summary>
    /// <param name="limited">The health or the shield.</param>
    /// <param name="maximumName">The name of the maximum.</param>
    /// <param name="maximumChange">The number that was added to the maximum.</param>
    private void AdaptToMaximum(PropBaseData limited, string maximumName, long maximumChange)
    {
        long value = limited.GetLongValue();
        if (maximumName == PropDefine.hpMax)
        {
            // A dead fighter stays dead, and a lower maximum never kills one.
            if (value <= 0)
                return;
            value = Math.Max(value + maximumChange, 1);
        }
        else
        {
            // A higher maximum adds twice as much to the shield.
            value += maximumChange >= 1 ? 2 * maximumChange : maximumChange;
        }
        limited.value = Math.Max(0, Math.Min(value, GetLongWithVariation(maximumName)));
    }

    [Given]
    public void AddAttack(long hitId, long behitId, int skillId, int skillLvl, int seed, float hurtRate)
    {
        mCacheList.Add(new(hitId, behitId, skillId, skillLvl, seed, hurtRate));
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"[ cache ] {hitId} attack {behitId},skill = {skillId}");
    }

    public override string ToStr() => $"\t{id} 's prop";

    private void LinkMaximum(string limited, string maximum)
    {
        SetProp(limited, 0);
        SetProp(maximum, 0);
        GetProp(limited)!.maxRelativeKey = maximum;
        GetProp(maximum)!.minRelativeKey = limited;
    }
}
