using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

public enum SkillTriggerType
{
    OnSkillStart = 0,
    OnSkillEnd = 1,
    OnHit = 2,
    OnBeHit = 3,
    OnLoop = 4,
}

/// <summary>What a skill does besides its motion, as long as it lasts. The table names the class.</summary>
public abstract class SpecialSkillData(BaseCoreData coreData, JToken? configData)
    : KxData(DataDefine.SpecialSkill, true, false)
{
    protected readonly BaseCoreData mCoreData = coreData;
    protected readonly JToken? mConfigData = configData;
    protected double mLastLoopTime;

    private readonly Dictionary<SkillTriggerType, OnDataNotify> mDicNotify = [];

    /// <summary>Metres a second at which it leads its user; 0 where he stays or goes as fast as he does by himself.</summary>
    public virtual float Speed => 0;

    /// <summary>A number of the table's; 0 where it names none.</summary>
    protected float GetNumber(int place) => JsonHelper.ConvertToFloat((mConfigData as JArray)?.ElementAtOrDefault(place));

    /// <summary>While somebody is led, the server hears of his way as if he ran.</summary>
    public override void OnCreate()
    {
        base.OnCreate();
        if (FindWalker() is { } walker)
            walker.aoiSkillData.canMove = 1;
    }

    /// <summary>Whom it leads; null where he stays, or another client leads him.</summary>
    protected virtual FightData? FindWalker() => null;

    /// <summary>The first handler of an occasion stays.</summary>
    public void RegTrigger(SkillTriggerType type, OnDataNotify handler) => mDicNotify.TryAdd(type, handler);

    public void Trigger(SkillTriggerType type, KxData? data)
    {
        if (mDicNotify.TryGetValue(type, out OnDataNotify? handler))
            handler(data!);
    }
}
