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

    /// <summary>A number of the table's; 0 where it names none.</summary>
    protected float GetNumber(int place) => JsonHelper.ConvertToFloat((mConfigData as JArray)?.ElementAtOrDefault(place));

    /// <summary>The first handler of an occasion stays.</summary>
    public void RegTrigger(SkillTriggerType type, OnDataNotify handler) => mDicNotify.TryAdd(type, handler);

    public void Trigger(SkillTriggerType type, KxData? data)
    {
        if (mDicNotify.TryGetValue(type, out OnDataNotify? handler))
            handler(data!);
    }
}
